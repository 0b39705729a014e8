// A field for plain text of any length. Only the lines in sight are in the page, and the
// field has a history of its own: the browser has one for all that is typed in the window.

import { history, isolateHistory } from "@codemirror/commands";
import {
  Compartment,
  EditorSelection,
  EditorState,
  type SelectionRange,
  Transaction,
} from "@codemirror/state";
import { Decoration, EditorView, type DecorationSet } from "@codemirror/view";
import { useEffect, useEffectEvent, useLayoutEffect, useRef } from "react";
import { endlessPieces, pieceStyle } from "../../../core/model/text/strangers-text";
import { markWrongWords } from "../../wrong-words/mark-wrong-words";
import { codeKeys, keys, tabKey } from "./keys";
import { keepLineEnds, wholeText } from "./line-ends";
import "./plain-text.css";
import { selectByPointer } from "./pointer";
import { wordEdge } from "./words";

type PlainTextProps = {
  label: string;
  text: string;
  isReadOnly: boolean;
  /** Rather than code in a dialog: with spelling, and lines as wide as the field. */
  isDocument?: boolean;
  onChange: (text: string) => void;
};

export function PlainText(props: PlainTextProps) {
  const { label, text, isReadOnly, isDocument = false } = props;
  const place = useRef<HTMLDivElement>(null);
  const view = useRef<EditorView>(null);
  /** As the field has it. */
  const known = useRef<string>(null);
  const onEdit = useEffectEvent((edited: string) => props.onChange((known.current = edited)));

  useLayoutEffect(() => () => view.current!.destroy(), []);

  useLayoutEffect(() => {
    if (text === known.current) return;
    known.current = text;
    const attributes = { "aria-label": label, tabindex: "0", spellcheck: `${isDocument}` };
    const state = EditorState.create({
      doc: text,
      extensions: [
        isDocument ? ofDocuments : codeKeys,
        extensions,
        keepLineEnds(text),
        readOnly.of(EditorState.readOnly.of(isReadOnly)),
        EditorView.contentAttributes.of(attributes),
        EditorView.updateListener.of(({ docChanged, state }) => {
          if (docChanged) onEdit(wholeText(state));
        }),
      ],
    });
    if (view.current) view.current.setState(state);
    else view.current = new FieldView({ state, parent: place.current! });
  }, [text]);

  useLayoutEffect(() => {
    const effects = readOnly.reconfigure(EditorState.readOnly.of(isReadOnly));
    view.current!.dispatch({ effects });
  }, [isReadOnly]);

  useLayoutEffect(() => {
    if (isDocument) view.current!.focus(); // whoever opens a file wants to type in it
  }, []);

  useEffect(() => markWrongWords(view.current!.contentDOM), []);

  return <div className="plain-text" ref={place} />;
}

class FieldView extends EditorView {
  override moveByGroup({ head }: SelectionRange, isForward: boolean) {
    return EditorSelection.cursor(wordEdge(this.state, head, isForward));
  }

  /** Behind a line that ends in words of the other direction, the library finds their beginning. */
  override posAndSideAtCoords(point: { x: number; y: number }) {
    const found = super.posAndSideAtCoords(point, false);
    const isMixed = this.bidiSpans(this.state.doc.lineAt(found.pos)).length > 1;
    const drawn = isMixed ? document.caretPositionFromPoint(point.x, point.y) : null;
    if (!drawn || !this.contentDOM.contains(drawn.offsetNode)) return found;
    return { ...found, pos: this.posAtDOM(drawn.offsetNode, drawn.offset) };
  }
}

const readOnly = new Compartment();

const ofDocuments = [EditorView.lineWrapping, EditorState.tabSize.of(8), tabKey];

const extensions = [
  EditorView.perLineTextDirection.of(true),
  EditorView.mouseSelectionStyle.of(selectByPointer),
  EditorView.decorations.of(lineLooks),
  history({
    minDepth: 10_000, // words
    newGroupDelay: 1_000,
    joinToEvent: (edit, isNext) => isNext && !beginsWord(edit),
  }),
  EditorState.transactionExtender.of((edit) =>
    !edit.docChanged || letterByLetter.test(edit.annotation(Transaction.userEvent) ?? "")
      ? null
      : { annotations: isolateHistory.of("full") },
  ),
  keys,
];

/** Anything else, such as what is pasted, is undone by itself. */
const letterByLetter = /^(input(\.type.*)?|delete\.(back|for)ward)$/;

/** What is typed is undone word by word. */
function beginsWord({ changes, startState: { doc } }: Transaction): boolean {
  let begins = false;
  changes.iterChanges((from, _, __, ___, typed) => {
    begins ||= /\s\S/.test(doc.sliceString(from - 1, from) + typed.sliceString(0, 1));
  });
  return begins;
}

const chooseDirection = Decoration.line({ attributes: { dir: "auto" } });
const piece = Decoration.mark({ attributes: { style: pieceStyle } });

/** Lines from right to left begin there, and no letter or word is too long for the browser. */
function lineLooks({ state: { doc }, viewport, visibleRanges }: EditorView): DecorationSet {
  const looks = [];
  for (let at = viewport.from; at <= viewport.to; at = doc.lineAt(at).to + 1)
    looks.push(chooseDirection.range(at));
  for (const { from, to } of visibleRanges)
    for (const part of endlessPieces(doc.sliceString(from, to)))
      looks.push(piece.range(from + part.from, from + part.to));
  return Decoration.set(looks, true);
}
