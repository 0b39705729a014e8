// The rules of a worksheet: what its cells may hold, how values change their look,
// and which rows are shown. A `ref` is one address or two joined by a colon, from
// top-left to bottom-right; formulas are written as seen from its first cell.

export type NumericOperator =
  | "equal"
  | "notEqual"
  | "greaterThan"
  | "greaterThanOrEqual"
  | "lessThan"
  | "lessThanOrEqual"
  | "between"
  | "notBetween";

export type ComparisonOperator =
  NumericOperator | "contains" | "notContains" | "startsWith" | "blank" | "notBlank";

export type Comparison = {
  operator: ComparisonOperator;
  values: string[]; // texts, also where they hold numbers; as many as the operator takes
};

export type ValidationRule = ListValidation | CustomValidation | LimitValidation;

type ValidationBase = {
  ref: string;
  allowBlank: boolean;
  message: string; // shown when a value is refused; empty for the usual sentence
};

/** Either fixed choices or a formula that gives them. */
export type ListValidation = ValidationBase & {
  type: "list";
  items?: string[];
  formula?: string;
};

type CustomValidation = ValidationBase & { type: "custom"; formula: string };

type LimitValidation = ValidationBase & {
  type: "whole" | "decimal" | "textLength";
  operator: NumericOperator;
  values: string[];
};

/** In a worksheet's list, the first rule that sets a part of the look wins. */
export type ConditionalFormatRule = ComparisonFormatRule | FormulaFormatRule | VisualRule;

export type ComparisonFormatRule = Comparison & {
  ref: string;
  kind?: undefined;
  format: RuleFormat;
};

type FormulaFormatRule = {
  ref: string;
  kind: "formula";
  formula: string;
  format: RuleFormat;
};

/** At least one of these, and nothing else. */
export type RuleFormat = { fill?: string; color?: string; bold?: boolean };

export type VisualRule = DataBarRule | ColorScaleRule | IconSetRule;

export type DataBarRule = {
  ref: string;
  kind: "dataBar";
  colors: string[]; // one
  thresholds?: VisualThreshold[];
};

export type ColorScaleRule = {
  ref: string;
  kind: "colorScale";
  colors: string[]; // two or three, from low to high
  thresholds?: VisualThreshold[];
};

export type IconSetRule = {
  ref: string;
  kind: "iconSet";
  iconSet: IconSetName;
  reverse: boolean;
  showValue: boolean;
  thresholds?: VisualThreshold[];
};

/** The first character tells how many icons the set has. */
export type IconSetName =
  | "3Arrows"
  | "3ArrowsGray"
  | "3Flags"
  | "3TrafficLights1"
  | "3TrafficLights2"
  | "3Signs"
  | "3Symbols"
  | "3Symbols2"
  | "4Arrows"
  | "4ArrowsGray"
  | "4RedToBlack"
  | "4Rating"
  | "4TrafficLights"
  | "5Arrows"
  | "5ArrowsGray"
  | "5Rating"
  | "5Quarters";

export type VisualThreshold = {
  type: "min" | "max" | "num" | "percent" | "percentile";
  value?: number; // absent for "min" and "max"
  gte?: boolean; // icon sets only; false starts the icon above its limit, not at it
};

export type AutoFilter = {
  ref: string; // a heading row and at least one data row
  columns: AutoFilterColumn[]; // a row is shown when it passes all of them
};

export type AutoFilterColumn = Comparison & { column: number }; // counted from 0 at column A
