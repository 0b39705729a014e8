import { ChangeSet, Text } from "@codemirror/state";
import fc from "fast-check";
import { expect, test } from "vitest";
import { takeChanges } from "./edited-text";

const textOf = (text: string) => Text.of(text.split(/\r\n?|\n/));

test.each([
  ["a word in a Windows file", "one\r\ntwo\r\nthree", [4, 7, "2"], "one\r\n2\r\nthree"],
  ["a new line in a Windows file", "one\r\ntwo", [4, 4, "new\n"], "one\r\nnew\r\ntwo"],
  ["a file with several line ends", "a\nb\r\nc\rd", [5, 5, "!"], "a\nb\r\nc!\rd"],
  ["a removed line", "one\r\ntwo\r\nthree", [4, 8, ""], "one\r\nthree"],
  ["the first line of a new file", "", [0, 0, "one\ntwo"], "one\ntwo"],
  ["text between lone and paired line ends", "a\rX\nb", [2, 3, ""], "a\r\n\nb"],
] as const)("an edit changes only its own range: %s", (_, text, [from, to, insert], expected) => {
  const changes = ChangeSet.of({ from, to, insert }, textOf(text).length);
  expect(takeChanges(text, changes)).toBe(expected);
});

test("any edits keep the text and what is shown in step", () => {
  const piece = fc.string({
    unit: fc.constantFrom("a", "b", "\n", "\r", "\r\n", "😀"),
    maxLength: 12,
  });
  const edit = fc.record({ at: fc.nat(20), removed: fc.nat(5), typed: piece });
  fc.assert(
    fc.property(
      piece,
      fc.array(fc.array(edit, { maxLength: 3 }), { maxLength: 5 }),
      (text, all) => {
        let [now, shown] = [text, textOf(text)];
        for (const edits of all) {
          const ranges = edits.map(({ at, removed, typed }) => {
            const from = Math.min(at, shown.length);
            return { from, to: Math.min(from + removed, shown.length), insert: textOf(typed) };
          });
          const changes = ChangeSet.of(ranges, shown.length);
          now = takeChanges(now, changes);
          shown = changes.apply(shown);
          expect(textOf(now).eq(shown)).toBe(true);
        }
      },
    ),
    { numRuns: 2000 },
  );
});
