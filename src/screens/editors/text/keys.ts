// The keys of a text do what they do in every other field. The editor's library was made for code.

import {
  deleteCharBackwardStrict,
  deleteLineBoundaryBackward,
  indentWithTab,
  insertNewline,
  insertNewlineAndIndent,
  redo,
  standardKeymap,
  undo,
} from "@codemirror/commands";
import { indentUnit } from "@codemirror/language";
import { EditorView, keymap, type KeyBinding } from "@codemirror/view";
import { undoKey } from "../../shortcut-key";
import { moves, stayInRow } from "./moves";
import { deleteWord } from "./words";

const bindings: KeyBinding[] = [
  { key: "Enter", run: insertLine, shift: insertLine },
  { key: "Backspace", run: deleteCharBackwardStrict, shift: deleteCharBackwardStrict },
  { key: "Mod-Backspace", run: deleteWord(false), shift: deleteLineBoundaryBackward },
  { key: "Mod-Delete", run: deleteWord(true) },
  ...moves,
  ...standardKeymap,
];

/** The library would take the whole line. */
const hasNothing = (_: ClipboardEvent, { state }: EditorView) => state.selection.main.empty;

export const keys = [
  EditorView.domEventObservers({ keydown: showCursor }),
  EditorView.domEventHandlers({ keydown: goBackOrForth, copy: hasNothing, cut: hasNothing }),
  keymap.of(bindings),
  stayInRow,
];

/** With Shift it leaves the text. */
export const tabKey = keymap.of([{ key: "Tab", run: insertTab }]);

/**
 * Code is indented, as everywhere: beside it stand buttons that the next blank would press. Who
 * comes from there with Tab goes on with it, and changes nothing before he writes or clicks.
 */
export const codeKeys = [
  indentUnit.of("    "),
  keymap.of([indentWithTab, { key: "Enter", run: insertNewlineAndIndent }]),
  EditorView.domEventHandlers({
    focus: ({ relatedTarget }, view) => {
      if (relatedTarget) view.setTabFocusMode(true); // rather than from another window
    },
  }),
  EditorView.updateListener.of(({ transactions, view }) => {
    if (transactions.some((each) => each.docChanged || each.isUserEvent("select.pointer")))
      view.setTabFocusMode(false);
  }),
];

/** It moves from where it stands, also when somebody has scrolled on: only lines in sight are drawn. */
function showCursor({ key }: KeyboardEvent, view: EditorView) {
  if (/^(Arrow|Page|Home|End)/.test(key)) view.dispatch({ scrollIntoView: true });
}

function goBackOrForth(event: KeyboardEvent, view: EditorView) {
  const turn = undoKey(event);
  if (turn) ({ undo, redo })[turn](view);
  return turn !== undefined;
}

/** The library's own command writes into read-only texts, too. */
function insertLine(view: EditorView) {
  return view.state.readOnly || insertNewline(view);
}

function insertTab({ state, dispatch }: EditorView) {
  if (!state.readOnly)
    dispatch(state.update(state.replaceSelection("\t"), { userEvent: "input.type" }));
  return true;
}
