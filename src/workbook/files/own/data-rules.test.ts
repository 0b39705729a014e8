import { expect, test } from "vitest";
import type {
  AutoFilterColumn,
  ConditionalFormatRule,
  RuleFormat,
  ValidationRule,
} from "../../model/data-rules";
import type { WorksheetModel } from "../../model/workbook-model";
import { differentialStylesXml, sheetDataRulesXml } from "./data-rules";
import { filterXml } from "./filters";

const rulesOf = (rules: Partial<WorksheetModel>, dxfs: RuleFormat[] = []) =>
  sheetDataRulesXml({ name: "Rules", cells: {}, ...rules }, dxfs);

test.each<[Omit<AutoFilterColumn, "column">, string]>([
  [{ operator: "contains", values: ["5*?"] }, `<customFilter operator="equal" val="*5~*~?*"/>`],
  [{ operator: "startsWith", values: ["a&b"] }, `<customFilter operator="equal" val="a&amp;b*"/>`],
  [{ operator: "greaterThan", values: ["5"] }, `<customFilter operator="greaterThan" val="5"/>`],
  [{ operator: "blank", values: [] }, `<customFilter operator="equal" val=""/>`],
])("the filter %j of column D", (condition, markup) => {
  expect(filterXml({ ref: "B1:E9", columns: [{ column: 3, ...condition }] })).toBe(
    `<autoFilter ref="B1:E9"><filterColumn colId="2"><customFilters>${markup}</customFilters></filterColumn></autoFilter>`,
  );
});

test("a filter between two values joins both conditions, one outside them takes either", () => {
  const both = (operator: AutoFilterColumn["operator"]) =>
    filterXml({ ref: "A1:A9", columns: [{ column: 0, operator, values: ["1", "9"] }] });
  expect(both("between")).toContain(
    `and="1"><customFilter operator="greaterThanOrEqual" val="1"/><customFilter operator="lessThanOrEqual" val="9"/>`,
  );
  expect(both("notBetween")).toContain(
    `and="0"><customFilter operator="lessThan" val="1"/><customFilter operator="greaterThan" val="9"/>`,
  );
});

const format = { bold: false };

test.each<[ConditionalFormatRule, string]>([
  [
    { ref: "A1", operator: "equal", values: ['a"b'], format },
    `<cfRule type="cellIs" dxfId="0" priority="1" operator="equal"><formula>"a""b"</formula></cfRule>`,
  ],
  [
    { ref: "A1", operator: "between", values: ["0012", "0x10"], format },
    `<cfRule type="cellIs" dxfId="0" priority="1" operator="between"><formula>12</formula><formula>16</formula></cfRule>`,
  ],
  [
    { ref: "B2:B9", operator: "contains", values: ["50%*"], format },
    `<cfRule type="expression" dxfId="0" priority="1"><formula>NOT(ISERROR(SEARCH("50%~*",B2)))</formula></cfRule>`,
  ],
  [
    { ref: "C3", operator: "startsWith", values: ["007"], format },
    `<cfRule type="expression" dxfId="0" priority="1"><formula>LEFT(C3,LEN("007"))="007"</formula></cfRule>`,
  ],
  [
    { ref: "B2:B9", kind: "formula", formula: "=IFS(B2>1,TRUE)", format },
    `<cfRule type="expression" dxfId="0" priority="1"><formula>_xlfn.IFS(B2&gt;1,TRUE)</formula></cfRule>`,
  ],
  [
    {
      ref: "A1:A9",
      kind: "iconSet",
      iconSet: "3Flags",
      reverse: false,
      showValue: true,
      thresholds: [
        { type: "percent", value: 0 },
        { type: "num", value: 5, gte: false },
        { type: "num", value: 1e21 },
      ],
    },
    `<cfRule type="iconSet" priority="1"><iconSet iconSet="3Flags" showValue="1" reverse="0">` +
      `<cfvo type="percent" val="0"/><cfvo type="num" val="5" gte="0"/><cfvo type="num" val="1e+21"/></iconSet></cfRule>`,
  ],
  [
    { ref: "A1:A9", kind: "colorScale", colors: ["#ff0000", "#00FF00"] },
    `<cfRule type="colorScale" priority="1"><colorScale><cfvo type="min"/><cfvo type="max"/>` +
      `<color rgb="FFff0000"/><color rgb="FF00FF00"/></colorScale></cfRule>`,
  ],
])("the conditional format %j", (rule, markup) => {
  expect(rulesOf({ conditionalFormats: [rule] }).conditionalFormatting).toBe(
    `<conditionalFormatting sqref="${rule.ref}">${markup}</conditionalFormatting>`,
  );
});

test("looks are numbered through the workbook, leaving out what has none of its own", () => {
  const dxfs: RuleFormat[] = [{ color: "#111111" }];
  const { conditionalFormatting } = rulesOf(
    {
      conditionalFormats: [
        { ref: "A1", kind: "dataBar", colors: ["#285d9a"] },
        { ref: "A1", kind: "formula", formula: "=A1>", format }, // half-typed
        { ref: "A1", operator: "blank", values: [], format: { fill: "#ffee00" } },
      ],
    },
    dxfs,
  );
  expect(conditionalFormatting).toMatch(
    /priority="1".*<cfRule type="expression" dxfId="1" priority="3">/,
  );
  expect(conditionalFormatting).not.toContain(`priority="2"`);
  expect(differentialStylesXml(dxfs)).toBe(
    `<dxfs count="2"><dxf><font><color rgb="FF111111"/></font></dxf><dxf><fill>` +
      `<patternFill patternType="solid"><fgColor rgb="FFffee00"/><bgColor rgb="FFffee00"/></patternFill></fill></dxf></dxfs>`,
  );
});

const check = { ref: "A1", allowBlank: false, message: "" };

test.each<[ValidationRule, string]>([
  [{ ...check, type: "list", items: ["a", "b & c"] }, `<formula1>"a,b &amp; c"</formula1>`],
  [{ ...check, type: "list", formula: "=$B$1:$B$5" }, `<formula1>$B$1:$B$5</formula1>`],
  [
    { ...check, type: "whole", operator: "between", values: [" 1 ", "1e1"] },
    `<formula1>1</formula1><formula2>10</formula2>`,
  ],
])("the entry check %j", (rule, markup) => {
  const { dataValidations } = rulesOf({ validations: [rule] });
  expect(dataValidations).toContain(
    `<dataValidations count="1"><dataValidation type="${rule.type}"`,
  );
  expect(dataValidations).toContain(`error="This value does not meet the cell validation rule."`);
  expect(dataValidations).toContain(`sqref="A1">${markup}</dataValidation>`);
});

test("an entry check that was left half-typed is not written", () => {
  const validations: ValidationRule[] = [{ ...check, type: "custom", formula: "=A1>" }];
  expect(rulesOf({ validations }).dataValidations).toBe("");
});
