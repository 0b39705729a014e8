import { expect, test } from "vitest";
import type { WorkbookModel } from "../../model/workbook-model";
import { convertTableToRange } from "./convert-table";

const format = { bold: true };

const model: WorkbookModel = {
  kind: "workbook",
  sheets: [
    {
      name: "Bob's",
      cells: {
        B2: { value: "Jan" },
        C2: { value: "Feb" },
        B3: { formula: "=SUM([Feb])" },
        E4: { formula: '=Sales[@Feb]*2&"Sales[Feb]"' },
        E5: { formula: "=SUM(Rest[Jan],Sales[Mar],sales[Jan])" },
        E6: { formula: "=Sales[@Feb]" }, // below the table: it means nothing
      },
      tables: [
        { name: "Sales", ref: "B2:C5" },
        { name: "Rest", ref: "H1:H2" },
      ],
      conditionalFormats: [
        { ref: "B3:B5", kind: "formula", formula: "=Sales[@Feb]>10", format },
        { ref: "B3:B5", kind: "dataBar", colors: ["#ff0000"] },
      ],
      validations: [
        { ref: "C3:C5", type: "custom", formula: "=[@Jan]>0", allowBlank: true, message: "" },
        { ref: "D1", type: "list", formula: "=Sales[Jan]", allowBlank: true, message: "" },
      ],
    },
    { name: "Other", cells: { A1: { formula: "=SUM(Sales[[Jan]:[Feb]])" }, A2: { value: 1 } } },
  ],
};

test("a converted table leaves addresses behind", () => {
  const before = structuredClone(model);
  const { sheets } = convertTableToRange(model, 0, 0);
  expect(model).toEqual(before);
  expect(sheets[0]).toMatchObject({
    cells: {
      B3: { formula: "=SUM('Bob''s'!$C$3:$C$5)" },
      E4: { formula: "='Bob''s'!$C$4*2&\"Sales[Feb]\"" },
      E5: { formula: "=SUM(Rest[Jan],Sales[Mar],'Bob''s'!$B$3:$B$5)" },
      E6: { formula: "=Sales[@Feb]" },
    },
    tables: [{ name: "Rest", ref: "H1:H2" }],
    // Rules hold for several cells, so the row moves with them.
    conditionalFormats: [{ formula: "='Bob''s'!$C3>10" }, { kind: "dataBar" }],
    validations: [{ formula: "='Bob''s'!$B3>0" }, { formula: "='Bob''s'!$B$3:$B$5" }],
  });
  expect(sheets[1]!.cells).toEqual({
    A1: { formula: "=SUM('Bob''s'!$B$3:$C$5)" },
    A2: { value: 1 },
  });
  expect(() => convertTableToRange(model, 0, 2)).toThrow("Choose a table to convert.");
  expect(() => convertTableToRange(model, 1, 0)).toThrow("Choose a table to convert.");
});
