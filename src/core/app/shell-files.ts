// Files that the system or a second start hands over. They wait here until the
// page takes them, one after the other.

import path from "node:path";
import { shellFileKind } from "./shell-file-types";
import type { Zezavav } from "./zezavav";

/** Anything but the absolute path of a file that the application takes is passed over. */
export function receiveShellFile({ shellFiles, window }: Zezavav, file: unknown): void {
  if (typeof file !== "string" || !path.isAbsolute(file) || !shellFileKind(file)) return;
  shellFiles.push(file);
  window.send("zezavav:shell-open");
}
