// What people in other countries than America hand on.

import { beforeAll, expect, test, vi } from "vitest";
import type { WorkbookModel } from "../../workbook/model/workbook-model";

let formats: typeof import("./spreadsheet-formats");
let readDelimited: typeof import("./delimited/read-delimited").readDelimited;

beforeAll(async () => {
  vi.stubEnv("LC_ALL", "de_DE.UTF-8");
  vi.resetModules();
  formats = await import("./spreadsheet-formats");
  ({ readDelimited } = await import("./delimited/read-delimited"));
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
  ["prn", "04.03.26  1.250  1,125"],
  ["dif", "0,1,1250\r\nV"], // 1,125 would be a thousand to some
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

test.each([
  ["Bonn\t327.258", "327.258"], // people or degrees
  ["Bonn\t327.258\nBerlin\t3.755.251", 327_258],
  ["Bonn\t327.258\nBerlin\t0.125", 327.258],
  ["Bonn\t327.258\nBerlin\t1.5e-07", 327.258],
])("to a German, the number in %j is %j", (text, value) => {
  const { cells } = readDelimited(Buffer.from(text)).model.sheets[0]!;
  expect(cells.B1!.value).toBe(value);
});

test.each(["3.27258e+05", "1E5"])("%s is a number in every country", (text) => {
  const { cells } = readDelimited(Buffer.from(`Bonn\t${text}`)).model.sheets[0]!;
  expect(cells.B1).toEqual({ value: text, type: "number" });
});

test.each([
  ["ja_JP", "Rice\t12,500円", 12_500], // a yen has no parts
  ["ja_JP", "Rice\t$12,500", "$12,500"],
  ["fr_SN", "Rice\t12.500 FCFA\t8.750", 12_500],
])("in %s, the amount in %j is %j", async (locale, text, value) => {
  vi.stubEnv("LC_ALL", locale);
  vi.resetModules();
  const { readDelimited } = await import("./delimited/read-delimited");
  vi.unstubAllEnvs();
  vi.resetModules();
  expect(readDelimited(Buffer.from(text)).model.sheets[0]!.cells.B1!.value).toBe(value);
});
