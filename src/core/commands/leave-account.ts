// The organizer and the letters of an account are kept for its pairing, and no later one finds
// them again, not even with the same server. So nobody gives up a pairing unasked while
// something that was written is only here.

import type { Zezavav } from "../app/zezavav";
import type { OrganizerStore } from "../services/organizer";

export async function mayLeaveAccount({ services, shell, window }: Zezavav): Promise<boolean> {
  if (!(await hasUnsentWork(services.organizer))) return true;
  const answer = await shell.dialogs.ask({
    title: "Remove local pairing",
    message: "Some of your work has not reached your server yet.",
    detail:
      "Changes of your organizer, or messages that you wrote, are only on this computer. Without this pairing they can’t be shown or sent any more, even if you pair again.",
    buttons: ["Remove pairing", "Keep pairing"],
    defaultButton: 1,
    cancelButton: 1,
    kind: "warning",
    window,
  });
  return answer === 0;
}

async function hasUnsentWork(organizer: OrganizerStore): Promise<boolean> {
  if (organizer.context().key === "local") return false;
  try {
    const { drafts } = await organizer.mailView("drafts");
    const views = [
      await organizer.view("contacts"),
      await organizer.view("calendar"),
      await organizer.view("tasks"),
    ];
    return drafts.length > 0 || views.some((view) => view.pending + view.conflicts.length > 0);
  } catch {
    return false; // What can't be read any more is no reason to stay.
  }
}
