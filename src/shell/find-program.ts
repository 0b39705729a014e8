import { accessSync, constants, statSync } from "node:fs";
import path from "node:path";

/** The first of these programs that is installed. A name without a folder is looked up. */
export function findProgram(names: string[]): string | undefined {
  const folders = (process.env.PATH ?? "").split(path.delimiter).filter(Boolean);
  return names
    .flatMap((name) =>
      path.basename(name) === name
        ? folders.map((folder) => path.join(folder, name))
        : [path.resolve(name)],
    )
    .find(isProgram);
}

function isProgram(file: string) {
  try {
    accessSync(file, constants.X_OK);
    return statSync(file).isFile();
  } catch {
    return false;
  }
}
