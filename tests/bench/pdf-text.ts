// Reads the text of a PDF in a program of its own, as the import does, and looks at the
// memory that it takes.

import { spawnSync } from "node:child_process";
import { rmSync, writeFileSync } from "node:fs";
import path from "node:path";
import { build } from "esbuild";
import { documentOf, paragraph } from "../../src/documents/testing/documents";
import { createPrintDocument } from "../../src/print/page/create-print-document";
import { printPdf } from "../../src/print/testing/printed-pages";
import { printFigure } from "./lib/figures";
import { amount } from "../lib/trial";

/**
 * Used twice: to build the document and to check that the program has read as many pages back.
 */
const pages = amount(100);
const mostMemory = 200; // MiB

const program = path.resolve("build/tests/bench/read-pdf.mjs");
const file = path.resolve("build/tests/bench/read.pdf");

/** Without a file it only loads the library. */
const source = `
  import { readFileSync } from "node:fs";
  import { extractPdfText } from "./src/print/pdf-import/extract-pdf-text";
  const [file] = process.argv.slice(2);
  let pages = 0;
  if (file) {
    const text = await extractPdfText(readFileSync(file), { characterMaps: "node_modules/pdfjs-dist/cmaps/" });
    pages = text.pages.length;
  } else {
    globalThis.DOMMatrix = class {};
    await import("pdfjs-dist/legacy/build/pdf.worker.mjs");
    await import("pdfjs-dist/legacy/build/pdf.mjs");
  }
  console.log(JSON.stringify({ pages, memory: process.resourceUsage().maxRSS / 1024 }));
  process.exit();`;

// The relative imports of the source resolve from the working directory. Packages stay out of the
// bundle, so Node has to find them in node_modules when the program runs.
await build({
  stdin: { contents: source, resolveDir: process.cwd(), loader: "ts" },
  outfile: program,
  bundle: true,
  platform: "node",
  format: "esm",
  packages: "external",
});

/**
 * 33 sentences of 14 words, 462 in all, must fit on one page together with the page's title. Text
 * that ran over would add pages and fail the check of the count below.
 */
const words = "The quick brown fox jumps over the lazy dog while nobody looks at all. ".repeat(33);
const document = documentOf(
  ...Array.from({ length: pages }, (_, i) => [
    ...(i > 0 ? [{ type: "pageBreak" } as const] : []),
    paragraph(`Page ${i + 1}. ${words}`),
  ]).flat(),
);
writeFileSync(file, (await printPdf(createPrintDocument(document))).pdf);

/** The best of five runs. */
function best(...options: string[]) {
  // Every run is a new process, so loading is part of its time and its peak memory is its own. A
  // program that fails prints no JSON, and parsing its output then throws.
  const runs = Array.from({ length: amount(5) }, () => {
    const start = performance.now();
    const { stdout } = spawnSync(process.execPath, [
      "--max-old-space-size=96",
      program,
      ...options,
    ]);
    const time = performance.now() - start;
    return { time, ...(JSON.parse(`${stdout}`) as { pages: number; memory: number }) };
  });
  // The whole run is kept, so the memory reported is that of the fastest run, not the highest of
  // them.
  return runs.reduce((one, other) => (other.time < one.time ? other : one));
}

const read = best(file);
if (read.pages !== pages) throw new Error(`${read.pages} pages were read instead of ${pages}.`);
// Without a file the program only loads the library, so the comparison is the cost of starting.
printFigure(`the text of a PDF with ${pages} pages`, {
  time: read.time,
  comparison: best().time,
  mark: 4,
});
/**
 * The unrounded value decides: 200.3 MiB is printed as 200 and still marked.
 */
const verdict = read.memory <= mostMemory ? "" : "  TOO MUCH";
console.log(`  its memory: ${read.memory.toFixed(0)} MiB (mark ${mostMemory} MiB)${verdict}`);
rmSync(program);
rmSync(file);
