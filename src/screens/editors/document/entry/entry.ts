// The way in for content that is pasted or dropped, and out for what is copied.

import { commands, Extension } from "@tiptap/core";
import { Slice } from "@tiptap/pm/model";
import { Plugin, type EditorState } from "@tiptap/pm/state";
import { deleteLines } from "../edits/join-lines";
import { reviewOf } from "../model/review";
import { chooseContent } from "./choose-content";
import { cleanPasted } from "./clean-pasted";
import { clipboardParser, clipboardSerializer, keepCopied } from "./copied-content";
import { copiedText } from "./copied-text";
import { keepHiddenContent, shownContent } from "./hidden-content";
import { withStylesInPlace } from "./page-styles";
import { pasteBlocks } from "./paste-blocks";
import { pasteIntoTable } from "./paste-into-table";
import { dropLines, pasteLines } from "./paste-lines";
import { pastePicture } from "./paste-picture";
import { pasteWords, wordsOf } from "./paste-words";
import { pastedText } from "./pasted-text";

export const Entry = Extension.create<{ report: (message: string) => void }>({
  name: "entry",
  addProseMirrorPlugins() {
    const { editor, options } = this;
    const plugin = new Plugin({
      appendTransaction: keepHiddenContent,
      props: {
        transformCopied: shownContent,
        clipboardSerializer: clipboardSerializer(editor),
        clipboardTextSerializer: copiedText,
        clipboardParser: clipboardParser(editor.schema),
        clipboardTextParser: pastedText,
        handleDOMEvents: { dragstart: keepCopied, paste: chooseContent },
        transformPastedHTML: withStylesInPlace,
        transformPasted: (slice, { state, dragging }) =>
          cleanPasted((dragging && wordsOf(slice)) || slice, state.doc),
        handleDrop: dropLines,
        handleTextInput({ state, dispatch }, from, to, text) {
          const { tr, selection } = state;
          const isTyped = from === selection.from && to === selection.to; // and corrects no word
          if (!isTyped || !deleteLines(tr)) return false;
          dispatch(tr.insertText(text).scrollIntoView());
          return true;
        },
        handlePaste({ state, dispatch }, event, slice) {
          if (pastePicture(editor, event, slice, options.report)) return true;
          const tr =
            pasteLines(state.tr, slice) ??
            (takesWholeParagraphs(state, slice)
              ? state.tr.replaceSelection(new Slice(slice.content, 0, slice.openEnd))
              : (pasteIntoTable(state, slice) ??
                pasteBlocks(state, slice) ??
                pasteWords(state, slice)));
          if (!tr) return false;
          dispatch(tr.scrollIntoView().setMeta("paste", true).setMeta("uiEvent", "paste"));
          return true;
        },
      },
    });
    return [plugin];
  },
  addCommands: () => ({
    deleteSelection: () => (props) => deleteLines(props.tr) || commands.deleteSelection()(props),
  }),
  /**
   * The toolkit cuts without asking for that command. Of a heading or list in which nothing is left,
   * it would make plain text, also where undo brings it back: then the next undo would fail.
   */
  dispatchTransaction({ transaction, next }) {
    const { tr } = this.editor.state;
    const isCut = transaction.getMeta("uiEvent") === "cut" && deleteLines(tr);
    const edit = isCut ? tr.scrollIntoView().setMeta("uiEvent", "cut") : transaction;
    next(edit.setMeta("preventClearDocument", true));
  },
});

/** An empty paragraph gives way to what is pasted, which then keeps its own settings. */
function takesWholeParagraphs({ doc, selection }: EditorState, slice: Slice): boolean {
  const { parent } = selection.$from;
  const isEmpty = parent.type.name === "paragraph" && parent.content.size === 0;
  const first = slice.content.firstChild;
  return (
    isEmpty &&
    selection.empty &&
    slice.openStart === 1 &&
    slice.openEnd <= 1 &&
    first?.type.name === "paragraph" &&
    !first.hasMarkup(parent.type, parent.attrs) &&
    !reviewOf(doc).enabled // text alone can be tracked, paragraphs can't
  );
}
