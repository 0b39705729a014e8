// The editor of plain text files. The text area itself holds the text: React
// neither reads nor writes it for a key, so long texts type as fast as the browser
// lets them, and a save moves neither caret nor scroll position. Each text has its own
// history: the browser has one for all that is typed in the window, also out of sight.

import { useLayoutEffect, useRef, useState, type InputEvent, type KeyboardEvent } from "react";
import type { TextModel } from "../../../core/model/document-model";
import { showableText } from "../../../core/model/text/strangers-text";
import { TextArea } from "../../look/text-area";
import { undoKey } from "../../shortcut-key";
import type { EditorProps } from "../editor-props";
import { keepKeyboard } from "../keep-keyboard";
import { editedText, takeEdit } from "./edited-text";
import { replaceText } from "./replace-text";
import { UndoHistory, type Selected } from "./undo-history";
import "./text-editor.css";

/** Hebrew, Arabic and their neighbours. */
const rightToLeft = /[\u0590-\u08ff\ufb1d-\ufdff\ufe70-\ufefc]/;

type TextEditorProps = Pick<
  EditorProps<TextModel>,
  "session" | "onChange" | "onSave" | "onPrint" | "report"
> & { isShown: boolean };

export function TextEditor({
  session,
  isShown,
  onChange,
  onSave,
  onPrint,
  report,
}: TextEditorProps) {
  const area = useRef<HTMLTextAreaElement>(null);
  const edited = useRef(editedText(""));
  const history = useRef(new UndoHistory(""));
  /** When the edit that comes next was asked for. */
  const selected = useRef<Selected>([0, 0]);
  const [isShownWhole, setShownWhole] = useState(true);
  const { text } = session.model;

  useLayoutEffect(() => {
    if (text === edited.current.text) return;
    edited.current = editedText(text);
    history.current = new UndoHistory(text);
    const showable = showableText(edited.current.shown);
    setShownWhole(showable === edited.current.shown);
    area.current!.value = showable;
    letLinesChooseDirection(area.current!, text);
  }, [text]);

  // Whoever opens a file wants to type in it.
  useLayoutEffect(() => {
    area.current!.setSelectionRange(0, 0);
    area.current!.focus();
  }, []);

  // In a text out of sight, the browser would look for a place that shows the caret, through all
  // of it and in each frame. The area knows its selection, and takes it up again with the keyboard.
  useLayoutEffect(() => (isShown ? () => getSelection()?.removeAllRanges() : undefined), [isShown]);

  useLayoutEffect(() => {
    const remember = (event: UIEvent) => {
      const isComposing = "isComposing" in event && event.isComposing;
      if (!isComposing) selected.current = selectedIn(area.current!);
    };
    for (const type of ["keydown", "contextmenu", "compositionstart", "beforeinput"] as const)
      area.current!.addEventListener(type, remember);
  }, []);

  /** Once the browser has begun to lay it out, nothing can stop it. */
  function refuseEndless(event: InputEvent<HTMLTextAreaElement>) {
    if (!event.data || showableText(event.data) === event.data) return;
    event.preventDefault();
    report(
      "A letter or word of this text is longer than the window can show. Nothing was inserted.",
    );
  }

  function takeInput({ nativeEvent }: InputEvent<HTMLTextAreaElement>) {
    letLinesChooseDirection(area.current!, nativeEvent.data ?? "");
    edited.current = takeEdit(edited.current, area.current!.value);
    if (!nativeEvent.isComposing) keepEdit(nativeEvent.inputType, nativeEvent);
    onChange({ kind: "text", text: edited.current.text });
  }

  function keepEdit(inputType: string, event: { data: string | null; timeStamp: number }) {
    history.current.add({
      text: edited.current.text,
      before: selected.current,
      after: selectedIn(area.current!),
      inputType,
      typed: event.data ?? "",
      time: event.timeStamp,
    });
  }

  function pressKey(event: KeyboardEvent) {
    const { key, shiftKey, ctrlKey, altKey, metaKey, nativeEvent } = event;
    const turn = undoKey(event);
    if (turn) event.preventDefault();
    if (area.current!.readOnly || nativeEvent.isComposing) return;
    if (turn) return goBackOrForth(turn);
    if (key !== "Tab" || shiftKey || ctrlKey || altKey || metaKey) return;
    event.preventDefault(); // by itself the browser would leave the text, as it does with Shift
    document.execCommand("insertText", false, "\t");
  }

  function goBackOrForth(turn: "undo" | "redo") {
    const found = history.current[turn]();
    if (!found) return;
    const { text, selected } = found;
    edited.current = { ...editedText(text), lineEnd: edited.current.lineEnd };
    replaceText(area.current!, edited.current.shown);
    select(area.current!, selected);
    onChange({ kind: "text", text });
  }

  return (
    <div className="text-editor">
      <div
        className="text-toolbar"
        role="toolbar"
        aria-label="Plain text tools"
        onMouseDown={keepKeyboard}
      >
        <button type="button" className="quiet" onClick={() => onSave()}>
          Save TXT
        </button>
        <button type="button" className="quiet" onClick={() => onSave(true)}>
          Save as…
        </button>
        <button type="button" className="quiet" onClick={() => onPrint("preview")}>
          Print preview
        </button>
        <button type="button" className="quiet" onClick={() => onPrint("print")}>
          Print…
        </button>
        <button type="button" className="quiet" onClick={() => onPrint("pdf")}>
          Export PDF…
        </button>
      </div>
      {!isShownWhole && (
        <p className="reason" role="status">
          A letter or word of this file is longer than the window can show. The file can only be
          read here, and stays as it is.
        </p>
      )}
      <TextArea
        ref={area}
        aria-label="Plain text document"
        spellCheck
        readOnly={!session.editable || !isShownWhole}
        onBeforeInput={refuseEndless}
        onInput={takeInput}
        onCompositionEnd={({ nativeEvent }) => keepEdit("insertText", nativeEvent)}
        onKeyDown={pressKey}
      />
    </div>
  );
}

/** Long texts pay for it with a slower layout, so only those that need it get it. */
function letLinesChooseDirection(area: HTMLTextAreaElement, text: string) {
  if (rightToLeft.test(text)) area.style.unicodeBidi = "plaintext";
}

const selectedIn = (area: HTMLTextAreaElement): Selected => [
  area.selectionStart,
  area.selectionEnd,
];

/** The browser brings a cursor into sight, but no selection, and only when the keyboard comes. */
function select(area: HTMLTextAreaElement, [start, end]: Selected) {
  area.setSelectionRange(end, end);
  area.blur();
  area.focus();
  area.setSelectionRange(start, end);
}
