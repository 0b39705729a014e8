// The sectors of a compound file as its writer fills them: streams one after another,
// and for each sector the number of the one that follows it.

import { endOfChain } from "./layout";

export class NewSectors {
  readonly size: number;
  readonly next: number[] = [];
  readonly #parts: Uint8Array[] = [];

  constructor(size: number) {
    this.size = size;
  }

  /** Gives the first sector. An empty stream has none. */
  add(bytes: Uint8Array): number {
    if (bytes.length === 0) return endOfChain;
    const first = this.next.length;
    const last = first + Math.ceil(bytes.length / this.size) - 1;
    for (let sector = first; sector < last; sector += 1) this.next.push(sector + 1);
    this.next.push(endOfChain);
    this.#parts.push(bytes, new Uint8Array(-bytes.length & (this.size - 1)));
    return first;
  }

  bytes(): Buffer {
    return Buffer.concat(this.#parts);
  }
}

/** Sector numbers as a file holds them, with free ones up to the end of a sector. */
export function numberTable(numbers: readonly number[], sectorSize: number): Buffer {
  const table = Buffer.alloc(Math.ceil((numbers.length * 4) / sectorSize) * sectorSize, 0xff);
  numbers.forEach((number, at) => table.writeUInt32LE(number, at * 4));
  return table;
}
