// Writes compound files: the streams, their directory, and the table that tells which
// sector follows which. The same storages always give the same bytes.

import type { CompoundStorage } from "./compound-file";
import {
  endOfChain,
  field,
  header,
  signature,
  smallSector,
  smallStreamLimit,
  tableListSector,
  tableSector,
  tableSectorsInHeader,
} from "./layout";
import { emptyRecord, newDirectory, writePlace } from "./new-directory";
import { NewSectors, numberTable } from "./new-sectors";

/**
 * Sectors are as long as the header, so sector 0 begins right after it, at byte 512.
 */
const sectorSize = 512;
const numbersInSector = sectorSize / 4;
const numbersInListSector = numbersInSector - 1; // the last one leads to the next sector

export function writeCompound(root: CompoundStorage): Uint8Array<ArrayBuffer> {
  const sectors = new NewSectors(sectorSize);
  const smallSectors = new NewSectors(smallSector);
  // Places every stream while it builds the records, so the small sectors can only be gathered
  // after this.
  const directory = newDirectory(root, sectors, smallSectors);
  const smallStreams = smallSectors.bytes();
  // The root's record tells where the small streams stand. With none, it holds the end of a chain
  // and size 0.
  writePlace(directory[0]!, sectors.add(smallStreams), smallStreams.length);
  // Four records fill a sector, so five entries become eight records. Padding with plain zeros
  // instead would give records whose links are 0, the root's number, and not `free`.
  while ((directory.length * field.size) % sectorSize !== 0) directory.push(emptyRecord());
  const smallTable = numberTable(smallSectors.next, sectorSize);

  const head = Buffer.alloc(header.size);
  head.set(signature);
  head.writeUInt16LE(0x3e, header.minorVersion);
  head.writeUInt16LE(3, header.version);
  head.writeUInt16LE(0xfffe, header.byteOrder);
  head.writeUInt16LE(Math.log2(sectorSize), header.sectorShift);
  head.writeUInt16LE(Math.log2(smallSector), header.smallSectorShift);
  head.writeUInt32LE(smallStreamLimit, header.smallStreamLimit);
  // The records are copied here, so the root's place must already be written.
  head.writeUInt32LE(sectors.add(Buffer.concat(directory)), header.directoryStart);
  head.writeUInt32LE(sectors.add(smallTable), header.smallTableStart);
  head.writeUInt32LE(smallTable.length / sectorSize, header.smallTableSectors);
  // Comes after the last `add`, because the table must cover each sector added, and before `head`
  // is copied below, because it fills in header fields.
  const table = sectorTable(sectors.next, head);
  return new Uint8Array(Buffer.concat([head, sectors.bytes(), table]));
}

/** The table has sectors too, and so has the list of them that the header has no room for. */
function sectorTable(next: readonly number[], head: Buffer): Buffer {
  const { tableSectors, listSectors } = sectorsOfTable(next.length);
  const table = numberTable(
    [
      ...next,
      ...new Array<number>(tableSectors).fill(tableSector),
      ...new Array<number>(listSectors).fill(tableListSector),
    ],
    sectorSize,
  );
  const places = Array.from({ length: tableSectors }, (_, at) => next.length + at);
  // `splice` takes the first 109 places out of `places`, which leaves the loop below those that
  // the header has no room for.
  const list = numberTable(places.splice(0, tableSectorsInHeader), header.size - header.tableList);
  const listStart = next.length + tableSectors;
  head.writeUInt32LE(tableSectors, header.tableSectors);
  head.writeUInt32LE(listSectors > 0 ? listStart : endOfChain, header.tableListStart);
  head.writeUInt32LE(listSectors, header.tableListSectors);
  head.set(list, header.tableList);

  const parts = [table];
  for (let at = 1; at <= listSectors; at += 1) {
    const part = numberTable(places.splice(0, numbersInListSector), sectorSize);
    // `at` counts from 1, so `listStart + at` is already the sector after this part.
    const following = at < listSectors ? listStart + at : endOfChain;
    part.writeUInt32LE(following, numbersInListSector * 4);
    parts.push(part);
  }
  return Buffer.concat(parts);
}

/**
 * The table also lists its own sectors and those of its list, so its size is raised until it no
 * longer changes. With 128 other sectors, one table sector is needed at first, but that makes 129,
 * so two are, and 130 still fit in two.
 */
function sectorsOfTable(others: number): { tableSectors: number; listSectors: number } {
  let tableSectors = 0;
  let listSectors = 0;
  for (;;) {
    const needed = Math.ceil((others + tableSectors + listSectors) / numbersInSector);
    if (needed === tableSectors) return { tableSectors, listSectors };
    tableSectors = needed;
    listSectors = Math.ceil(Math.max(0, needed - tableSectorsInHeader) / numbersInListSector);
  }
}
