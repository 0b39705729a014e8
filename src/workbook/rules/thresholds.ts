// Where the colours, bars and icons of a conditional format begin.

import { isNumberWithin, isRecord } from "../model/checks";
import type { VisualRule, VisualThreshold } from "../model/data-rules";
import { defaultIconThresholds, iconCount } from "./icon-sets";

/** The rule's own thresholds, or those that its kind has by default. */
export function visualThresholds(rule: VisualRule): VisualThreshold[] {
  // The rule's own member wins even when it is undefined; checkThresholds then refuses it as no
  // list.
  if ("thresholds" in rule) return rule.thresholds!;
  if (rule.kind === "iconSet") return defaultIconThresholds(rule.iconSet);
  if (rule.kind === "colorScale" && rule.colors.length === 3)
    return [{ type: "min" }, { type: "percentile", value: 50 }, { type: "max" }];
  return [{ type: "min" }, { type: "max" }];
}

/** Thresholds of different types are not compared: how they lie depends on the cells. */
export function checkThresholds(rule: VisualRule): void {
  // A bar has one colour but two ends, hence the lower bound: one colour gives 2 thresholds, three
  // colours give 3.
  const count = rule.kind === "iconSet" ? iconCount(rule.iconSet) : Math.max(2, rule.colors.length);
  const thresholds: unknown = visualThresholds(rule);
  // Icons are tested first to get their own sentence. This test leaves the value alone, which
  // isThreshold checks next for every kind.
  if (rule.kind === "iconSet" && !isListOf(thresholds, isIconThreshold))
    throw new Error("Use numeric, percent or percentile icon thresholds with valid comparisons.");
  if (!isListOf(thresholds, isThreshold) || thresholds.length !== count)
    throw new Error("Choose valid minimum, midpoint and maximum thresholds.");
  // Only neighbours of one type are compared, and equal values pass: num 10 before num 5 is
  // refused, percent 80 before num 5 is not. As min may only stand first and max only last,
  // neighbours of one type hold numbers, which the casts rely on.
  const isDescending = thresholds.some(({ type, value }, at) => {
    const before = thresholds[at - 1];
    return before?.type === type && (value as number) < (before.value as number);
  });
  if (isDescending) throw new Error("Visual thresholds must be in ascending order.");
}

type Unchecked = Record<string, unknown>;

function isListOf(
  list: unknown,
  isValid: (entry: Unchecked, at: number, last: number) => boolean,
): list is Unchecked[] {
  // isRecord has to come first, because isValid reads members of the entry.
  return (
    Array.isArray(list) &&
    list.every((entry, at) => isRecord(entry) && isValid(entry, at, list.length - 1))
  );
}

function isIconThreshold({ type, ...rest }: Unchecked): boolean {
  return (
    (type === "num" || type === "percent" || type === "percentile") &&
    (!("gte" in rest) || typeof rest.gte === "boolean")
  );
}

function isThreshold(threshold: Unchecked, at: number, last: number): boolean {
  switch (threshold.type) {
    case "min":
      return at === 0 && !("value" in threshold);
    case "max":
      return at === last && !("value" in threshold);
    case "num":
      // Refuses a text such as "5" too, as nothing is converted.
      return Number.isFinite(threshold.value);
    case "percent":
    case "percentile":
      return isNumberWithin(threshold.value, 0, 100);
    default:
      return false;
  }
}
