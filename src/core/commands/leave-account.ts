// The organizer and the letters of an account are kept for its pairing, and no later one finds
// them again, not even with the same server. So nobody gives up a pairing unasked while
// something that was written is only here.

import type { Zezavav } from "../app/zezavav";
import type { OrganizerStore } from "../services/organizer";

export async function mayLeaveAccount({ services, shell, window }: Zezavav): Promise<boolean> {
  const message = await dangerToWork(services.organizer);
  if (!message) return true;
  const answer = await shell.dialogs.ask({
    title: "Remove local pairing",
    message,
    detail:
      "Without this pairing, changes of your organizer and messages that are only on this computer can’t be shown or sent any more, even if you pair again.",
    buttons: ["Remove pairing", "Keep pairing"],
    defaultButton: 1,
    cancelButton: 1,
    kind: "warning",
    window,
  });
  return answer === 0;
}

/** Nothing where all has reached the server. */
async function dangerToWork(organizer: OrganizerStore): Promise<string | undefined> {
  if (organizer.context().key === "local") return undefined;
  try {
    const { drafts } = await organizer.mailView("drafts");
    const views = [
      await organizer.view("contacts"),
      await organizer.view("calendar"),
      await organizer.view("tasks"),
    ];
    const isWaiting =
      drafts.length > 0 || views.some((view) => view.pending + view.conflicts.length > 0);
    return isWaiting ? "Some of your work has not reached your server yet." : undefined;
  } catch {
    // Behind a locked credential store it can't be read now, but is still there.
    return "It can’t be told now whether all of your work has reached your server.";
  }
}
