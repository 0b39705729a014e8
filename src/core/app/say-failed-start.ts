import path from "node:path";
import type { AppWindow, Shell } from "../../shell/shell";
import { explained } from "../files/explained";

/** Whoever starts the application from the desktop sees no terminal, so a dialog says why. */
export async function sayFailedStart(
  { dialogs }: Pick<Shell, "dialogs">,
  applicationName: string,
  error: Error,
  window?: AppWindow,
): Promise<void> {
  const { path: file } = error as NodeJS.ErrnoException;
  const place = file ? `It is “${path.dirname(file)}”. ` : "";
  const { message } = explained(error, `${place}Change that and start again.`) as Error;
  const title = `${applicationName} could not start`;
  // A window that opens after its dialog would cover it.
  await window?.focus().catch(() => {}); // it may be what failed
  await dialogs
    .showError({ title, message, ...(window && { window }) })
    .catch(() => console.error(`${title}: ${message}`));
}
