// Does for a dialog what a window manager would: brings it whole into the screen and gives
// it the keyboard. Without one it would lie in a corner, its buttons perhaps beyond the
// edge, and what is typed would go to the window below.

import type { X11Connection } from "./x11-connection";

/** Whether there is nothing left to do: dialogs take a moment until they are shown. */
export async function placeWithoutManager(
  server: X11Connection,
  isDialog: (pid: Buffer) => boolean,
): Promise<boolean> {
  const manager = await server.property(server.root, "_NET_SUPPORTING_WM_CHECK");
  if (manager.length > 0) return true;
  const dialog = await server.find(await server.visibleWindows(), "_NET_WM_PID", isDialog);
  if (!dialog) return false;
  const [screen, wanted] = await Promise.all([server.size(server.root), server.size(dialog)]);
  if (!screen || !wanted) return true; // it was closed at once
  const size = {
    width: Math.min(wanted.width, screen.width),
    height: Math.min(wanted.height, screen.height),
  };
  const left = Math.floor((screen.width - size.width) / 2);
  const top = Math.floor((screen.height - size.height) / 2);
  server.place(dialog, left, top, size);
  server.giveKeyboard(dialog);
  return true;
}
