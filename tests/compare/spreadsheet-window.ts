// Workbooks of other programs, opened in the real window, edited with the keyboard and
// saved. The other program reads exactly the changes and finds all else as it was.

import { readFileSync, statSync, writeFileSync } from "node:fs";
import path from "node:path";
import type { Page } from "playwright-core";
import { provideDisplay } from "../../src/shell/testing/display";
import { openApplication, scratchFolder, untilItWorks } from "../../src/testing/open-application";
import { check } from "./lib/check";
import { convertedByLibreOffice, inPython } from "./lib/other-programs";

const made = inPython(
  `
import datetime, openpyxl
from openpyxl.styles import Alignment, Font
book = openpyxl.Workbook()
data = book.active
data.title = "Data"
data["A1"] = "Sales of the year"; data["A1"].font = Font(bold=True); data.merge_cells("A1:D1")
for row in [["Day", "Code", "Amount", "Remark"],
            [datetime.date(2024, 2, 29), "007", 1.5, "two\\nlines"],
            [datetime.date(2024, 3, 1), "1e5", -20, "'quoted'"],
            [None, "=text", True, "=C3*2"]]: data.append(row)
data["B5"].data_type = "s"
data["D3"].alignment = Alignment(wrap_text=True)
data["C3"].number_format = "0.00"
book.create_sheet("More")["A1"] = "=Data!C3+1"
with open(path, "wb") as file: book.save(file)`,
  undefined,
  "xlsx",
).file;

const contents = `
import openpyxl
book = openpyxl.load_workbook(path)
result = {f"{sheet.title}!{cell.coordinate}": [str(cell.value), cell.data_type, cell.number_format]
  for sheet in book for row in sheet.iter_rows() for cell in row if cell.value is not None}
result["merged"] = [str(each) for sheet in book for each in sheet.merged_cells.ranges]
print(json.dumps(result))`;
import { endWithout, isTrial } from "../lib/trial";

const read = (file: Uint8Array) =>
  JSON.parse(inPython(contents, file, "xlsx").printed) as Record<string, unknown>;

if (isTrial) endWithout("a window");
const display = await provideDisplay();
await compare("openpyxl", made);
await compare("LibreOffice", convertedByLibreOffice(made, "xlsx", "xlsx"));
display.end();
process.exit();

async function compare(maker: string, file: Uint8Array) {
  const profile = scratchFolder();
  const target = path.join(profile, "book.xlsx");
  writeFileSync(target, file);
  const { page, end } = await openApplication(profile, "--tamwick-open", target);
  await page.getByRole("grid").waitFor();

  await lookIntoEveryCell(page);
  check(
    `${maker}: looking into cells changes nothing`,
    await page.getByText("Unsaved changes").count(),
    0,
  );

  await edit(page);
  const before = statSync(target).mtimeMs;
  await page.keyboard.press("Control+s");
  await untilItWorks(async () => {
    if (statSync(target).mtimeMs === before) throw new Error("The workbook was not saved.");
  });
  await end();

  const old = read(file);
  const now = read(readFileSync(target));
  const changed = [...new Set([...Object.keys(old), ...Object.keys(now)])]
    .filter((name) => JSON.stringify(old[name]) !== JSON.stringify(now[name]))
    .map((name) => [name, now[name]]);
  check(`${maker}: exactly the edits are in the file`, Object.fromEntries(changed), {
    "Data!A6": ["new", "s", "General"],
    "Data!B3": undefined,
    "Data!B6": ["12", "n", "General"],
    "Data!C3": ["2.75", "n", "0.00"],
    "Data!C6": ["=SUM(C3:C4)", "f", "General"],
  });
}

async function lookIntoEveryCell(page: Page) {
  for (const row of [1, 2, 3, 4, 5])
    for (const column of row === 1 ? ["A"] : ["A", "B", "C", "D"])
      await cell(page, `${column}${row}`).dblclick();
  await cell(page, "A9").click();
}

async function edit(page: Page) {
  const type = async (...keys: string[]) => {
    for (const key of keys)
      await (/^[A-Z][a-z]+$/.test(key) ? page.keyboard.press(key) : page.keyboard.type(key));
  };
  await cell(page, "A6").click();
  await type("new", "Tab", "12", "Tab", "=SUM(C3:C4)", "Enter");
  await cell(page, "C3").click();
  await type("2.75", "Enter", "gone", "Enter");
  await page.keyboard.press("Control+z");
  await cell(page, "B3").click();
  await type("Delete");
}

function cell(page: Page, address: string) {
  return page.locator(`[data-cell="${address}"]`);
}
