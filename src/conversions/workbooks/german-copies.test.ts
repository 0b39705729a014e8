// What people in other countries than America hand on.

import { beforeAll, expect, test, vi } from "vitest";
import type { WorkbookModel } from "../../workbook/model/workbook-model";

let formats: typeof import("./spreadsheet-formats");

beforeAll(async () => {
  vi.stubEnv("LC_ALL", "de_DE.UTF-8");
  vi.resetModules();
  formats = await import("./spreadsheet-formats");
  vi.unstubAllEnvs();
  vi.resetModules(); // other test files share this process, and are written for Americans
});

const model: WorkbookModel = {
  kind: "workbook",
  sheets: [
    {
      name: "Data",
      cells: {
        A1: { value: 46_085, format: { numberFormat: "date" } },
        B1: { value: 1250, format: { numberFormat: "custom", formatCode: "#,##0" } },
        C1: { value: 1.125 },
      },
    },
  ],
};

test.each([
  ["slk", "P;Pdd.mm.yy"],
  ["xml", 'ss:Format="dd.mm.yy"'],
  ["html", ">04.03.26</td>"],
  ["html", ">1.250</td>"],
  ["prn", "2026-03-04  1.250  1,125"],
  ["dif", "0,1.125\r\nV"],
])("a German %s copy says %s", (format, text) => {
  const copy = formats.writeSpreadsheetFormat(model, format);
  expect(Buffer.from(copy).toString("latin1")).toContain(text);
});

test.each(["ods", "xml", "slk", "html", "dif"])(
  "a German %s copy holds the same values",
  (format) => {
    const copy = formats.writeSpreadsheetFormat(model, format);
    const { cells } = formats.readSpreadsheetFormat(copy, format).model.sheets[0]!;
    expect(Object.values(cells).map(({ value }) => value)).toEqual([46_085, 1250, 1.125]);
  },
);
