import { expect, test } from "vitest";
import { wrongWords } from "./wrong-words";

test("without its program, no word is wrong", async () => {
  expect(await wrongWords("/nowhere/hunspell", "none", ["wrold"])).toEqual([]);
});
