// What earlier pairings with the same server left unsent. Several people may have paired, and nothing
// tells whose it is: so nobody sees any of it before he says that he wrote it. He is asked about each
// pairing by itself, and knows his own by the time.

import type { Zezavav } from "../app/zezavav";
import { userLanguage } from "../model/user-language";

const timeFormat = { dateStyle: "medium", timeStyle: "short" } as const;

export async function offerUnsentWork({ services, shell, window }: Zezavav): Promise<void> {
  for (const { lastUsed, takeOver } of await services.organizer.unsentWork()) {
    const time = new Date(lastUsed).toLocaleString(userLanguage, timeFormat);
    const answer = await shell.dialogs.ask({
      title: "Written before this pairing",
      message: `Something was written on this computer under an earlier pairing with this server, and never got there. That pairing was last used on ${time}. Was it yours?`,
      detail:
        "If it was, your messages and changes are sent now, and your drafts are in Mail again. Otherwise they stay sealed.",
      buttons: ["It’s mine", "Not now"],
      defaultButton: 1,
      cancelButton: 1,
      kind: "question",
      window,
    });
    if (answer === 0) await takeOver();
  }
}
