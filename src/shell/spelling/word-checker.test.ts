import { expect, test } from "vitest";
import { WordChecker } from "./word-checker";

test("a spell checker that has ended keeps nobody waiting", async () => {
  const checker = new WordChecker(process.execPath, "none"); // ends at once: such options are unknown
  expect(await checker.suggestions("wrold")).toEqual([]);
  expect(await checker.suggestions("wrold")).toEqual([]);
});
