import { history, redo, redoDepth, undo, undoDepth } from "@codemirror/commands";
import { EditorState, type TransactionSpec } from "@codemirror/state";
import fc from "fast-check";
import { expect, test } from "vitest";
import { keepLineEnds, wholeText } from "./line-ends";

/** An editor without its view. */
function editorOf(text: string) {
  let state = EditorState.create({ doc: text, extensions: [keepLineEnds(text), history()] });
  return {
    change: (change: TransactionSpec) => void (state = state.update(change).state),
    run: (command: typeof undo) =>
      void command({ state, dispatch: (change) => (state = change.state) }),
    get state() {
      return state;
    },
  };
}

test.each([
  ["a word in a Windows file", "one\r\ntwo\r\nthree", [4, 7, "2"], "one\r\n2\r\nthree"],
  ["a new line in a Windows file", "one\r\ntwo", [4, 4, "new\n"], "one\r\nnew\r\ntwo"],
  ["a file with several line ends", "a\nb\r\nc\rd", [5, 5, "!"], "a\nb\r\nc!\rd"],
  ["a removed line", "one\r\ntwo\r\nthree", [4, 8, ""], "one\r\nthree"],
  ["the first line of a new file", "", [0, 0, "one\ntwo"], "one\ntwo"],
  ["text between lone and paired line ends", "a\rX\nb", [2, 3, ""], "a\r\n\nb"],
] as const)("an edit changes only its own range: %s", (_, text, [from, to, insert], expected) => {
  const editor = editorOf(text);
  editor.change({ changes: { from, to, insert } });
  expect(wholeText(editor.state)).toBe(expected);
});

test("any edits keep the text and what is shown in step, and undo leads back to the letter", () => {
  const piece = fc.string({
    unit: fc.constantFrom("a", "b", "\n", "\r", "\r\n", "😀"),
    maxLength: 12,
  });
  const edit = fc.record({ at: fc.nat(20), removed: fc.nat(5), typed: piece });
  const step = fc.oneof(
    fc.array(edit, { minLength: 1, maxLength: 3 }),
    fc.constantFrom(undo, redo),
  );
  fc.assert(
    fc.property(piece, fc.array(step, { maxLength: 8 }), (text, steps) => {
      const editor = editorOf(text);
      const isInStep = () => {
        const { doc } = editor.state;
        expect(EditorState.create({ doc: wholeText(editor.state) }).doc.eq(doc)).toBe(true);
      };
      for (const edits of steps) {
        if (typeof edits === "function") editor.run(edits);
        else {
          const { length } = editor.state.doc;
          const changes = edits.map(({ at, removed, typed }) => {
            const from = Math.min(at, length);
            return { from, to: Math.min(from + removed, length), insert: typed };
          });
          editor.change({ changes, userEvent: "delete" }); // several of which are one step
        }
        isInStep();
      }
      while (redoDepth(editor.state) > 0) editor.run(redo);
      const last = wholeText(editor.state);
      const steps_ = undoDepth(editor.state);
      for (let i = 0; i < steps_; i += 1) editor.run(undo);
      expect(wholeText(editor.state)).toBe(text);
      for (let i = 0; i < steps_; i += 1) editor.run(redo);
      expect(wholeText(editor.state)).toBe(last);
    }),
    { numRuns: 3000 },
  );
});
