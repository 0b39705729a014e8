// The folder around an entry of the workspace, for several steps in it. Others may write to a
// shared workspace, and put a link in the place of a folder at any moment: so each folder on the
// way is opened from within the one around it, and none of the steps can be led elsewhere.

import path from "node:path";
import { openFolder, openOwnFolder, type OpenFolder } from "./open-folder";
import { safePath } from "./safe-path";

/** `onTheWay` is told of each folder before it is opened: its workspace path, and a path to it that holds. */
export function openSafeFolder(
  root: string,
  relative: string,
  onTheWay: (folder: string, place: string) => void = () => {},
): OpenFolder {
  safePath(root, relative);
  let around = openFolder(root);
  for (let end = relative.indexOf("/"); end >= 0; end = relative.indexOf("/", end + 1)) {
    const folder = relative.slice(0, end);
    const place = around.at(path.posix.basename(folder));
    try {
      onTheWay(folder, place);
      const next = openOwnFolder(place);
      around.close();
      around = next;
    } catch (error) {
      around.close();
      throw error;
    }
  }
  return around;
}
