// Macros that their authors have tried in America, on a German computer.

import { beforeAll, expect, test, vi } from "vitest";
import type { WorkbookModel } from "../../../workbook/model/workbook-model";

let outcome: typeof import("../../testing/macro-outcome").outcome;

beforeAll(async () => {
  vi.stubEnv("LC_ALL", "de_DE.UTF-8");
  vi.resetModules();
  ({ outcome } = await import("../../testing/macro-outcome"));
  vi.unstubAllEnvs();
  vi.resetModules(); // other test files share this process, and are written for Americans
});

const custom = (formatCode: string) => ({ numberFormat: "custom", formatCode }) as const;

const model: WorkbookModel = {
  kind: "workbook",
  sheets: [
    {
      name: "Data",
      cells: {
        A1: { value: 12.5, type: "number" },
        A2: {
          value: 1250,
          type: "number",
          format: custom("#,##0"),
        },
        A3: { value: 46_085, type: "number", format: { numberFormat: "date" } },
        A4: { value: 46_085.5, type: "number", format: custom("dd.mm.yyyy hh:mm") },
      },
    },
  ],
};

test.each([
  ['CDbl(Range("A1").Text)', "12.5"],
  ['Val(Range("A1").Text) * 2', "25"],
  ['Range("A2").Text', "1,250"],
  ['CDate(Range("A3").Text)', "3/4/2026"],
  ['"Report " & Range("A4").Text', "Report 04.03.2026 12:00"],
  ['CDate(Range("A4").Text)', "13: Type mismatch"], // and not another day
])("%s is %s", (expression, expected) => {
  expect(outcome(`MsgBox ${expression}`, { model })).toBe(expected);
});

test("a macro copies what cells show as the same values", () => {
  const copy = `For row = 1 To 3
Cells(row, 2).Value = Cells(row, 1).Text
same = same & (Cells(row, 2).Value = Cells(row, 1).Value) & " "
Next`;
  expect(outcome(`${copy}\nMsgBox same`, { model })).toBe("True True True ");
});

test("a text that a macro writes is the number or date that it is in America", () => {
  const statements = `Range("B1").Value = "1,250"
Range("B2").Value = "1/2/2026"
MsgBox Range("B1").Value & " " & Range("B2").Value`;
  expect(outcome(statements, { model })).toBe("1250 1/2/2026");
});
