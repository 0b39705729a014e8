// Files that claim or contain as much as 10 MiB can, to find out what they cost.

export type WorstFile = { name: string; extension: string; file: () => Uint8Array };

const size = 10 * 1024 * 1024;

/** As many times as there is room between the start and the end. */
function filled(repeated: string, start = "", end = ""): () => Uint8Array {
  const times = Math.floor((size - start.length - end.length) / repeated.length);
  return () =>
    Buffer.concat([Buffer.from(start), Buffer.from(repeated.repeat(times)), Buffer.from(end)]);
}

export const worstFiles: WorstFile[] = [
  { name: "CSV of commas", extension: "csv", file: filled(",") },
  { name: "CSV of quotation marks", extension: "csv", file: filled('""', '"', '"') },
  { name: "web page of cells", extension: "html", file: filled("<td>", "<table><tr>") },
  { name: "web page of tables", extension: "html", file: filled("<table>") },
  {
    name: "web page of spans",
    extension: "html",
    file: filled("<td rowspan=9999 colspan=1000>", "<table><tr>"),
  },
  { name: "web page of text in a table", extension: "html", file: filled("a b ", "<table>") },
  {
    name: "single-file page of line ends",
    extension: "mhtml",
    file: filled("\n", "Content-Type: text/html\n\n"),
  },
  { name: "formatted text in one line", extension: "prn", file: filled("a ") },
  { name: "formatted text in short lines", extension: "prn", file: filled("a\n") },
  { name: "formatted text of tabs", extension: "prn", file: filled("\t") },
  { name: "SYLK of cells", extension: "slk", file: filled("C;K1\n", "ID;P\n", "E\n") },
  { name: "SYLK of semicolons", extension: "slk", file: filled("; ", "ID;P\nC", "\nE\n") },
  { name: "SYLK of columns", extension: "slk", file: filled("F;W1 16384 9\n", "ID;P\n", "E\n") },
  {
    name: "DIF of pairs",
    extension: "dif",
    file: filled('1,0\n""\n', "TABLE\n0,1\nDATA\n0,0\n\n-1,0\nBOT\n", "-1,0\nEOD\n"),
  },
  {
    name: "DIF of an endless text",
    extension: "dif",
    file: filled('"\n', 'TABLE\n0,1\nDATA\n0,0\n\n-1,0\nBOT\n1,0\n"'),
  },
  { name: "dBASE of empty records", extension: "dbf", file: dbaseRecords },
];

function dbaseRecords(): Uint8Array {
  const file = Buffer.alloc(size, " ");
  file.fill(0, 0, 65);
  file.writeUInt8(3, 0);
  file.writeUInt32LE(Math.floor((size - 65) / 2), 4);
  file.writeUInt16LE(65, 8);
  file.writeUInt16LE(2, 10);
  file.write("A", 32);
  file.write("C", 43);
  file.writeUInt8(1, 48);
  file.writeUInt8(0x0d, 64);
  return file;
}
