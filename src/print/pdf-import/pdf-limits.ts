// How much of a PDF is read, for the importer and for the program that reads it.

const MiB = 1024 * 1024;

export const pdfLimits = {
  input: 10 * MiB, // bytes of the PDF
  output: 4 * MiB, // bytes of the reader's answer
  pages: 100,
  lines: 4_800, // in the whole document, so that it stays within what documents may hold
  text: 1 * MiB, // of all lines
  items: 250_000, // pieces of text, as PDF files have them
  memory: 256 * MiB, // bytes that the reader may use
  tasks: 128, // processes and threads of the reader
  timeout: 30_000, // ms
};
