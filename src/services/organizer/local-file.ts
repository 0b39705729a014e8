// This computer's own organizer. Its file lies in the workspace, in the clear, and computers that
// share only their files share it, too: sync brings another one's in its place. Where both were
// changed, one of them is a conflict copy, and comes back from there.

import { readdirSync, rmSync } from "node:fs";
import path from "node:path";
import { entryAt } from "../../core/files/entry-at";
import { isOrganizerCopy, organizerFile } from "../../core/model/organizer";
import { AccountFile, readCache, type Completed } from "./account-file";
import { merged, withRemoved } from "./item-versions";
import { hasRoom } from "./make-room";
import type { OrganizerCache } from "./organizer-cache";
import type { Vault } from "./patient-vault";

const inTheClear: Vault = {
  seal: async (text) => Buffer.from(text),
  unseal: async (bytes) => Buffer.from(bytes).toString(),
};

export class LocalFile extends AccountFile {
  readonly #file: string;

  get folder(): string {
    return path.dirname(this.#file);
  }

  constructor(workspace: string) {
    const file = path.join(workspace, organizerFile);
    super(file, inTheClear);
    this.#file = file;
  }

  /** Nothing of either computer is lost. */
  protected override async completed(cache: OrganizerCache): Promise<Completed> {
    let whole = cache;
    const copies: string[] = [];
    for (const copy of conflictCopiesOf(this.#file)) {
      const other = await readCache(copy, inTheClear).catch(() => undefined);
      const next = other && merged(whole, other.cache);
      if (!next || !(await hasRoom(next))) continue; // it stays where it is
      whole = next;
      copies.push(copy);
    }
    const clear = () => copies.forEach((copy) => rmSync(copy, { force: true }));
    return whole === cache && copies.length === 0 ? { whole } : { whole, clear };
  }

  protected override write(cache: OrganizerCache, guard: () => void): Promise<boolean> {
    return super.write(withRemoved(this.cache, cache), guard);
  }
}

/** What sync put aside. */
function conflictCopiesOf(file: string): string[] {
  const folder = path.dirname(file);
  if (!entryAt(folder)?.isDirectory()) return [];
  return readdirSync(folder)
    .filter((other) => isOrganizerCopy(path.posix.join(path.dirname(organizerFile), other)))
    .map((other) => path.join(folder, other));
}
