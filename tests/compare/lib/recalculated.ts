// Lets LibreOffice calculate a workbook of our own and gives the values that it found.

import { execFileSync } from "node:child_process";
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import path from "node:path";
import { parseLargeXml } from "../../../src/core/office/bounded-xml";
import { NS } from "../../../src/core/office/office-xml";
import { readOfficeArchive } from "../../../src/core/office/read-archive";
import {
  attribute,
  child,
  descendants,
  textContent,
  type XmlElement,
} from "../../../src/core/office/xml-tree";
import { writeOoxmlFormula } from "../../../src/formula/ooxml-formula";
import type { ScalarValue } from "../../../src/formula/types";
import type {
  WorkbookModel,
  WorksheetCell,
  WorksheetModel,
} from "../../../src/workbook/model/workbook-model";
import { smallPackage } from "../../../src/workbook/testing/small-package";

/** The values of each worksheet by address; errors are their texts. */
export type SheetValues = Map<string, Map<string, ScalarValue>>;

export function recalculated(model: WorkbookModel): SheetValues {
  const folder = mkdtempSync(path.join(tmpdir(), "tamwick-compare-"));
  try {
    const source = path.join(folder, "source.xlsx");
    writeFileSync(source, workbookPackage(model));
    const profile = `-env:UserInstallation=file://${folder}/profile`;
    const output = path.join(folder, "output");
    execFileSync(
      "soffice",
      ["--headless", profile, "--convert-to", "xlsx", "--outdir", output, source],
      { stdio: "ignore" },
    );
    return readValues(readFileSync(path.join(output, "source.xlsx")), model);
  } finally {
    rmSync(folder, { recursive: true, force: true });
  }
}

function workbookPackage(model: WorkbookModel): Uint8Array {
  const sheets = model.sheets.map((sheet) => [sheet.name, sheetMarkup(model, sheet)]);
  const names = (model.namedRanges ?? []).map(({ name, sheet, ref, formula }) => {
    const address = ref?.replace(/([A-Z]+)([0-9]+)/g, "$$$1$$$2");
    return `<definedName name="${name}">${escaped(formula?.slice(1) ?? `'${sheet}'!${address}`)}</definedName>`;
  });
  return smallPackage({
    sheets: Object.fromEntries(sheets) as Record<string, string>,
    beforeSheets: model.date1904 ? '<workbookPr date1904="1"/>' : "",
    afterSheets: names.length > 0 ? `<definedNames>${names.join("")}</definedNames>` : "",
  });
}

function sheetMarkup({ sheets }: WorkbookModel, { name, cells }: WorksheetModel): string {
  const rows = new Map<number, string>();
  for (const [address, cell] of Object.entries(cells)) {
    const row = Number(/[0-9]+/.exec(address)![0]);
    const formula =
      cell.formula && writeOoxmlFormula(cell.formula, { sheets, sheet: name, cell: address });
    const markup = formula
      ? `<c r="${address}"><f>${escaped(formula)}</f></c>`
      : valueMarkup(address, cell);
    rows.set(row, (rows.get(row) ?? "") + markup);
  }
  const sorted = [...rows].sort(([one], [other]) => one - other);
  const markup = sorted.map(([row, cells]) => `<row r="${row}">${cells}</row>`);
  return `<sheetData>${markup.join("")}</sheetData>`;
}

function valueMarkup(address: string, { value, type }: WorksheetCell): string {
  if (type === "error") return `<c r="${address}" t="e"><v>${value}</v></c>`;
  if (typeof value === "number") return `<c r="${address}"><v>${value}</v></c>`;
  if (typeof value === "boolean") return `<c r="${address}" t="b"><v>${Number(value)}</v></c>`;
  return `<c r="${address}" t="inlineStr"><is><t xml:space="preserve">${escaped(value ?? "")}</t></is></c>`;
}

function escaped(text: string): string {
  return text.replaceAll("&", "&amp;").replaceAll("<", "&lt;").replaceAll(">", "&gt;");
}

function readValues(file: Uint8Array, model: WorkbookModel): SheetValues {
  const parts = readOfficeArchive(file);
  const part = (name: string) => parseLargeXml(parts.get(name), name).root;
  const strings = parts.has("xl/sharedStrings.xml")
    ? descendants(part("xl/sharedStrings.xml"), NS.sheet, "si").map(textContent)
    : [];
  return new Map(
    model.sheets.map(({ name }, at) => {
      const cells = descendants(part(`xl/worksheets/sheet${at + 1}.xml`), NS.sheet, "c");
      const values = cells.map(
        (cell) => [attribute(cell, "", "r"), cellValue(cell, strings)] as const,
      );
      return [name, new Map(values)];
    }),
  );
}

function cellValue(cell: XmlElement, strings: readonly string[]): ScalarValue {
  const text = textContent(child(cell, NS.sheet, "v"));
  switch (attribute(cell, "", "t")) {
    case "s":
      return strings[Number(text)]!;
    case "b":
      return text === "1";
    case "str":
    case "e":
      return text;
  }
  return text === "" ? "" : Number(text);
}
