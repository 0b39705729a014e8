// A file that only takes up room beside the drafts. When the disk is full, it is given up,
// and what makes a save safe, or the last drafts before the end, fit into its place.

import { closeSync, openSync, rmSync, statfsSync, writeSync } from "node:fs";
import { randomBytes } from "node:crypto";
import path from "node:path";
import { entryAt } from "../files/entry-at";
import { quietly } from "../files/quietly";

const mebibyte = 1024 * 1024;
const size = 16 * mebibyte;

const signsOfFullDisk = new Set(["ENOSPC", "EDQUOT"]);

export class SpareRoom {
  readonly #file: string;
  #wasGivenUp = false;

  constructor(folder: string) {
    this.#file = path.join(folder, "spare-room");
  }

  /** Takes the room, unless others would miss it. */
  keep(): void {
    if (entryAt(this.#file)?.size === size) return;
    quietly(() => {
      const { bavail, bsize } = statfsSync(path.dirname(this.#file));
      if (bavail * bsize > 2 * size) this.#fill();
    });
  }

  /** Takes back what is left of the room after it was given up. */
  renew(): void {
    if (this.#wasGivenUp) quietly(() => this.#fill());
    this.#wasGivenUp = false;
  }

  /** Runs a step. If the disk is full, it runs again in the spare room, where there is any. */
  lend<Result>(step: () => Result): Result {
    try {
      return step();
    } catch (error) {
      const { code = "" } = error as NodeJS.ErrnoException;
      if (!signsOfFullDisk.has(code) || !entryAt(this.#file)) throw error;
      rmSync(this.#file, { force: true });
      this.#wasGivenUp = true;
      return step();
    }
  }

  #fill(): void {
    rmSync(this.#file, { force: true });
    const file = openSync(this.#file, "wx", 0o600);
    try {
      // Some disks would store zeros in no room at all.
      const piece = randomBytes(mebibyte);
      for (let filled = 0; filled < size;) filled += writeSync(file, piece);
    } finally {
      closeSync(file);
    }
  }
}
