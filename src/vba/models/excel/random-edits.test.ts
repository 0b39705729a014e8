import fc from "fast-check";
import { test } from "vitest";
import { sameValue } from "../../../core/model/same-value";
import { readWorkbook } from "../../../workbook/files/own/read-workbook";
import { writeWorkbook } from "../../../workbook/files/own/write-workbook";
import type { WorkbookModel } from "../../../workbook/model/workbook-model";
import { frozen } from "../../../workbook/testing/frozen";
import { sampleWorkbook } from "../../../workbook/testing/sample-workbook";
import { validateWorkbook } from "../../../workbook/validate-workbook";
import { runMacro } from "../../testing/run-macro";

// Whatever a macro does to a workbook: either a sentence refuses it, or what comes out can be
// saved and opened again.

const cell = fc
  .tuple(fc.constantFrom(..."ABCDEFH"), fc.integer({ min: 1, max: 14 }))
  .map(([column, row]) => column + row);

const range = fc.oneof(
  fc.tuple(cell, cell).map(([first, last]) => `Range("${first}:${last}")`),
  cell.map((address) => `Worksheets(2).Range("${address}")`),
  cell.map((address) => `Range("${address}").Offset(1, 1)`),
  fc.constantFrom("Selection", "ActiveSheet.UsedRange", "Rows(2)", 'Columns("B:C")'),
);

const value = fc.oneof(
  range,
  range.map((cells) => `${cells}.Value`),
  fc.constantFrom(
    ...["5", "-1.5", "1E+300", "True", "Empty", "Null", "#1/2/2024#", "CCur(1.255)", "255"],
    ...['"x"', '"12"', `"'7"`, '"=A1*2"', '"=R[1]C"', '"=Total+1"', '"m/d/yy"', '"Total"'],
    ...["CVErr(2042)", "Nothing", "Array(Array(1, 2))"],
  ),
);

const properties = fc.constantFrom(
  ...["Value", "Value2", "Formula", "FormulaR1C1", "NumberFormat", "RowHeight", "ColumnWidth"],
  ...["Name", "Font.Bold", "Font.Color", "Interior.Color"],
);

const name = fc.oneof(
  fc.constantFrom("Names(1)", 'Names("Total")'),
  value.map((definition) => `ActiveSheet.Names.Add("Total", ${definition})`),
);

const statement = fc.oneof(
  fc.tuple(range, properties, value).map(([cells, member, to]) => `${cells}.${member} = ${to}`),
  fc
    .tuple(range, fc.constantFrom("Select", "ClearContents", "FillDown", "FillLeft", "DataSeries"))
    .map(([cells, method]) => `${cells}.${method}`),
  fc.tuple(range, range).map(([from, to]) => `${from}.AutoFill ${to}`),
  fc
    .tuple(name, fc.constantFrom("Name", "RefersTo", "RefersToR1C1", "Comment", "Visible"), value)
    .map(([entry, member, to]) => `${entry}.${member} = ${to}`),
  name.map((entry) => `${entry}.Delete`),
  value.map((to) => `ActiveSheet.Name = ${to}`),
  fc
    .tuple(fc.constantFrom("Zoom", "PrintArea", "LeftMargin", "CenterFooter"), value)
    .map(([member, to]) => `ActiveSheet.PageSetup.${member} = ${to}`),
);

const sample = frozen(sampleWorkbook());

/** Nothing when the macro or the check of its result refused. */
function edited(statements: readonly string[]): WorkbookModel | undefined {
  const source = `Sub Main()\nOn Error Resume Next\n${statements.join("\n")}\nEnd Sub`;
  try {
    const { model, changed } = runMacro(source, { model: sample });
    if (changed === 0 && !sameValue(model, sample)) throw new TypeError("An edit wasn't counted.");
    return validateWorkbook(model as WorkbookModel);
  } catch (error) {
    const { cause = error } = error as Error;
    if (cause instanceof TypeError || cause instanceof RangeError) throw cause;
    return undefined;
  }
}

test("what a macro makes of a workbook can be saved and opened again", () => {
  fc.assert(
    fc.property(fc.array(statement, { minLength: 1, maxLength: 6 }), (statements) => {
      const model = edited(statements);
      return !model || sameValue(readWorkbook(writeWorkbook(model)).model, model);
    }),
    { numRuns: 60 },
  );
});
