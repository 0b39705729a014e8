// A server that comes back from a backup lacks the latest files, just as if people had removed them.
// Only the user of this computer knows.

import type { Zezavav } from "../app/zezavav";

export async function askWhatIsLost({ shell, services, window }: Zezavav): Promise<void> {
  const { connection } = services;
  const files = connection.lostFiles();
  if (files.length === 0) return;
  const [first] = files;
  const more = files.length === 1 ? "" : ` and ${files.length - 1} more`;
  const answer = await shell.dialogs.ask({
    title: "Missing on your server",
    message: `Your server no longer has “${first}”${more}. Send again what is on this computer?`,
    detail:
      "Do so if your server has come back from a backup. Put into the Trash here, too, what somebody has removed there.",
    buttons: ["Send again", "Put into the Trash", "Cancel"],
    defaultButton: 0,
    cancelButton: 2,
    kind: "question",
    window,
  });
  if (answer === 2) return;
  await connection.settleLostFiles(answer === 0);
}
