// Writes the conditional formats and entry checks of a worksheet, so that other programs
// know them too. Opening an own file doesn't read them back.

import { escapeAttribute } from "../../../core/office/xml/write-xml";
import type { OoxmlPlace } from "../../../formula/rewriting/ooxml-formula";
import type {
  ComparisonFormatRule,
  ConditionalFormatRule,
  RuleFormat,
  ValidationRule,
  VisualRule,
  VisualThreshold,
} from "../../model/data-rules";
import type { WorksheetModel } from "../../model/workbook-model";
import { numericReading } from "../../rules/comparison";
import { visualThresholds } from "../../rules/thresholds";
import { literally } from "./filters";
import { argb, attributeText, elementText, flag, formulaText } from "./worksheet-markup";
import type { WorksheetElements } from "./worksheet-part";

/**
 * The rules of one worksheet. The looks that its conditional formats give are added to
 * `dxfs`, the list of the whole workbook, and are referred to by their place there.
 * `sheets` are those whose tables the formulas may name.
 */
export function sheetDataRulesXml(
  sheet: WorksheetModel,
  dxfs: RuleFormat[],
  sheets: readonly WorksheetModel[] = [sheet],
): WorksheetElements {
  const placeOf = ({ ref }: { ref: string }): OoxmlPlace => ({
    sheets,
    sheet: sheet.name,
    cell: firstCell(ref),
    isRule: true,
  });
  const formats = (sheet.conditionalFormats ?? []).map((rule, at) => {
    const content = conditionalFormat(rule, at + 1, dxfs, placeOf(rule));
    return (
      content && `<conditionalFormatting sqref="${rule.ref}">${content}</conditionalFormatting>`
    );
  });
  const checks = (sheet.validations ?? [])
    .map((rule) => dataValidation(rule, placeOf(rule)))
    .filter((markup) => markup !== "");
  return {
    conditionalFormatting: formats.join(""),
    dataValidations:
      checks.length > 0
        ? `<dataValidations count="${checks.length}">${checks.join("")}</dataValidations>`
        : "",
  };
}

const firstCell = (ref: string) => ref.split(":")[0]!;

// --- Conditional formats ----------------------------------------------------

/** Empty for a rule whose formula was left half-typed. The lowest priority wins. */
function conditionalFormat(
  rule: ConditionalFormatRule,
  priority: number,
  dxfs: RuleFormat[],
  place: OoxmlPlace,
): string {
  switch (rule.kind) {
    case "iconSet":
    case "dataBar":
    case "colorScale":
      return `<cfRule type="${rule.kind}" priority="${priority}">${visual(rule)}</cfRule>`;
  }
  const { type, operator, formulas } =
    rule.kind === "formula"
      ? { type: "expression", operator: "", formulas: [formulaText(rule.formula, place)] }
      : comparison(rule);
  if (formulas.includes(undefined)) return "";
  const dxfId = dxfs.push(rule.format) - 1;
  return (
    `<cfRule type="${type}" dxfId="${dxfId}" priority="${priority}"${operator}>` +
    `${formulas.map((formula) => `<formula>${formula}</formula>`).join("")}</cfRule>`
  );
}

/** Comparisons of texts have no type of their own that all programs know. */
function comparison({ ref, operator, values }: ComparisonFormatRule) {
  const cell = firstCell(ref);
  const expression = (formula: string) => ({
    type: "expression",
    operator: "",
    formulas: [elementText(formula)],
  });
  const [first = ""] = values;
  // Also for a number: LEFT gives a text, which never equals one, and "007" is more than 7.
  const text = quoted(first);
  const pattern = quoted(literally(first));
  switch (operator) {
    case "contains":
      return expression(`NOT(ISERROR(SEARCH(${pattern},${cell})))`);
    case "notContains":
      return expression(`ISERROR(SEARCH(${pattern},${cell}))`);
    case "startsWith":
      return expression(`LEFT(${cell},LEN(${text}))=${text}`);
    case "blank":
      return expression(`LEN(${cell})=0`);
    case "notBlank":
      return expression(`LEN(${cell})>0`);
    default:
      return {
        type: "cellIs",
        operator: ` operator="${operator}"`,
        formulas: values.map((value) => elementText(literal(value))),
      };
  }
}

/** A value inside a formula: a number, or a quoted text. */
function literal(value: string): string {
  return String(numericReading(value) ?? quoted(value));
}

const quoted = (text: string) => `"${text.replaceAll('"', '""')}"`;

function visual(rule: VisualRule): string {
  const thresholds = visualThresholds(rule).map(threshold).join("");
  if (rule.kind === "iconSet") {
    const { iconSet, showValue, reverse } = rule;
    return `<iconSet iconSet="${iconSet}" showValue="${flag(showValue)}" reverse="${flag(reverse)}">${thresholds}</iconSet>`;
  }
  const colors = rule.colors.map((color) => `<color rgb="${argb(color)}"/>`);
  return `<${rule.kind}>${thresholds}${colors.join("")}</${rule.kind}>`;
}

function threshold({ type, value, gte }: VisualThreshold): string {
  const limit = value === undefined ? "" : ` val="${value}"`;
  return `<cfvo type="${type}"${limit}${gte === false ? ' gte="0"' : ""}/>`;
}

/** The looks that the conditional formats of all worksheets give. */
export function differentialStylesXml(dxfs: readonly RuleFormat[]): string {
  return `<dxfs count="${dxfs.length}">${dxfs.map(differentialStyle).join("")}</dxfs>`;
}

function differentialStyle({ bold, color, fill }: RuleFormat): string {
  const weight = bold === undefined ? "" : `<b val="${flag(bold)}"/>`;
  const textColor = color ? `<color rgb="${argb(color)}"/>` : "";
  const font = weight || textColor ? `<font>${weight}${textColor}</font>` : "";
  // Here, unlike in a cell's style, a solid fill has the second colour.
  const background = fill
    ? `<fill><patternFill patternType="solid"><fgColor rgb="${argb(fill)}"/>` +
      `<bgColor rgb="${argb(fill)}"/></patternFill></fill>`
    : "";
  return `<dxf>${font}${background}</dxf>`;
}

// --- Entry checks -----------------------------------------------------------

/** Empty for a rule whose formula was left half-typed. */
function dataValidation(rule: ValidationRule, place: OoxmlPlace): string {
  const [first, second] = limits(rule, place);
  if (first === undefined) return "";
  const operator = "operator" in rule ? ` operator="${rule.operator}"` : "";
  const message = rule.message || "This value does not meet the cell validation rule.";
  return (
    `<dataValidation type="${rule.type}"${operator} allowBlank="${flag(rule.allowBlank)}"` +
    ' showErrorMessage="1" errorStyle="stop" errorTitle="Check this value"' +
    ` error="${attributeText(message)}" sqref="${escapeAttribute(rule.ref)}">` +
    `<formula1>${first}</formula1>` +
    (second === undefined ? "" : `<formula2>${second}</formula2>`) +
    "</dataValidation>"
  );
}

function limits(rule: ValidationRule, place: OoxmlPlace): (string | undefined)[] {
  switch (rule.type) {
    case "custom":
      return [formulaText(rule.formula, place)];
    case "list":
      return rule.formula === undefined
        ? [elementText(`"${rule.items!.join(",")}"`)]
        : [formulaText(rule.formula, place)];
    default:
      // People may have typed them as " 12 " or "0x10", which is no number in a file.
      return rule.values.map((value) => String(numericReading(value)));
  }
}
