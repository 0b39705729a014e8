import path from "node:path";
import type { AppWindow, Shell } from "../../shell/shell";
import { explained } from "../files/explained";

/** What the system says of a disk that is full or can't be written. */
const diskCodes = new Set(["ENOSPC", "EDQUOT", "EROFS", "EACCES", "EPERM"]);

/** Whoever starts the application from the desktop sees no terminal, so a dialog says why. */
export async function sayFailedStart(
  { dialogs }: Pick<Shell, "dialogs">,
  applicationName: string,
  error: Error,
  window?: AppWindow,
): Promise<void> {
  const { message } = diskCodes.has((error as NodeJS.ErrnoException).code ?? "")
    ? explainedStart(error)
    : error;
  const title = `${applicationName} could not start`;
  // A window that opens after its dialog would cover it.
  await window?.focus().catch(() => {}); // it may be what failed
  await dialogs
    .showError({ title, message, ...(window && { window }) })
    .catch(() => console.error(`${title}: ${message}`));
}

function explainedStart(error: NodeJS.ErrnoException): Error {
  const place = error.path ? `It is “${path.dirname(error.path)}”. ` : "";
  return explained(error, `${place}Change that and start again.`) as Error;
}
