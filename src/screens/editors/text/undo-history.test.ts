import fc from "fast-check";
import { expect, test } from "vitest";
import { UndoHistory, type Edit } from "./undo-history";

/** Somebody who types at the end of a text. */
function typist() {
  const history = new UndoHistory("");
  let text = "";
  let time = 0;
  return {
    history,
    type(typed: string, { inputType = "insertText", pause = 100 } = {}) {
      const before = text.length;
      text += typed;
      time += pause;
      const [from, to] = [before, text.length].map((place) => [place, place] as const);
      history.add({ text, before: from, after: to, inputType, typed, time });
    },
  };
}

function undoAll(history: UndoHistory): string[] {
  const undone = history.undo();
  return undone ? [undone.text, ...undoAll(history)] : [];
}

test.each([
  ["word by word", [["to"], [" "], ["b"], ["e"]], ["to ", ""]],
  ["from pause to pause", [["b"], ["e", { pause: 2_000 }]], ["b", ""]],
  [
    "each pasted text by itself",
    [
      ["a", { inputType: "insertFromPaste" }],
      ["b", { inputType: "insertFromPaste" }],
    ],
    ["a", ""],
  ],
] as const)("what was typed is undone %s", (_, keys, expected) => {
  const { history, type } = typist();
  for (const [typed, how] of keys) type(typed, how);
  expect(undoAll(history)).toEqual(expected);
});

test("undo leads back through the texts to the first one, and redo to the last", () => {
  const inputTypes = ["insertText", "deleteContentBackward", "insertFromPaste"];
  const edit = fc.record({
    at: fc.nat(12),
    removed: fc.nat(3),
    typed: fc.string({ unit: fc.constantFrom("a", " ", "\r\n", "😀"), maxLength: 3 }),
    inputType: fc.constantFrom(...inputTypes),
  });
  fc.assert(
    fc.property(fc.array(edit, { maxLength: 12 }), (edits) => {
      const texts = ["a first text"];
      const history = new UndoHistory(texts[0]!);
      for (const { at, removed, typed, inputType } of edits) {
        const last = texts.at(-1)!;
        const text = last.slice(0, at) + typed + last.slice(at + removed);
        const [before, after]: Edit["before"][] = [
          [at, at + removed],
          [at + typed.length, at + typed.length],
        ];
        history.add({ text, before: before!, after: after!, inputType, typed, time: 0 });
        texts.push(text);
      }
      const passed = [texts.at(-1)!, ...undoAll(history)];
      expect(passed.at(-1)).toBe(texts[0]);
      let at = texts.length;
      for (const text of passed) {
        at = texts.lastIndexOf(text, at - 1);
        expect(at).toBeGreaterThanOrEqual(0);
      }
      for (const text of passed.reverse().slice(1)) expect(history.redo()?.text).toBe(text);
      expect(history.redo()).toBeUndefined();
    }),
  );
});

test("a history of long texts keeps only the latest steps", () => {
  const { history, type } = typist();
  for (let i = 0; i < 6; i += 1) type("x".repeat(4_000_000), { inputType: "insertFromPaste" });
  expect(undoAll(history)).toHaveLength(4);
});
