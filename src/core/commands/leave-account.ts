// What was written here and isn't on the user's server outlives the pairing. It leaves the
// screens when its pairing is removed or another server takes its place, so people hear of it
// before. And as nobody knows whether the next pairing is for the same user, nothing that has
// waited is sent unasked.

import type { Zezavav } from "../app/zezavav";
import { itemNames } from "../model/organizer";
import { enumerated } from "../model/text/enumerated";

/** Before the pairing is removed. */
export async function mayLeaveAccount(zezavav: Zezavav): Promise<boolean> {
  const message = await waitingWork(zezavav);
  if (!message) return true;
  return agrees(zezavav, {
    title: "Remove local pairing",
    message,
    detail:
      "All of it stays on this computer and comes back when you pair it with the same server again. Nothing is sent before you agree.",
    buttons: ["Remove pairing", "Keep pairing"],
  });
}

/** Before the next pairing. One with the same server brings all of it along. */
export async function mayPairAgain(zezavav: Zezavav): Promise<boolean> {
  const next = zezavav.services.connection.view().origin;
  const message = await waitingWork(zezavav, next);
  if (!message) return true;
  return agrees(zezavav, {
    title: "Pair with another server",
    message,
    detail:
      "All of it stays on this computer and comes back only when you pair it with the earlier address again, even if your server has just a new one. Nothing is sent before you agree.",
    buttons: ["Pair", "Not now"],
  });
}

/**
 * After it, once for all that could go to the server now. Without an agreement it waits in Drafts
 * and in the organizer's sections.
 */
export async function offerHeldWork(zezavav: Zezavav): Promise<void> {
  const { connection, organizer } = zezavav.services;
  if (!connection.view().libraryAccess) return; // a pairing for files alone sends none of it
  const work = await organizer.unsentWork().catch(() => undefined);
  if (!work) return;
  const held = counted(work.held);
  const beside = counted(work.beside);
  if (!held && !beside) return;
  const isAgreed = await agrees(zezavav, {
    title: "Send to your server",
    message: [
      held && `Waiting since your last pairing with this server ended: ${held}.`,
      beside && `Only in your Tamwick folder: ${beside}.`,
      "Send now?",
    ]
      .filter(Boolean)
      .join(" "),
    detail: [
      held &&
        "If you have paired for another user, they would be sent in that user’s name. Otherwise you find them in Drafts and in your organizer, and decide about each.",
      beside &&
        "Your server keeps what is in your folder for all computers that are paired with it. Those that share only your files no longer show it then.",
    ]
      .filter(Boolean)
      .join("\n\n"),
    buttons: ["Send now", "Not now"],
  });
  if (!isAgreed) return;
  if (held) await organizer.sendHeldWork();
  // It may take a while. What fails stays where it is, and the organizer's status says why.
  if (beside) organizer.sendLocalItems().catch(() => {});
}

type Question = { title: string; message: string; detail: string; buttons: [string, string] };

/** The second button is the safe one. */
async function agrees({ shell, window }: Zezavav, question: Question): Promise<boolean> {
  const safe = { defaultButton: 1, cancelButton: 1, kind: "warning", window } as const;
  return (await shell.dialogs.ask({ ...question, ...safe })) === 0;
}

/** Nothing where all has reached the server, or comes along to the `next` one. */
async function waitingWork({ services }: Zezavav, next?: string): Promise<string | undefined> {
  const { organizer } = services;
  if (organizer.context().key === "local") return undefined;
  try {
    const { server, letters, changes } = await organizer.unsentWork();
    const waiting = counted({ letters, changes });
    return waiting && server !== next ? `Only on this computer: ${waiting}.` : undefined;
  } catch {
    // Behind a locked credential store it can't be read now, but is still there.
    return "It can’t be told now whether all of your work has reached your server.";
  }
}

const names = { letters: "message", changes: "organizer change", ...itemNames };

/** "2 messages and 1 organizer change"; empty for nothing. */
function counted(work: Partial<Record<keyof typeof names, number>>): string {
  const pieces = (Object.keys(names) as (keyof typeof names)[]).flatMap((kind) => {
    const count = work[kind] ?? 0;
    return count > 0 ? `${count} ${names[kind]}${count === 1 ? "" : "s"}` : [];
  });
  return enumerated(pieces);
}
