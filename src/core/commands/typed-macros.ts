// What was typed in the macros panel and is in no file yet. It waits in the data directory for
// the case that the application or the tab goes under its writer.

import { rmSync } from "node:fs";
import path from "node:path";
import { atomicFile } from "../files/atomic-file";
import { entryAt } from "../files/entry-at";
import { readRegularFile } from "../files/read-regular-file";
import { sha256 } from "../files/sha256";
import type { DocumentSession } from "../model/document-session";
import type { DocumentStore } from "../store/document-store";

type Store = Pick<DocumentStore, "dataDirectory">;

/** With null, nothing is left to lose. */
export function keepTypedMacros(store: Store, session: DocumentSession, typed: unknown): void {
  const file = fileFor(store, session);
  if (typed === null) rmSync(file, { force: true });
  else atomicFile(file, JSON.stringify(typed));
}

/** The panel knows what it is. A damaged file holds up nobody. */
export function typedMacros(store: Store, session: DocumentSession): unknown {
  const file = fileFor(store, session);
  if (!entryAt(file)) return undefined;
  try {
    return JSON.parse(readRegularFile(file).toString());
  } catch {
    return undefined;
  }
}

/** A file without a place keeps its id, also when it comes back from its draft. */
function fileFor({ dataDirectory }: Store, { path: place, id }: DocumentSession): string {
  return path.join(dataDirectory, "macros", `${sha256(place || id)}.json`);
}
