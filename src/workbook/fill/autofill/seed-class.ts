// What AutoFill sees in a starting cell: a number, a name of a day or month, a label
// that ends or begins with a number, or something that it can only copy.

import { isDateCode, isElapsedCode, placeholdersOf } from "../../formats/date-code";
import { numberFormatCode } from "../../formats/number-format";
import type { CellFormat, WorksheetCell } from "../../model/workbook-model";
import { seedNumber } from "../series-numbers";

export type SeedClass =
  | { kind: "formula" | "blank" | "literal" }
  | { kind: "number"; value: number }
  | NameClass
  | LabelClass;

export type NameClass = {
  kind: ListKind;
  value: number; // its place in the list, from 0
  list: readonly string[];
  style: "upper" | "lower" | "title";
};

/** Labels of one kind have the same text on the same side of the number. */
export type LabelClass = {
  kind: `label:${string}`;
  value: number;
  prefix: string;
  suffix: string;
  width: number; // digits to fill up with zeros
};

type ListKind = "list0" | "list1" | "list2" | "list3";

const lists: Record<ListKind, readonly string[]> = {
  list0: ["Sunday", "Monday", "Tuesday", "Wednesday", "Thursday", "Friday", "Saturday"],
  list1: ["Sun", "Mon", "Tue", "Wed", "Thu", "Fri", "Sat"],
  list2: [
    "January",
    "February",
    "March",
    "April",
    "May",
    "June",
    "July",
    "August",
    "September",
    "October",
    "November",
    "December",
  ],
  list3: ["Jan", "Feb", "Mar", "Apr", "May", "Jun", "Jul", "Aug", "Sep", "Oct", "Nov", "Dec"],
};

const kinds = Object.keys(lists) as ListKind[];

export const isDayName = ({ kind }: SeedClass) => kind === "list0" || kind === "list1";
export const isMonthName = ({ kind }: SeedClass) => kind === "list2" || kind === "list3";

export function classify(cell: WorksheetCell | undefined): SeedClass {
  if (cell?.formula) return { kind: "formula" };
  const text = cell?.value ?? "";
  if (text === "") return { kind: "blank" };
  const number = seedNumber(cell);
  if (number !== undefined) return { kind: "number", value: number };
  if (typeof text !== "string") return { kind: "literal" };
  return nameClass(text) ?? labelClass(text) ?? { kind: "literal" };
}

function nameClass(text: string): NameClass | undefined {
  const name = text.toLowerCase();
  for (const kind of kinds) {
    const value = lists[kind].findIndex((entry) => entry.toLowerCase() === name);
    if (value >= 0) return { kind, value, list: lists[kind], style: letterCase(text) };
  }
  return undefined;
}

function letterCase(text: string): NameClass["style"] {
  if (text === text.toUpperCase()) return "upper";
  return text === text.toLowerCase() ? "lower" : "title";
}

const numberLast = /^(.*[^0-9])([0-9]+)$/;
const numberFirst = /^([0-9]+)([^0-9].*)$/;

function labelClass(text: string): LabelClass | undefined {
  const last = numberLast.exec(text);
  if (last) return { kind: `label:1:${last[1]}`, prefix: last[1], suffix: "", ...digits(last[2]) };
  const first = numberFirst.exec(text);
  if (!first) return undefined;
  return { kind: `label:0:${first[2]}`, prefix: "", suffix: first[2], ...digits(first[1]) };
}

function digits(run: string): { value: number; width: number } {
  return { value: Number(run), width: run.length > 1 && run.startsWith("0") ? run.length : 0 };
}

export type NumberSeriesKind =
  "date" | "hours" | "percent" | "scientific" | "currency" | "fraction" | "number";

/** Numbers of different kinds never form one series. */
export function numberSeriesKind(format?: CellFormat): NumberSeriesKind {
  const code = numberFormatCode(format);
  // An account of hours may be below zero, or have more than the days of the calendar.
  if (isDateCode(code)) return isElapsedCode(code) ? "hours" : "date";
  const placeholders = placeholdersOf(code);
  if (placeholders.includes("%")) return "percent";
  if (/e[+-]?0/i.test(placeholders)) return "scientific";
  if (/[$€£¥₹]/.test(placeholders)) return "currency";
  return /[#0?]\s*\/\s*[#0?]/.test(placeholders) ? "fraction" : "number";
}
