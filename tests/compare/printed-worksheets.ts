// Prints random worksheets and reads the PDF with another program: every cell has to be in sight
// on one page, and those that are repeated on several. A number after `--` repeats one of them, two
// print those from the first to the last.

import { getColName } from "../../src/formula/cell-address";
import { createPrintDocument } from "../../src/print/page/create-print-document";
import { openPrinter, readPages } from "../../src/print/testing/printed-pages";
import type {
  WorkbookModel,
  WorksheetCell,
  WorksheetModel,
} from "../../src/workbook/model/workbook-model";
import { amount } from "../lib/trial";
import { randomFrom, type Random } from "./lib/random";

const count = amount(60);
const margin = 0.55; // inches above and below the cells

type Titles = { rows: number; columns: number };

function randomWorksheet(random: Random, titles: Titles): WorksheetModel {
  const columns = 2 + random.below(random.oneIn(3) ? 38 : 8);
  const rows = 3 + random.below(random.oneIn(4) ? 400 : 60);
  const hasLongTexts = random.oneIn(2);
  const hasMerges = random.oneIn(3);
  const cells: Record<string, WorksheetCell> = {};
  const merges: string[] = [];
  for (let row = 0; row < rows; row += 1)
    for (let column = 0; column < columns; column += 1) {
      const address = `${getColName(column)}${row + 1}`;
      const text = `first${row}x${column};`;
      cells[address] = { value: text };
      if (hasLongTexts && row >= titles.rows && random.oneIn(15)) {
        const words = "some words in it ".repeat(random.below(random.oneIn(20) ? 150 : 12));
        cells[address] = { value: `${text} ${words}last${row}x${column};`, format: { wrap: true } };
      }
      if (hasMerges && random.oneIn(30) && column >= titles.columns && column < columns - 1) {
        column += 1;
        merges.push(`${address}:${getColName(column)}${row + 1}`);
      }
    }

  return {
    name: random.oneOf("Sheet", "Members and fees of 2026 and 27"),
    cells,
    merges,
    columnWidths: Object.fromEntries(
      Array.from({ length: columns }, (_, column) => [getColName(column), 12 + random.below(16)]),
    ),
    printSetup: {
      paper: random.oneOf("A4", "Letter", "Legal", "A5", "A3"),
      landscape: random.oneIn(2),
      gridlines: random.oneIn(2),
      headings: random.oneIn(3),
      horizontalCentered: random.oneIn(3),
      verticalCentered: random.oneIn(3),
      pageOrder: random.oneOf("downThenOver", "overThenDown"),
      repeatRows: titles.rows > 0 ? `1:${titles.rows}` : "",
      repeatColumns: titles.columns > 0 ? "A" : "",
      rowBreaks: random.oneIn(3) ? [2 + random.below(rows - 1)] : [],
      columnBreaks:
        random.oneIn(3) && !hasMerges ? [getColName(1 + random.below(columns - 1))] : [],
      scaling: random.oneIn(2)
        ? { mode: "percent", percent: random.oneOf(50, 75, 90, 100, 120) }
        : { mode: "fit", wide: random.below(3), tall: random.below(3) },
    },
  };
}

const printer = await openPrinter();

async function faultOf(random: Random): Promise<string | undefined> {
  const titles = { rows: random.oneIn(3) ? 1 : 0, columns: random.oneIn(3) ? 1 : 0 };
  const sheet = randomWorksheet(random, titles);
  const model: WorkbookModel = { kind: "workbook", sheets: [sheet] };
  const pages = await readPages((await printer.print(createPrintDocument(model))).pdf);

  const marks = /(?:first|last)(\d+)x(\d+);/g;
  const timesInSight = new Map<string, number>();
  for (const { items, height } of pages) {
    const inSight = items.filter(({ y }) => y > margin * 72 && y < height - margin * 72);
    const text = inSight.map(({ text }) => text).join("");
    for (const [mark] of text.matchAll(marks))
      timesInSight.set(mark, (timesInSight.get(mark) ?? 0) + 1);
  }
  const written = Object.values(sheet.cells).map(({ value }) => value);
  for (const [mark, row, column] of written.join(" ").matchAll(marks)) {
    const times = timesInSight.get(mark) ?? 0;
    const isRepeated = Number(row) < titles.rows || Number(column) < titles.columns;
    if (times === 0 || (times > 1 && !isRepeated)) return `${mark} is there ${times} times`;
  }
  return undefined;
}

const [from = 1, to = from] = process.argv.slice(2).map(Number);
const last = process.argv[2] ? to : count;
let faults = 0;
for (let seed = from; seed <= last; seed += 1) {
  const fault = await faultOf(randomFrom(seed)).catch(({ message }: Error) =>
    /200-page limit|minimum 10% scale/.test(message) ? undefined : message,
  );
  if (!fault) continue;
  faults += 1;
  console.log(`worksheet ${seed}: ${fault}`);
}
await printer.close();
console.log(`${last - from + 1} random worksheets printed, ${faults} with a fault`);
if (faults > 0) process.exitCode = 1;
