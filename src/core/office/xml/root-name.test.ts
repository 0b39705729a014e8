import { expect, test } from "vitest";
import { rootName } from "./root-name";

test.each([
  [
    "in the first bytes, whatever follows",
    `<w:a xmlns:w="u" w:b="1"><broken`,
    { namespace: "u", local: "a" },
  ],
  ["after a long comment", `<!--${"é".repeat(100_000)}--><a/>`, { namespace: "", local: "a" }],
  ["missing", `<a b=`, undefined],
  ["no XML", "PK", undefined],
])("a root %s", (_, text, expected) => {
  expect(rootName(Buffer.from(text))).toEqual(expected);
  expect(rootName(Buffer.from(`\ufeff${text}`, "utf16le"))).toEqual(expected);
});
