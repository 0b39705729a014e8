// Tells which open files are no longer on the disk as they are shown: sync or another program
// has put a newer version in their place. This is asked after every change in the window, so
// a file is read only when it was opened, saved or looks different than before.

import type { DocumentSession } from "../model/document-session";
import { entryAt } from "../files/entry-at";
import { hashRegularFile, isSameFile, type FileStamp } from "../files/read-regular-file";

type Known = { hash: string; stamp: FileStamp; isChanged: boolean };

export class OutsideChanges {
  readonly #known = new WeakMap<object, Known>();

  /** The ids of these files. */
  among(sessions: Iterable<DocumentSession>): string[] {
    return [...sessions].filter((session) => this.#isChanged(session)).map(({ id }) => id);
  }

  #isChanged(session: DocumentSession): boolean {
    const { path, hash } = session;
    const stamp = path ? entryAt(path) : undefined;
    if (!path || !hash || !stamp?.isFile()) return false;
    const known = this.#known.get(session);
    if (known?.hash === hash && isSameFile(known.stamp, stamp)) return known.isChanged;
    const isChanged = hashOf(path) !== hash;
    this.#known.set(session, { hash, stamp, isChanged });
    return isChanged;
  }
}

/** Nothing for a file that can't be read, or is larger than any that opens: that is another one. */
function hashOf(file: string): string | undefined {
  try {
    return hashRegularFile(file);
  } catch {
    return undefined;
  }
}
