// How a compound file is laid out, for its reader and its writer. Offsets and sizes
// are in bytes, numbers are little-endian.

export const signature = [0xd0, 0xcf, 0x11, 0xe0, 0xa1, 0xb1, 0x1a, 0xe1];

/** Offsets in the header. */
export const header = {
  minorVersion: 24,
  version: 26, // 3 has sectors of 512 bytes, 4 of 4,096
  byteOrder: 28,
  sectorShift: 30,
  smallSectorShift: 32,
  tableSectors: 44, // their number
  directoryStart: 48,
  smallStreamLimit: 56,
  smallTableStart: 60,
  smallTableSectors: 64, // their number
  tableListStart: 68, // where the list of table sectors goes on
  tableListSectors: 72, // their number
  tableList: 76, // where it begins
  size: 512,
};

export const tableSectorsInHeader = (header.size - header.tableList) / 4;

/** Offsets in an entry of the directory. */
export const field = {
  nameLength: 64, // with the closing zero
  type: 66,
  color: 67,
  left: 68,
  right: 72,
  child: 76, // the top of the tree of a storage's own entries
  marks: 80,
  start: 116,
  streamSize: 120,
  size: 128,
};

export const entryTypes = { storage: 1, stream: 2, root: 5 };

/** Numbers of sectors that mean something else. */
export const free = 0xffffffff; // in the directory: no entry
export const endOfChain = 0xfffffffe;
export const tableSector = 0xfffffffd;
export const tableListSector = 0xfffffffc;

/** Smaller streams share small sectors, which stand together in a stream of their own. */
export const smallStreamLimit = 4096;
export const smallSector = 64;
