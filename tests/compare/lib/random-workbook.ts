// A workbook as another program would hand it over, by chance: the worksheet Data with formulas
// beside a list, and whatever else is asked for. Its formulas have no results yet.

import { escapeText } from "../../../src/core/office/xml/write-xml";
import { smallPackage, type SmallPackage } from "../../../src/workbook/testing/small-package";
import { chance, randomData, randomFormula } from "./random-formulas";

const formulasEach = 4;

/** The second one is for texts, and numbers stand in it in many files. */
const looks =
  "<fonts><font/></fonts><fills><fill/></fills><borders><border/></borders>" +
  '<cellStyleXfs><xf/></cellStyleXfs><cellXfs><xf/><xf numFmtId="49"/></cellXfs>';

/** The same seed gives the same workbook. */
export function randomWorkbook(seed: number, { sheets, ...rest }: SmallPackage = {}): Uint8Array {
  const next = chance(seed);
  const cells = new Map<string, string>();
  const look = seed % 3 === 0 ? ' s="1"' : "";
  for (const [address, value] of Object.entries(randomData(next)))
    cells.set(
      address,
      typeof value === "number"
        ? `<c r="${address}"${look}><v>${value}</v></c>`
        : `<c r="${address}" t="inlineStr"><is><t>${value}</t></is></c>`,
    );
  for (let row = 1; row <= formulasEach; row++)
    cells.set(`E${row}`, `<c r="E${row}"><f>${escapeText(randomFormula(next))}</f></c>`);
  // A file in which all results are 0 counts as one that no program has calculated.
  cells.set(`E${formulasEach + 1}`, `<c r="E${formulasEach + 1}"><f>1+1</f></c>`);
  const rows = Array.from({ length: 8 }, (_, at) => {
    const inRow = [..."ABCDEFG"].map((column) => cells.get(`${column}${at + 1}`) ?? "");
    return `<row r="${at + 1}">${inRow.join("")}</row>`;
  });
  const data = `<sheetData>${rows.join("")}</sheetData>`;
  return smallPackage({ styles: looks, ...rest, sheets: { Data: data, ...sheets } });
}
