import { expect, test } from "vitest";
import type { WorkbookModel } from "../../../workbook/model/workbook-model";
import type { ConvertedNameRecord } from "../grid-workbook";
import { workbookLines } from "../testing/workbook-lines";
import { readConvertedNames, writeConvertedNames } from "./converted-workbook-names";

const empty = { cells: {} };
const workbook: WorkbookModel = {
  kind: "workbook",
  sheets: [
    { name: "Data", ...empty },
    { name: "Bob's", ...empty },
  ],
};

const namesOf = (model: WorkbookModel) => workbookLines(model).slice(2);

test("names survive the way through the record", () => {
  const records: ConvertedNameRecord[] = [
    { Name: "Prices", Ref: "'Bob''s'!$A$1:$B$3", Comment: "net" },
    { Name: "Above", Ref: "Data!A1048576", Sheet: 1 }, // relative, so no fixed range
    { Name: "Rate", Ref: 0.19, Hidden: true },
    { Name: "Yes", Ref: true },
    { Name: "Gone", Ref: "#REF!" },
    { Name: "Slot", Ref: "#NAME?", Deleted: true },
    { Name: "First", Ref: "=_xlfn.IFNA(Data!$A$1,0)" },
  ];
  const model = readConvertedNames(workbook, records);
  expect(namesOf(model)).toEqual([
    "Prices =Bob's!A1:B3 (net)",
    "Bob's!Above =Data!A1048576",
    "Rate =0.19 hidden",
    "Yes =TRUE",
    "Gone =#REF!",
    "Slot =#NAME?",
    "First =IFNA(Data!$A$1,0)",
  ]);
  expect(namesOf(readConvertedNames(workbook, writeConvertedNames(model)))).toEqual(namesOf(model));
});

test("names that programs keep for themselves are left out", () => {
  const model = readConvertedNames(workbook, [
    { Name: "_XLNM.Print_Area", Ref: "Data!$A$1,Data!$B$2" },
    { Name: "_xlfn.XLOOKUP", Ref: "#NAME?", Flags: 0x2000b },
    { Name: "_xlfn.IFERROR", Ref: "#NAME?", Flags: 0xb },
  ]);
  expect(model).toBe(workbook);
});

test.each([
  [{ Name: "Run", Ref: "#NAME?", Flags: 2 }, "Active workbook names"],
  [{ Name: "_xlfn.IFS", Ref: "#NAME?", Flags: 0xb, Sheet: 0 }, "Active workbook names"],
  [{ Name: "_xlfn.IFS", Ref: "#NAME?", Flags: 0x2000b, Sheet: 0 }, "Unsupported future-function"],
  [{ Name: "Local", Ref: "1", Sheet: 2 }, "Invalid converted name scope."],
  [{ Name: "Not", Ref: NaN }, "Invalid converted workbook name."],
  [{ Name: "Both", Ref: "Data!$A$1:$A$9 Data!$A$5:$C$5" }, "Unexpected named-formula text."],
  [{ Name: "A1", Ref: "1" }, "Use a unique name"],
  [{ Name: "Link", Ref: "[Prices.xls]Data!$A$1" }, "External references"],
  [{ Name: "Link", Ref: "'C:\\[Prices.xls]Data'!$A$1" }, "External references"],
])("refuses %j by its name", (record, sentence) => {
  expect(() => readConvertedNames(workbook, [record])).toThrow(
    `The name "${record.Name}": ${sentence}`,
  );
});

test("a long list is refused even when all of it would be left out", () => {
  const records = Array.from({ length: 1_001 }, () => ({ Name: "_xlnm.Print_Area", Ref: "1" }));
  expect(readConvertedNames(workbook, records.slice(1))).toBe(workbook);
  expect(() => readConvertedNames(workbook, records)).toThrow(
    "Unsupported converted workbook names.",
  );
});
