import path from "node:path";
import { entryAt } from "../../core/files/entry-at";
import { assertMayChange } from "../../core/files/may-change";
import { safePath } from "../../core/files/safe-path";
import { hasName } from "../folder-names";

/**
 * The workspace path for a new name in a folder, where nothing has that name yet in any
 * letter case. Only the letter case of the `renamedFile` itself may change.
 */
export async function freePlace(
  workspace: string,
  folder: unknown,
  name: unknown,
  renamedFile?: string,
): Promise<string> {
  if (typeof folder !== "string" || typeof name !== "string" || /[/\\]/.test(name))
    throw new Error("Choose an existing destination folder and one filename.");
  const place = folder ? safePath(workspace, folder) : workspace;
  if (!entryAt(place)?.isDirectory()) throw new Error("Choose an existing destination folder.");
  assertMayChange(place); // a copy, for example, would take its time before it fails
  const destination = folder ? `${folder}/${name}` : name;
  safePath(workspace, destination);

  const inAnyCase = (text: string) => text.toLowerCase();
  const changesOnlyCase =
    renamedFile !== undefined &&
    renamedFile !== destination &&
    inAnyCase(renamedFile) === inAnyCase(destination) &&
    path.posix.dirname(renamedFile) === path.posix.dirname(destination);
  const own = changesOnlyCase ? path.posix.basename(renamedFile) : undefined;
  const wanted = inAnyCase(name);
  if (await hasName(place, (other) => other !== own && inAnyCase(other) === wanted))
    throw new Error("That name already exists. Choose a different name to keep both files.");
  return destination;
}
