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

  /** Takes the room, but no more than half of what is free: others would miss it. */
  keep(): void {
    quietly(() => {
      const { bavail, bsize } = statfsSync(path.dirname(this.#file));
      const kept = entryAt(this.#file)?.size ?? 0;
      const room = Math.min(size, Math.floor((bavail * bsize + kept) / 2));
      if (kept < room) this.#fill(room);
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

  #fill(room = size): void {
    rmSync(this.#file, { force: true });
    const file = openSync(this.#file, "wx", 0o600);
    try {
      // Some disks would store zeros in no room at all.
      const piece = randomBytes(mebibyte);
      for (let left = room; left > 0;) left -= writeSync(file, piece, 0, Math.min(left, mebibyte));
    } finally {
      closeSync(file);
    }
  }
}
