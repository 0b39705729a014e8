import { expect, test } from "vitest";
import { contentTypesPart } from "../../core/office/content-types";
import { normalizeStrictOffice } from "../../core/office/strict/strict-office";
import { officeTemplateKind } from "../../core/office/template-kind";
import { validateOfficeArchive } from "../../core/office/zip/read-archive";
import { readWorkbook } from "../../workbook/files/own/read-workbook";
import { sampleWorkbook } from "../../workbook/testing/sample-workbook";
import { writeSpreadsheetFormat } from "./spreadsheet-formats";

test("a Strict template opens again with the exact workbook", () => {
  const template = writeSpreadsheetFormat(sampleWorkbook(), "strictxltx", { sheetIndex: 99 });
  const types = validateOfficeArchive(template).get(contentTypesPart);
  expect(Buffer.from(types!).toString()).toContain("spreadsheetml.template.main+xml");
  const { bytes, strict } = normalizeStrictOffice(template, "workbook");
  expect(strict).toBe(true);
  expect(readWorkbook(officeTemplateKind(bytes, "workbook", false)).model).toEqual(
    sampleWorkbook(),
  );
});

test("refuses a format that nobody knows", () => {
  expect(() => writeSpreadsheetFormat(sampleWorkbook(), "wk1")).toThrow(
    "Choose a supported spreadsheet export format.",
  );
});
