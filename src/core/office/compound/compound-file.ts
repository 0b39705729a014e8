// Compound files: the small file system inside one file that macro projects and old
// Word and Excel files are made of. Storages are its folders, streams its files.
//
//     const project = readCompound(bytes);
//     const directory = findStream(project, "VBA", "dir")?.read();
//     const edited = writeCompound(withStream(project, ["VBA", "dir"], changed));
//
// `readCompound` checks the directory and unpacks nothing: a stream costs only when it is
// read. Files may come from anywhere. No sector belongs to two streams, so all of them
// together are never larger than the file, and a stream that is damaged, lies about its
// size or claims the place of another fails when it is read, while the others can be read.
//
// Storages are plain records that never change in place. `writeCompound` keeps their tree,
// class ids and times, and adds nothing of its own.

import { compareNames } from "./compare-names";

export type CompoundStorage = {
  type: "storage";
  name: string;
  entries: readonly CompoundEntry[];
  marks?: EntryMarks;
};

export type CompoundStream = {
  type: "stream";
  name: string;
  size: number; // bytes
  /** A new copy each time. */
  read(): Uint8Array<ArrayBuffer>;
  marks?: EntryMarks;
};

export type CompoundEntry = CompoundStorage | CompoundStream;

/** Class id, state bits and both times: 36 bytes, as the directory holds them. */
type EntryMarks = Uint8Array;

/** A new file's root. */
export function compoundRoot(entries: readonly CompoundEntry[]): CompoundStorage {
  return { type: "storage", name: "Root Entry", entries };
}

export function compoundStream(name: string, bytes: Uint8Array): CompoundStream {
  return { type: "stream", name, size: bytes.length, read: () => new Uint8Array(bytes) };
}

/** The entry at a path below a storage. Letter case doesn't matter. */
export function findEntry(
  storage: CompoundStorage,
  ...path: readonly string[]
): CompoundEntry | undefined {
  let found: CompoundEntry | undefined = storage;
  for (const name of path)
    found =
      found?.type === "storage"
        ? found.entries.find((entry) => compareNames(entry.name, name) === 0)
        : undefined;
  return found;
}

export function findStream(
  storage: CompoundStorage,
  ...path: readonly string[]
): CompoundStream | undefined {
  const entry = findEntry(storage, ...path);
  return entry?.type === "stream" ? entry : undefined;
}

/** Everything below a storage, each entry with the names that lead to it. */
export function* allEntries(
  storage: CompoundStorage,
  above: readonly string[] = [],
): Generator<{ path: readonly string[]; entry: CompoundEntry }> {
  for (const entry of storage.entries) {
    const path = [...above, entry.name];
    yield { path, entry };
    if (entry.type === "storage") yield* allEntries(entry, path);
  }
}

/** With a stream added or its bytes replaced. The storage it belongs to must exist. */
export function withStream(
  storage: CompoundStorage,
  path: readonly string[],
  bytes: Uint8Array,
): CompoundStorage {
  const [name, ...below] = path;
  const found = findEntry(storage, name!);
  const put = (entry: CompoundEntry): CompoundStorage => ({
    ...storage,
    entries: found
      ? storage.entries.map((other) => (other === found ? entry : other))
      : [...storage.entries, entry],
  });
  if (below.length > 0) {
    if (found?.type !== "storage") throw new Error(`This file has no storage named ${name}.`);
    return put(withStream(found, below, bytes));
  }
  if (found?.type === "storage") throw new Error(`${name} is a storage of this file.`);
  return put({ ...found, ...compoundStream(found?.name ?? name!, bytes) });
}

/** With only those entries, at any depth, that are kept. A storage goes with all it holds. */
export function withEntries(
  storage: CompoundStorage,
  isKept: (entry: CompoundEntry) => boolean,
): CompoundStorage {
  const entries = storage.entries
    .filter(isKept)
    .map((entry) => (entry.type === "storage" ? withEntries(entry, isKept) : entry));
  return { ...storage, entries };
}
