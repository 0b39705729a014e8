import { expect, test } from "vitest";
import { NS, parseOfficeXml } from "../../../../core/office/office-xml";
import { readNativeIconRules } from "./icon-rules";
import { readNativeListValidation } from "./list-validation";

const identities = "http://schemas.microsoft.com/office/spreadsheetml/2014/revision";
const worksheet = (content: string) =>
  parseOfficeXml(`<worksheet xmlns="${NS.sheet}" xmlns:xr="${identities}">${content}</worksheet>`);

const thresholds = [0, 33, 67].map((val) => `<cfvo type="percent" val="${val}"/>`).join("");
const icons = (set = "", values = thresholds) => `<iconSet ${set}>${values}</iconSet>`;
const rule = (priority: number, content = icons(), more = "") =>
  `<cfRule type="iconSet" priority="${priority}" ${more}>${content}</cfRule>`;
const group = (rules: string, sqref = "A1:A10") =>
  `<conditionalFormatting sqref="${sqref}">${rules}</conditionalFormatting>`;

test("icon sets are read by their precedence", () => {
  const late = rule(5, icons('iconSet="3Flags" showValue="0" reverse="true"'));
  const strict = thresholds.replace('val="33"', 'val="33" gte="0"');
  const found = readNativeIconRules(
    worksheet(group(late, "B1:B3") + group(rule(2, icons("", strict)))),
  );
  const [first, second, third] = [0, 33, 67].map((value) => ({ type: "percent", value }));
  const base = { kind: "iconSet", iconSet: "3TrafficLights1", showValue: true, reverse: false };
  expect(found).toEqual([
    { ...base, ref: "A1:A10", thresholds: [first, { ...second, gte: false }, third] },
    {
      ref: "B1:B3",
      kind: "iconSet",
      iconSet: "3Flags",
      showValue: false,
      reverse: true,
      thresholds: [first, second, third],
    },
  ]);
});

test.each([
  ["a second area", group(rule(1), "A1 B2")],
  ["another kind beside it", group(`${rule(1)}<cfRule type="cellIs" priority="2"/>`)],
  ["a threshold that is calculated", group(rule(1, icons("", thresholds.replace("33", "A1"))))],
  ["percent", group(rule(1, icons('percent="0"')))],
  ["stopIfTrue", group(rule(1, icons(), 'stopIfTrue="1"'))],
  ["one precedence for two rules", group(rule(1)) + group(rule(1), "B1")],
  ["icons that we don't have", group(rule(1, icons('iconSet="3Stars"')))],
])("icon sets with %s stay in the package", (_, markup) => {
  expect(() => readNativeIconRules(worksheet(markup))).toThrow();
});

const check = (attributes: string, content = "<formula1>$A$1:$A$5</formula1>") =>
  `<dataValidation type="list" showErrorMessage="1" ${attributes}>${content}</dataValidation>`;
const checks = (content: string) => worksheet(`<dataValidations>${content}</dataValidations>`);

test("lists of choices are read with their choices or their source", () => {
  const found = readNativeListValidation(
    checks(
      check('sqref="A1" allowBlank="1" error="No."', '<formula1>"a, b,c"</formula1>') +
        // What LibreOffice and Excel give to every check.
        check(
          'sqref="B1:B9" errorStyle="stop" showInputMessage="1" operator="between" xr:uid="{1}"',
          "<formula1>$A$1:$A$5</formula1><formula2>0</formula2>",
        ),
    ),
  );
  expect(found).toEqual([
    { ref: "A1", type: "list", allowBlank: true, message: "No.", items: ["a", " b", "c"] },
    { ref: "B1:B9", type: "list", allowBlank: false, message: "", formula: "=$A$1:$A$5" },
  ]);
});

test.each([
  ["another kind", check('sqref="A1"').replace("list", "whole")],
  ["no refusal", check('sqref="A1"').replace('showErrorMessage="1"', "")],
  ["a hidden list", check('sqref="A1" showDropDown="1"')],
  ["a mere warning", check('sqref="A1" errorStyle="warning"')],
  ["a prompt", check('sqref="A1" prompt="Choose."')],
  ["two areas", check('sqref="A1 B1"')],
  ["something else beside its source", check('sqref="A1"', "<formula1>A1</formula1><extLst/>")],
  ["a source outside the workbook", check('sqref="A1"', "<formula1>[1]Data!A1</formula1>")],
  ["an empty choice", check('sqref="A1"', '<formula1>"a,,b"</formula1>')],
])("entry checks with %s stay in the package", (_, markup) => {
  expect(() => readNativeListValidation(checks(markup))).toThrow();
});
