import fc from "fast-check";
import { expect, test } from "vitest";
import { editedText, takeEdit } from "./edited-text";

test.each([
  ["a word in a Windows file", "one\r\ntwo\r\nthree", "one\n2\nthree", "one\r\n2\r\nthree"],
  ["a new line in a Windows file", "one\r\ntwo", "one\nnew\ntwo", "one\r\nnew\r\ntwo"],
  ["a file with several line ends", "a\nb\r\nc\rd", "a\nb\nc!\nd", "a\nb\r\nc!\rd"],
  ["a removed line", "one\r\ntwo\r\nthree", "one\nthree", "one\r\nthree"],
  ["the first line of a new file", "", "one\ntwo", "one\ntwo"],
  ["text between lone and paired line ends", "a\rX\nb", "a\n\nb", "a\r\n\nb"],
])("an edit changes only its own range: %s", (_, text, shown, expected) => {
  expect(takeEdit(editedText(text), shown).text).toBe(expected);
});

test("any edits keep the text and what is shown in step", () => {
  const piece = fc.string({
    unit: fc.constantFrom("a", "b", "\n", "\r", "\r\n", "😀"),
    maxLength: 12,
  });
  const edit = fc.record({ at: fc.nat(20), removed: fc.nat(5), typed: piece });
  fc.assert(
    fc.property(piece, fc.array(edit, { maxLength: 5 }), (text, edits) => {
      let now = editedText(text);
      for (const { at, removed, typed } of edits) {
        const { shown } = now;
        const next = shown.slice(0, at) + typed.replace(/\r\n?/g, "\n") + shown.slice(at + removed);
        now = takeEdit(now, next);
        expect(now.shown).toBe(next);
        expect(editedText(now.text).shown).toBe(next);
      }
    }),
    { numRuns: 2000 },
  );
});
