import { expect, test } from "vitest";
import { cacheOf, cacheText } from "./cache-text";
import { emptyCache } from "./organizer-cache";

test("a file of an earlier version says why each conflict waits", async () => {
  const marks = [{ isRefused: true }, { isHeld: true }, { isGone: true }, {}];
  const conflicts = marks.map((mark, at) => ({ id: `${at}`, ...mark }));
  const file = JSON.parse(await cacheText(emptyCache)) as object;
  const cache = await cacheOf(JSON.stringify({ ...file, conflicts }));
  expect(cache.conflicts.map(({ cause }) => cause)).toEqual([
    "refused",
    "held",
    "changed",
    "changed",
  ]);
  expect(await cacheOf(await cacheText(cache))).toEqual(cache);
});
