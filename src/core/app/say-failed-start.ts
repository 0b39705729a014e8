import type { AppWindow, Shell } from "../../shell/shell";

/** Whoever starts the application from the desktop sees no terminal, so a dialog says why. */
export async function sayFailedStart(
  { dialogs }: Pick<Shell, "dialogs">,
  applicationName: string,
  { message }: Error,
  window?: AppWindow,
): Promise<void> {
  const title = `${applicationName} could not start`;
  // A window that opens after its dialog would cover it.
  await window?.focus().catch(() => {}); // it may be what failed
  await dialogs
    .showError({ title, message, ...(window && { window }) })
    .catch(() => console.error(`${title}: ${message}`));
}
