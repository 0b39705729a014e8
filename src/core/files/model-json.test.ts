/*
 * Joins the pieces from `modelJson` and compares them with plain JSON.stringify over three writes,
 * the later ones finding cell text kept from earlier ones.
 */
import { expect, test } from "vitest";
import type { WorkbookModel } from "../../workbook/model/workbook-model";
import { sampleWorkbook } from "../../workbook/testing/sample-workbook";
import { modelJson } from "./model-json";

test("an edited workbook is written as JSON.stringify does, whatever was written before", () => {
  const model = sampleWorkbook();
  const [first, ...others] = model.sheets;
  const cells = { ...first!.cells, Z9: { value: "½ “cells”" } };
  // The edited sheet goes last, so kept text must follow its cells object, not its position.
  const edited: WorkbookModel = { ...model, sheets: [...others, { ...first!, cells }] };
  for (const each of [model, edited, model])
    expect(Buffer.concat(modelJson(each)).toString()).toBe(JSON.stringify(each));
});
