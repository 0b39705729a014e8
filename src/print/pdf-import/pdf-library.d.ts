// The library's types leave out the part that runs in its worker. Importing it is enough.
declare module "pdfjs-dist/legacy/build/pdf.worker.mjs";
