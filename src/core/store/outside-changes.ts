// Tells which open files are no longer on the disk as they are shown: sync or another program has
// put a newer version in their place, or taken them away. This is asked whenever somebody comes
// back to a file, so it is read only when it looks different than before.

import type { Stats } from "node:fs";
import { lstat } from "node:fs/promises";
import type { DocumentSession } from "../model/document-session";
import type { OutsideChange } from "../model/zezavav-status";
import { hashRegularFile, isSameFile, type FileStamp } from "../files/read-regular-file";

type Known = {
  path: string;
  hash: string; // of what is shown
  stamp?: FileStamp | undefined; // absent where there is no file
  isAsShown: boolean;
};

export class OutsideChanges {
  readonly #known = new WeakMap<DocumentSession, Known>();
  #looking: Promise<void> | undefined;

  /** As of the last look. */
  among(sessions: Iterable<DocumentSession>): OutsideChange[] {
    return Array.from(sessions).flatMap((session) => {
      const known = this.#knownOf(session);
      return known && !known.isAsShown ? [{ id: session.id, isGone: !known.stamp }] : [];
    });
  }

  /** One at a time: a drive that doesn't answer any more must not hold all that reads files. */
  look(sessions: Iterable<DocumentSession>): Promise<void> {
    this.#looking ??= this.#lookAtAll([...sessions]).finally(() => (this.#looking = undefined));
    return this.#looking;
  }

  async #lookAtAll(sessions: readonly DocumentSession[]): Promise<void> {
    for (const session of sessions) await this.#lookAt(session);
  }

  /** Nothing where the file was saved since, or has another place. */
  #knownOf(session: DocumentSession): Known | undefined {
    const known = this.#known.get(session);
    return known?.path === session.path && known?.hash === session.hash ? known : undefined;
  }

  async #lookAt(session: DocumentSession): Promise<void> {
    const { path } = session;
    if (!path) return;
    // Gone alone, or with its drive.
    const stamp: Stats | undefined = await lstat(path).catch(() => undefined);
    const { hash } = session; // a save may have ended by now
    if (!hash) return;
    const known = this.#knownOf(session);
    if (known?.stamp && stamp && isSameFile(known.stamp, stamp)) return;
    // What a link leads to is not asked.
    const isAsShown = stamp !== undefined && (!stamp.isFile() || hashOf(path) === hash);
    this.#known.set(session, { path, hash, stamp, isAsShown });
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
