import { expect, test } from "vitest";
import { searchIn } from "./mail-search";

test("a search finds the same however it was typed", () => {
  const rows = ["Ferry", "Berry", "Ferry to Bergen", "Harbour"].map((subject) => ({ subject }));
  const find = searchIn(rows);
  const typed = ["f", "fe", "fer", "fe", "e", "be", "ber", "BERG", "berg?", "berg", "", "harb"];
  for (const words of typed) expect(find(words), words).toEqual(searchIn(rows)(words));
  expect(find("ber")).toEqual([{ subject: "Berry" }, { subject: "Ferry to Bergen" }]);
  expect(find("")).toBe(rows);
});
