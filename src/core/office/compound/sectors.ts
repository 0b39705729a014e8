// Where the streams of a compound file stand. Each sector can be taken once: chains
// that share one, rings, and streams longer than their chains are found out here, after
// no more steps than there are sectors.

import { endOfChain, free, header, tableSectorsInHeader } from "./layout";

/** Sectors in the order of their content. */
type Chain = readonly number[];

export class Sectors {
  readonly #bytes: Uint8Array;
  readonly #size: number;
  readonly #next: Uint32Array; // of each sector, the one that follows it
  readonly #taken: Uint8Array;

  constructor(bytes: Uint8Array, size: number, next: Uint32Array) {
    this.#bytes = bytes;
    this.#size = size;
    this.#next = next;
    this.#taken = new Uint8Array(next.length);
  }

  /** The place of a stream of `length` bytes; nothing when it isn't free or not that long. */
  take(start: number, length: number): Chain | undefined {
    const chain: number[] = [];
    let left = length;
    for (let sector = start; left > 0; sector = this.#next[sector]!) {
      if (!this.#takeOne(sector, Math.min(left, this.#size))) return undefined;
      chain.push(sector);
      left -= this.#size;
    }
    return chain;
  }

  /** The same of a stream that ends with its chain. */
  takeAll(start: number): Chain | undefined {
    const chain: number[] = [];
    for (let sector = start; sector !== endOfChain; sector = this.#next[sector]!) {
      if (!this.#takeOne(sector, this.#size)) return undefined;
      chain.push(sector);
    }
    return chain;
  }

  #takeOne(sector: number, used: number): boolean {
    const isThere = sector < this.#next.length && sector * this.#size + used <= this.#bytes.length;
    if (!isThere || this.#taken[sector]) return false;
    this.#taken[sector] = 1;
    return true;
  }

  /** A copy. Fails without a place. */
  read(chain: Chain | undefined, length = (chain?.length ?? 0) * this.#size) {
    if (!chain) throw damagedFile();
    const copy = new Uint8Array(length);
    chain.forEach((sector, index) => {
      const from = sector * this.#size;
      const at = index * this.#size;
      copy.set(this.#bytes.subarray(from, from + Math.min(this.#size, length - at)), at);
    });
    return copy;
  }
}

export function damagedFile(): Error {
  return new Error("This file is damaged. Open an earlier version of it.");
}

/** What follows each sector of a file. The table stands in sectors of its own. */
export function sectorTable(file: DataView, sectorSize: number): Uint32Array {
  const count = Math.ceil(file.byteLength / sectorSize) - 1;
  const table = new Uint32Array(count).fill(free);
  let filled = 0;
  for (const sector of tableSectors(file, sectorSize)) {
    if (filled >= count) break;
    const from = sectorStart(file, sector, sectorSize);
    for (let at = from; at < from + sectorSize && filled < count; at += 4)
      table[filled++] = file.getUint32(at, true);
  }
  return table;
}

/** As many as a file lists. A list in a ring never ends: take what the file has room for. */
function* tableSectors(file: DataView, sectorSize: number): Iterable<number> {
  let from = header.tableList;
  let listed = tableSectorsInHeader;
  let following = file.getUint32(header.tableListStart, true);
  for (;;) {
    for (let index = 0; index < listed; index += 1) {
      const sector = file.getUint32(from + index * 4, true);
      if (sector === free) return;
      yield sector;
    }
    if (following === endOfChain || following === free) return;
    from = sectorStart(file, following, sectorSize);
    listed = sectorSize / 4 - 1;
    following = file.getUint32(from + listed * 4, true);
  }
}

function sectorStart(file: DataView, sector: number, sectorSize: number): number {
  const start = (sector + 1) * sectorSize;
  if (start + sectorSize > file.byteLength) throw damagedFile();
  return start;
}
