// What an earlier pairing with the same server left unsent. Another user may have paired since, and
// nothing tells whose it is: so nobody sees any of it before he says that he wrote it.

import type { Zezavav } from "../app/zezavav";

export async function offerUnsentWork({ services, shell, window }: Zezavav): Promise<void> {
  const { organizer } = services;
  if (!(await organizer.hasUnsentWork())) return;
  const answer = await shell.dialogs.ask({
    title: "Written before this pairing",
    message:
      "Something was written on this computer under an earlier pairing with this server, and never got there. Is it yours?",
    detail:
      "If you wrote it, your messages and changes are sent now, and your drafts are in Mail again. Otherwise it stays sealed.",
    buttons: ["It’s mine", "Not now"],
    defaultButton: 1,
    cancelButton: 1,
    kind: "question",
    window,
  });
  if (answer === 0) await organizer.takeOverUnsentWork();
}
