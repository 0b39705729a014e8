import { expect, test } from "vitest";
import { WrongWordFinder } from "./wrong-words";

test("a program that isn't there, or ends, finds nothing wrong and keeps nobody waiting", async () => {
  for (const program of ["/nowhere/hunspell", process.execPath]) {
    const finder = new WrongWordFinder(program, "none");
    expect(await finder.wrongOf(["wrold"])).toEqual(new Set());
    expect(await finder.wrongOf(["wrold"])).toEqual(new Set());
  }
});
