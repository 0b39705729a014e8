// Saving many new cells into the package of another program: 20,000 beside 5,000. How long
// opening and saving take together is measured with the import.

import { importWorkbook } from "../../src/workbook/files/import/import-workbook";
import { writeImportedWorkbook } from "../../src/workbook/files/patch/write-imported-workbook";
import type { WorkbookModel } from "../../src/workbook/model/workbook-model";
import { smallPackage } from "../../src/workbook/testing/small-package";
import { milliseconds, printFigure } from "./lib/figures";

/** The workbook with the same number in cells of its first worksheet. */
function filled({ sheets, ...workbook }: WorkbookModel, addresses: string[]): WorkbookModel {
  const [first, ...others] = sheets;
  const format = { bold: true };
  const fresh = addresses.map((address) => [address, { value: 5, format }]);
  const cells = { ...first!.cells, ...Object.fromEntries(fresh) };
  return { ...workbook, sheets: [{ ...first!, cells }, ...others] };
}

const archive = smallPackage();
const { model } = importWorkbook(archive);
const fill = (count: number) => {
  const addresses = Array.from({ length: count }, (_, at) => `${"ABCDE"[at % 5]}${at + 1}`);
  return milliseconds(
    (edited) => writeImportedWorkbook(archive, model, edited),
    () => filled(model, addresses),
  );
};
fill(1_000); // the first runs are slow whatever they do
printFigure("20,000 cells filled", { time: fill(20_000), comparison: fill(5_000), mark: 5 });
