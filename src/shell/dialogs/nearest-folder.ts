import { existsSync } from "node:fs";
import path from "node:path";

/** A dialog would start anywhere if its folder were missing. */
export function nearestFolder(folder: string): string {
  const parent = path.dirname(folder);
  return existsSync(folder) || parent === folder ? folder : nearestFolder(parent);
}

/** The same name in the nearest folder that exists. */
export const nearestTarget = (file: string) =>
  path.join(nearestFolder(path.dirname(file)), path.basename(file));
