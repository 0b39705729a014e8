// Checks the rules of a worksheet: entry checks, conditional formats and its filter.
// They come from dialogs, macros and strangers' files, so nothing about them is
// taken for granted. The first fault is thrown as a sentence for the user.

import { isColor } from "../../core/model/color";
import { rangeCells, rangeSize, rangesOverlap } from "../../formula/cell-area";
import type { CellRectangle } from "../../formula/cell-address";
import { isIntegerWithin, isLine, isRecord } from "../model/checks";
import type { VisualRule } from "../model/data-rules";
import type { WorksheetModel } from "../model/workbook-model";
import { checkComparison, checkFormula, isOneOf } from "./check-condition";
import { numericOperators, numericReading } from "./comparison";
import { iconCount } from "./icon-sets";
import { ruleRange } from "./rule-range";
import { checkThresholds } from "./thresholds";

const mostRules = 100; // of each kind
const mostVisualCells = 100_000;
const longestMessage = 255;
const longestList = 253; // with its two quotation marks, a written list may take 255
const mostChoices = 100;

type Unchecked = Record<string, unknown>;
type SheetData = Pick<WorksheetModel, "validations" | "conditionalFormats" | "autoFilter">;

/** Gives back the same record. One that holds only some of the rules is fine too. */
export function validateSheetData<Sheet extends SheetData>(sheet: Sheet): Sheet {
  // A missing member counts as an empty list. One that is present but undefined or null does not,
  // and is refused below.
  const validations: unknown = "validations" in sheet ? sheet.validations : [];
  const formats: unknown = "conditionalFormats" in sheet ? sheet.conditionalFormats : [];
  if (!isRuleList(validations) || !isRuleList(formats))
    throw new Error("Use up to 100 validation and formatting rules per worksheet.");
  const ranges = validations.map(checkValidation);
  // Each range meets only those before it, which covers every pair once: at most 100 × 99 / 2 =
  // 4,950 comparisons.
  if (ranges.some((range, at) => ranges.slice(0, at).some((other) => rangesOverlap(range, other))))
    throw new Error(
      "Validation ranges cannot overlap. Remove the old rule before applying a new one.",
    );
  formats.forEach(checkConditionalFormat);
  if (sheet.autoFilter) checkFilter(sheet.autoFilter);
  return sheet;
}

function isRuleList(value: unknown): value is unknown[] {
  return Array.isArray(value) && value.length <= mostRules;
}

// --- Entry checks -----------------------------------------------------------

const validationTypes = ["list", "whole", "decimal", "textLength", "custom"];

function checkValidation(entry: unknown): CellRectangle {
  // The range comes first because ruleRange takes any value and refuses an entry without a usable
  // ref. Only after that does the cast to a record hold.
  const range = ruleRange(entry);
  const rule = entry as Unchecked;
  if (
    !isOneOf(validationTypes, rule.type) ||
    typeof rule.allowBlank !== "boolean" ||
    !isLine(rule.message, longestMessage)
  )
    throw new Error("Invalid cell validation rule.");
  if (rule.type === "list") checkChoices(rule);
  else if (rule.type === "custom") checkFormula(rule);
  else checkLimits(rule);
  return range;
}

function checkChoices(rule: Unchecked) {
  // What counts is whether the member exists, not its value: a formula set to undefined still goes
  // to checkFormula instead of the choices.
  if ("formula" in rule) {
    if ("items" in rule) throw new Error("Choose either fixed choices or a list source.");
    return checkFormula(rule);
  }
  const { items } = rule;
  // The pattern refuses an empty item as well as commas and quotation marks. Joining adds a comma
  // between items, so two items of 126 characters come to 253, just within the limit.
  if (
    !Array.isArray(items) ||
    items.length < 1 ||
    items.length > mostChoices ||
    !items.every((item) => isLine(item, longestList) && /^[^",]+$/.test(item)) ||
    items.join(",").length > longestList
  )
    throw new Error("Use a list up to 253 characters, without commas or quotation marks in items.");
}

function checkLimits(rule: Unchecked) {
  if (!isOneOf(numericOperators, rule.operator))
    throw new Error("Choose a numeric validation comparison.");
  // Has to run before the cast below, since it refuses values that are no texts, such as the
  // number 5.
  checkComparison(rule);
  const limits = (rule.values as string[]).map(numericReading);
  // Both functions return false for anything but a number, so a text without a numeric reading,
  // such as "abc", fails here too. "1.5" passes for decimal but not for whole or textLength.
  const isFitting = rule.type === "decimal" ? Number.isFinite : Number.isInteger;
  if (!limits.every(isFitting)) throw new Error("Use valid numeric validation limits.");
  if (rule.type === "textLength" && limits.some((limit) => limit! < 0))
    throw new Error("Text lengths cannot be negative.");
}

// --- Conditional formats ----------------------------------------------------

function checkConditionalFormat(entry: unknown) {
  const cells = rangeCells(ruleRange(entry));
  const rule = entry as Unchecked;
  // A rule without a kind compares cell values and changes their look. The limit on cells holds
  // only for icons, bars and colour scales.
  if (!("kind" in rule)) {
    checkComparison(rule);
    return checkFormat(rule.format);
  }
  switch (rule.kind) {
    case "formula":
      checkFormula(rule);
      return checkFormat(rule.format);
    case "iconSet":
      if (
        cells > mostVisualCells ||
        typeof rule.reverse !== "boolean" ||
        typeof rule.showValue !== "boolean"
      )
        throw new Error("Choose valid icon options and a range of up to 100,000 cells.");
      // Called for its error alone: an unknown set must be refused before checkThresholds looks up
      // its defaults.
      iconCount(rule.iconSet);
      return checkThresholds(rule as VisualRule);
    case "dataBar":
    case "colorScale":
      // The colours have to be checked first, since checkThresholds reads how many there are.
      if (cells > mostVisualCells || !hasItsColors(rule))
        throw new Error("Choose valid colors and a range of up to 100,000 cells.");
      return checkThresholds(rule as VisualRule);
    default:
      throw new Error("Choose a supported formatting rule.");
  }
}

function hasItsColors({ kind, colors }: Unchecked): boolean {
  if (!Array.isArray(colors) || !colors.every(isColor)) return false;
  return kind === "dataBar" ? colors.length === 1 : colors.length === 2 || colors.length === 3;
}

/**
 * A Map answers only to these names, whereas a plain object would also find inherited ones such as
 * "constructor".
 */
const formatMembers = new Map<string, (value: unknown) => boolean>([
  ["fill", isColor],
  ["color", isColor],
  ["bold", (value) => typeof value === "boolean"],
]);

function checkFormat(format: unknown) {
  // Anything but a record becomes an empty list and fails like a format without members. An
  // unknown name yields undefined, which counts as a failure as well.
  const members = isRecord(format) ? Object.entries(format) : [];
  if (members.length === 0 || !members.every(([name, value]) => formatMembers.get(name)?.(value)))
    throw new Error("Choose a valid conditional format.");
}

// --- The filter -------------------------------------------------------------

function checkFilter(filter: unknown) {
  const range = ruleRange(filter);
  const { rows, columns: width } = rangeSize(range);
  const { columns } = filter as Unchecked;
  if (rows === 1 || !Array.isArray(columns) || columns.length > width)
    throw new Error("Select a heading row and at least one data row for filtering.");
  const used = new Set<number>();
  for (const entry of columns as unknown[]) {
    const column = isRecord(entry) ? entry.column : undefined;
    // Columns are numbered across the worksheet from 0, not within the range: a filter on B1:D5
    // takes 1 to 3. An entry that is no record has an undefined column and is refused before
    // checkComparison sees it.
    if (!isIntegerWithin(column, range.start.col, range.end.col) || used.has(column))
      throw new Error("Invalid filter column.");
    used.add(column);
    checkComparison(entry);
  }
}
