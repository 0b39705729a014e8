import { expect, test } from "vitest";
import { smallWorkbook, type TypedCells } from "../../calculation/testing/small-workbook";
import { totalsWithout } from "./left-out-number";

/** Down a column, and the same along a row. */
test.each<[string, (string | number)[], number, number[]]>([
  ["a line above the total", ["Days", 5, 7, 500, "=SUM(#2:#3)"], 4, [5]],
  ["… and a blank row", ["Days", 5, 7, 500, "", "=SUM(#2:#3)*1.19", "=AVERAGE(#2:#3)"], 4, [6, 7]],
  ["a line under the heading", ["Days", 500, 5, 7, "=SUM(#3:#4)"], 2, [5]],
  ["a year above the list", [1, 2026, 5, 7, "=SUM(#3:#4)"], 2, []],
  ["a line of the list", ["Days", 5, 7, 500, "=SUM(#2:#4)"], 4, []],
  ["what another formula reads", ["Days", 5, 7, 500, "=SUM(#2:#3)", "=#5/#4"], 4, []],
  ["a line below the total", ["Days", 5, 7, "=SUM(#2:#3)", 500], 5, []],
])("%s: %j", (_, line, typed, totals) => {
  const places = [(at: number) => `A${at}`, (at: number) => `${String.fromCharCode(64 + at)}1`];
  for (const name of places) {
    const cells = line.map((cell, at) => [
      name(at + 1),
      typeof cell === "string" ? cell.replace(/#(\d+)/g, (_, at) => name(Number(at))) : cell,
    ]);
    const model = smallWorkbook({ Sheet1: Object.fromEntries(cells) as TypedCells });
    expect(totalsWithout(model, 0, name(typed))).toEqual(totals.map(name));
  }
});
