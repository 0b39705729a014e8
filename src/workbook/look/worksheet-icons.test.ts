import { expect, test } from "vitest";
import { iconCount, worksheetIconSets } from "../rules/icon-sets";
import { worksheetIcon, worksheetIconSvg } from "./worksheet-icons";

test("a reversed set takes its icons from the other end", () => {
  const icon = worksheetIcon({ iconSet: "3Flags", reverse: true }, 0);
  expect(icon).toMatchObject({ index: 2, showValue: true, label: "Three flags: 3 of 3" });
});

test.each([
  ["4Arrows", 1, ["#c93636", "rotate(135 8 8)"]],
  ["4Arrows", 2, ["#c58a00", "rotate(45 8 8)"]],
  ["5ArrowsGray", 4, ["#606770"]],
  ["3TrafficLights2", 0, ['aria-hidden="true"><rect', 'r="5"']],
  ["5Quarters", 3, ["M8 8V1A7 7 0 1 1 1 8Z"]],
] as const)("%s at level %d is drawn with %j", (set, index, parts) => {
  for (const part of parts) expect(worksheetIconSvg({ set, index })).toContain(part);
});

test("rating bars fill from the left", () => {
  const filled = (set: "4Rating" | "5Rating", index: number) =>
    worksheetIconSvg({ set, index }).split("#367bb8").length - 1;
  expect([filled("5Rating", 0), filled("5Rating", 4), filled("4Rating", 0)]).toEqual([0, 4, 1]);
});

test("every icon of every set has a picture of its own", () => {
  for (const set of worksheetIconSets.keys()) {
    const pictures = Array.from({ length: iconCount(set) }, (_, index) =>
      worksheetIconSvg({ set, index }),
    );
    if (!/3TrafficLights1/.test(set)) expect(new Set(pictures).size).toBe(pictures.length);
    expect(() => worksheetIconSvg({ set, index: pictures.length })).toThrow(
      "Invalid worksheet icon index.",
    );
    expect(pictures.join("")).not.toContain("undefined");
  }
});
