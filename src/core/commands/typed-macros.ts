// What was typed in the macros panel and is in no file yet. It waits in the data directory for
// the case that the application or the tab goes under its writer, and follows its file to another
// place.

import { readdirSync, rmSync } from "node:fs";
import path from "node:path";
import { atomicFile } from "../files/atomic-file";
import { entryAt } from "../files/entry-at";
import { readRegularFile } from "../files/read-regular-file";
import { sha256 } from "../files/sha256";
import { isRecord } from "../model/is-record";
import type { DocumentSession } from "../model/document-session";
import type { DocumentStore } from "../store/document-store";

type Store = Pick<DocumentStore, "dataDirectory">;
type Place = Pick<DocumentSession, "id" | "path" | "hash">;

type KeptMacros = {
  /** The panel knows what it is. */
  typed: unknown;
  /** Where the file was, and what it held. */
  path?: string | undefined;
  hash?: string | undefined;
};

/** With null, nothing is left to lose. */
export function keepTypedMacros(store: Store, session: Place, typed: unknown): void {
  const file = fileFor(store, session);
  const { path, hash } = session;
  if (typed === null) rmSync(file, { force: true });
  else atomicFile(file, JSON.stringify({ typed, path, hash } satisfies KeptMacros));
}

/** A damaged file holds up nobody. */
export function typedMacros(store: Store, session: Place): unknown {
  const file = fileFor(store, session);
  if (!entryAt(file)) takeFromOldPlace(store, session);
  return readKept(file)?.typed;
}

/** A save has given the file another place, or other content. */
export function moveTypedMacros(store: Store, before: Place, session: Place): void {
  const kept = readKept(fileFor(store, before));
  if (!kept) return;
  try {
    keepTypedMacros(store, session, kept.typed);
    if (before.path !== session.path) keepTypedMacros(store, before, null);
  } catch {
    // They stay where they are, as on a full disk. The file is saved all the same.
  }
}

/** A file that was renamed since is known by its content. */
function takeFromOldPlace(store: Store, session: Place): void {
  const folder = folderOf(store);
  if (!session.hash || !entryAt(folder)) return;
  const old = readdirSync(folder)
    .map((name) => path.join(folder, name))
    .find((file) => {
      const kept = readKept(file);
      return kept?.path && kept.hash === session.hash && !entryAt(kept.path);
    });
  if (!old) return;
  keepTypedMacros(store, session, readKept(old)?.typed);
  rmSync(old, { force: true });
}

function readKept(file: string): KeptMacros | undefined {
  if (!entryAt(file)) return undefined;
  try {
    const kept: unknown = JSON.parse(readRegularFile(file).toString());
    // Earlier versions wrote what was typed alone.
    return isRecord(kept) && "typed" in kept ? (kept as KeptMacros) : { typed: kept };
  } catch {
    return undefined;
  }
}

const folderOf = ({ dataDirectory }: Store) => path.join(dataDirectory, "macros");

/** A file without a place keeps its id, also when it comes back from its draft. */
function fileFor(store: Store, { path: place, id }: Place): string {
  return path.join(folderOf(store), `${sha256(place || id)}.json`);
}
