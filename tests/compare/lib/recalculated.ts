// Lets LibreOffice calculate a workbook of our own and gives the values that it found.

import { NS } from "../../../src/core/office/office-xml";
import { parseLargeXml } from "../../../src/core/office/xml/bounded-xml";
import {
  attribute,
  child,
  descendants,
  textContent,
  type XmlElement,
} from "../../../src/core/office/xml/xml-tree";
import { readOfficeArchive } from "../../../src/core/office/zip/read-archive";
import { writeOfficeArchive } from "../../../src/core/office/zip/write-archive";
import type { ScalarValue } from "../../../src/formula/types";
import { writeWorkbook } from "../../../src/workbook/files/own/write-workbook";
import type { WorkbookModel } from "../../../src/workbook/model/workbook-model";
import { convertedByLibreOffice } from "./other-programs";

/** The values of each worksheet by address; errors are their texts. */
type SheetValues = Map<string, Map<string, ScalarValue>>;

/** `forEachCell` has the formulas of the first worksheet calculated as array formulas. */
export function recalculated(model: WorkbookModel, { forEachCell = false } = {}): SheetValues {
  const plain = withoutResults(writeWorkbook(model));
  const file = forEachCell ? withArrayFormulas(plain) : plain;
  return cellValues(convertedByLibreOffice(file, "xlsx", "xlsx"), model);
}

/** Without the results of formulas, which the other program would take over. */
export function withoutResults(file: Uint8Array): Uint8Array {
  const files = readOfficeArchive(file);
  for (const [name, bytes] of files)
    if (name.startsWith("xl/worksheets/sheet")) {
      const text = Buffer.from(bytes).toString("utf8");
      files.set(name, Buffer.from(text.replace(/<\/f><v>[^<]*<\/v>/g, "</f>")));
    }
  return writeOfficeArchive(files);
}

function withArrayFormulas(file: Uint8Array): Uint8Array {
  const files = readOfficeArchive(file);
  const name = "xl/worksheets/sheet1.xml";
  const text = Buffer.from(files.get(name)!).toString("utf8");
  const changed = text.replace(/<c r="(\w+)"([^>]*)><f>/g, '<c r="$1"$2><f t="array" ref="$1">');
  files.set(name, Buffer.from(changed));
  return writeOfficeArchive(files);
}

/** The values as they are stored in a file that holds the worksheets of the model. */
export function cellValues(file: Uint8Array, model: WorkbookModel): SheetValues {
  return storedCells(file, model, cellValue);
}

/** The formulas likewise, without "=". The text is empty where there is none. */
export function cellFormulas(file: Uint8Array, model: WorkbookModel) {
  return storedCells(file, model, (cell) => textContent(child(cell, NS.sheet, "f")));
}

function storedCells<Content>(
  file: Uint8Array,
  { sheets }: WorkbookModel,
  read: (cell: XmlElement, strings: readonly string[]) => Content,
): Map<string, Map<string, Content>> {
  const parts = readOfficeArchive(file);
  const part = (name: string) => parseLargeXml(parts.get(name), name).root;
  const strings = parts.has("xl/sharedStrings.xml")
    ? descendants(part("xl/sharedStrings.xml"), NS.sheet, "si").map(textContent)
    : [];
  return new Map(
    sheets.map(({ name }, at) => {
      const cells = descendants(part(`xl/worksheets/sheet${at + 1}.xml`), NS.sheet, "c");
      return [name, new Map(cells.map((cell) => [attribute(cell, "", "r"), read(cell, strings)]))];
    }),
  );
}

function cellValue(cell: XmlElement, strings: readonly string[]): ScalarValue {
  const text = textContent(child(cell, NS.sheet, "v"));
  switch (attribute(cell, "", "t")) {
    case "s":
      return strings[Number(text)]!;
    case "inlineStr":
      return textContent(cell);
    case "b":
      return text === "1";
    case "str":
    case "e":
      return text;
  }
  return text === "" ? "" : Number(text);
}
