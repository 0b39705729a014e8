// Files that people have moved or renamed with another program, such as the system's file manager.
// Nobody tells sync, but what is gone from its place stands at a new one. It is noted as if the
// application had moved it, and stays the same file on the server. A wrong guess does no harm: both
// sides have the same contents at the same places afterwards, and only a history is another file's.

import path from "node:path";
import type { FileBase } from "./sync-state";
import type { BothSides, WorkspaceSync } from "./workspace-sync";

type Contents = readonly (readonly [path: string, file: { hash: string }])[];

export function noteMovesOutside({ memory, modeFor }: WorkspaceSync, { local }: BothSides): void {
  const { files, localOperations } = memory;
  const isSynced = (file: string) => modeFor(file) === "two-way";
  /** The application may have moved it before. */
  const placeOf = (file: string) => {
    const operation = localOperations.get(file);
    return operation ? operation.destination : file;
  };
  const gone: { file: string; place: string; base: FileBase }[] = [];
  for (const [file, { id, revision, hash }] of files) {
    const place = placeOf(file);
    if (place !== null && !local.has(place) && isSynced(file))
      gone.push({ file, place, base: { id, revision, hash } });
  }
  if (gone.length === 0) return;
  const known = new Set([...files.keys()].flatMap((file) => [file, placeOf(file)]));
  const moved = movedFiles(
    gone.map(({ place, base }) => [place, base]),
    [...local].filter(([place]) => !known.has(place) && isSynced(place)),
  );
  for (const { file, place, base } of gone) {
    const destination = moved.get(place);
    const operation = crypto.randomUUID();
    const before = localOperations.get(file);
    if (destination) localOperations.set(file, { operation, kind: "move", destination, base });
    // What was moved and is gone by now counts as any other file that is suddenly gone.
    else if (before && !before.wasGone) localOperations.delete(file);
  }
  memory.save();
}

/** Where files that are gone stand now, by their earlier places. */
export function movedFiles(gone: Contents, newHere: Contents): Map<string, string> {
  const free = new Set(newHere.map(([place]) => place));
  const places = new Map<string, string[]>();
  for (const [place, { hash }] of newHere)
    for (const key of [hash, hash + path.basename(place)])
      if (!places.get(key)?.push(place)) places.set(key, [place]);
  const take = (key: string) => {
    const found = places.get(key);
    while (found?.length && !free.has(found.at(-1)!)) found.pop();
    return found?.at(-1);
  };

  const moved = new Map<string, string>();
  const folders = new Map<string, string>();
  const match = (file: string, place: string | undefined) => {
    if (place === undefined) return;
    free.delete(place);
    moved.set(file, place);
    const isSameName = path.basename(file) === path.basename(place);
    if (isSameName) folders.set(path.dirname(file), path.dirname(place));
  };
  for (const [file, { hash }] of gone) if (places.get(hash)?.length === 1) match(file, take(hash));
  // What was edited after its move, or has an equal, is found beside its earlier neighbours.
  for (const [file, { hash }] of gone) {
    if (moved.has(file)) continue;
    const name = path.basename(file);
    const beside = path.posix.join(folders.get(path.dirname(file)) ?? "/", name);
    match(file, free.has(beside) ? beside : (take(hash + name) ?? take(hash)));
  }
  return moved;
}
