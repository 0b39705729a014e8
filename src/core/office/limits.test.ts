/*
 * Tests the limits on unpacked packages from both sides: a part of exactly the largest size
 * passes, while packages over a limit, with clashing names or with unparsable relationships are
 * refused with one message.
 */
import { expect, test } from "vitest";
import { assertWithinLimits, limits } from "./limits";
import { packageOf, relationships } from "./testing/package-of";

const links = Array.from({ length: 40_000 }, (_, n) => [`r${n}`, ["hyperlink", "x"]] as const);

test("a package at the limits passes", () => {
  assertWithinLimits(packageOf({ a: new Uint8Array(limits.part) }));
});

// The sizes and counts are just one over, so that a shifted comparison shows.
test.each([
  ["a part that is too large", packageOf({ a: new Uint8Array(limits.part + 1) })],
  ["names that alias each other", packageOf({ "a b": "", "A%20B": "" })],
  ["too many parts", new Map(Array.from({ length: 2001 }, (_, n) => [`${n}`, Buffer.alloc(0)]))],
  [
    "relationships that no reader would parse",
    packageOf({ "word/_rels/a.rels": relationships(Object.fromEntries(links) as never) }),
  ],
])("refuses %s", (_, files) => {
  expect(() => assertWithinLimits(files)).toThrow("Office file exceeds the editing limits");
});
