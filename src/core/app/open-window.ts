// Opens the application's window. That takes longer than all the rest of the start,
// so it comes first, and the services are built meanwhile.

import { readFileSync } from "node:fs";
import path from "node:path";
import type { AppWindow, Shell } from "../../shell/shell";

/** Of every window. `folder` holds the application's own files, as they are built. */
export function windowIcon(folder: string): string {
  const name = process.platform === "win32" ? "tamwick.ico" : "tamwick.png";
  return path.join(folder, "../assets", name);
}

export function openApplicationWindow(
  shell: Pick<Shell, "openWindow">,
  { folder, title }: { folder: string; title: string },
): AppWindow {
  return shell.openWindow({
    title,
    width: 1380,
    height: 920,
    smallestWidth: 960,
    smallestHeight: 680,
    colour: "#edf1f6",
    openingText: "Opening your local workspace…",
    icon: windowIcon(folder),
    script: readFileSync(path.join(folder, "bridges/application-bridge.js"), "utf8"),
  });
}
