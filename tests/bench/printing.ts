// From an open file to its PDF, compared with what the browser alone needs.

import { spawnSync } from "node:child_process";
import { mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import path from "node:path";
import type { BlockNode, RichDocument } from "../../src/documents/model/rich-document";
import { documentOf, heading, paragraph } from "../../src/documents/testing/documents";
import { cellName } from "../../src/formula/cell-address";
import { createPrintDocument } from "../../src/print/page/create-print-document";
import { htmlEscape } from "../../src/print/page/html-escape";
import type { PrintDocument } from "../../src/print/page/print-document";
import { openPrinter, printPdf, printScript } from "../../src/print/testing/printed-pages";
import { findBrowser } from "../../src/shell/browser/find-browser";
import { formatCellValue } from "../../src/workbook/formats/format-cell-value";
import type { WorkbookModel, WorksheetCell } from "../../src/workbook/model/workbook-model";
import { validateWorkbook } from "../../src/workbook/validate-workbook";
import { amount, isTrial } from "../lib/trial";
import { milliseconds, printFigure } from "./lib/figures";

// Awaited before any clock starts, so its own time falls into no figure.
await printScript();
// In a trial, one browser prints everything.
const shared = isTrial ? await openPrinter() : undefined;
/**
 * Outside a trial there is no shared printer, and each call goes to `printPdf`.
 */
const print = shared?.print ?? printPdf;

/** The best of five runs. */
async function best(run: () => Promise<unknown> | unknown): Promise<number> {
  const times: number[] = [];
  for (let i = 0; i < amount(5); i += 1) {
    const start = performance.now();
    await run();
    times.push(performance.now() - start);
  }
  // The least disturbed run counts, as other work on the machine can only add time.
  return Math.min(...times);
}

/** The page as it is, without the script that shows it and divides it. */
function plain(document: PrintDocument): PrintDocument {
  // The expression removes the first script only, and only if it stands on a single line, because
  // the dot doesn't match line breaks. Without that script nothing would show `main`, hence the
  // added style.
  const html = document.html
    .replace(/<script.*?<\/script>/, "")
    .replace("</head>", "<style>main{display:flow-root!important}</style></head>");
  return { ...document, paginated: false, html };
}

const words = "The quick brown fox jumps over the lazy dog while nobody looks at all. ".repeat(6);

// ── A letter ─────────────────────────────────────────────────────────────────

const letter = documentOf(
  heading(1, "A letter"),
  ...Array.from({ length: 5 }, () => paragraph(words)),
);
const folder = mkdtempSync(path.join(tmpdir(), "tamwick-bench-"));
const page = path.join(folder, "page.html");
writeFileSync(page, createPrintDocument(letter).html);
/**
 * Chromium refuses to start as root while its sandbox is on. Where `getuid` doesn't exist, as on
 * Windows, the comparison is false and no option is added.
 */
const asRoot = process.getuid?.() === 0 ? ["--no-sandbox"] : [];
const browserAlone = [
  ...asRoot,
  "--headless",
  `--print-to-pdf=${path.join(folder, "page.pdf")}`,
  `file://${page}`,
];

// Our side makes the page anew in every run, while the browser gets a finished file. A mark of 1
// therefore asks that making the page and printing it take no longer than the browser by itself.
printFigure("a letter of one page", {
  time: await best(() => print(createPrintDocument(letter))),
  comparison: await best(() => spawnSync(findBrowser()!, browserAlone)),
  mark: 1,
});
rmSync(folder, { recursive: true });

// ── A report ─────────────────────────────────────────────────────────────────

const blocks = Array.from({ length: amount(1_200, 20) }, (_, i): BlockNode => {
  // Among 1,200 blocks this gives 60 headings. Their levels follow from the index: 0 gives 1, 20
  // gives 3, 40 gives 2, and 60 begins again with 1.
  if (i % 20 === 0) return heading(1 + (i % 3), `Chapter ${i}`);
  // Every fourth block, from index 1 on, goes past this line and gets a note. No heading falls on
  // those indexes, so 1,200 blocks have exactly 300 notes.
  if (i % 4 !== 1) return paragraph(words);
  return paragraph(words, { type: "footnote", attrs: { text: `${i} ${words.slice(0, 150)}` } });
});
const report: RichDocument = {
  ...documentOf({ type: "tableOfContents", attrs: { levels: 2 } }, ...blocks),
  layout: { pageNumbers: true },
};
const reportPage = createPrintDocument(report);
/**
 * Printed once before the clock, because the title of the figure needs the number of pages. The
 * page itself is made only once, so both figures below are about printing alone.
 */
const { pagination } = await print(reportPage);
printFigure(`${pagination!.pages} pages with 300 notes and contents`, {
  time: await best(() => print(reportPage)),
  comparison: await best(() => print(plain(reportPage))),
  mark: 2,
});

// ── A worksheet ──────────────────────────────────────────────────────────────

const cells: Record<string, WorksheetCell> = {};
for (let row = 0; row < amount(5_000, 20); row += 1) {
  // The name goes in before the three numbers of its row. The plain table further down relies on
  // this order of four cells per row.
  cells[cellName(row, 0)] = { value: `Name ${row}`, type: "text" };
  for (const col of [1, 2, 3])
    cells[cellName(row, col)] = {
      value: row * col * 1.25,
      type: "number",
      format: { numberFormat: col === 1 ? "currency" : "number", bold: row % 10 === 0 },
    };
}
const workbook: WorkbookModel = { kind: "workbook", sheets: [{ name: "Sheet", cells }] };
const texts = (model: WorkbookModel) =>
  Object.values(model.sheets[0]!.cells).map(({ value, format, type }) =>
    formatCellValue(value, format, type && { type }),
  );

// Both sides work on clones. A result remembered for the `workbook` object couldn't shorten them,
// and the object stays untouched for the PDF below.
printFigure("the page of a worksheet with 5,000 × 4 cells", {
  time: milliseconds(createPrintDocument, () => structuredClone(workbook)),
  comparison: milliseconds(
    (model) => texts(validateWorkbook(model)),
    () => structuredClone(workbook),
  ),
  mark: 3,
});

const sheetPage = createPrintDocument(workbook);
const shown = texts(workbook);
/**
 * Keys such as A1 keep the order in which they were added, so the texts lie row after row: row 2,
 * column 3 is at 2 * 4 + 3 = 11.
 */
const rows = Array.from({ length: amount(5_000, 20) }, (_, row) =>
  [0, 1, 2, 3].map((col) => `<td>${htmlEscape(shown[row * 4 + col])}</td>`).join(""),
);
/**
 * The joined string puts a row tag between rows, so the first one is written out. HTML lets the
 * closing tags of rows be left out.
 */
const table = `<style>table{border-collapse:collapse}td{border:1px solid;height:17pt}</style><table><tr>${rows.join("<tr>")}</table>`;
printFigure("the worksheet as PDF", {
  time: await best(() => print(sheetPage)),
  comparison: await best(() =>
    print({ ...sheetPage, paginated: false, html: `<!doctype html>${table}` }),
  ),
  mark: 1.5,
});
// Does nothing outside a trial, where no shared printer was opened.
await shared?.close();
