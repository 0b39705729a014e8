// The editor of plain text files. The text area itself holds the text: React
// neither reads nor writes it for a key, so long texts type as fast as the browser
// lets them, and a save moves neither caret nor scroll position.

import { useLayoutEffect, useRef, useState, type InputEvent, type KeyboardEvent } from "react";
import type { TextModel } from "../../../core/model/document-model";
import { showableText } from "../../../core/model/text/strangers-text";
import { TextArea } from "../../look/text-area";
import type { EditorProps } from "../editor-props";
import { keepKeyboard } from "../keep-keyboard";
import { editedText, takeEdit } from "./edited-text";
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
  const [isShownWhole, setShownWhole] = useState(true);
  const { text } = session.model;

  useLayoutEffect(() => {
    if (text === edited.current.text) return;
    edited.current = editedText(text);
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

  /** Once the browser has begun to lay it out, nothing can stop it. */
  function refuseEndless(event: InputEvent<HTMLTextAreaElement>) {
    if (!event.data || showableText(event.data) === event.data) return;
    event.preventDefault();
    report(
      "A letter or word of this text is longer than the window can show. Nothing was inserted.",
    );
  }

  function takeInput(event: InputEvent<HTMLTextAreaElement>) {
    letLinesChooseDirection(area.current!, event.nativeEvent.data ?? "");
    edited.current = takeEdit(edited.current, area.current!.value);
    onChange({ kind: "text", text: edited.current.text });
  }

  /** By itself the browser would leave the text, as it does with Shift. */
  function pressKey(event: KeyboardEvent) {
    const { key, shiftKey, ctrlKey, altKey, metaKey } = event;
    if (key !== "Tab" || shiftKey || ctrlKey || altKey || metaKey || !session.editable) return;
    event.preventDefault();
    document.execCommand("insertText", false, "\t"); // which the browser can undo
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
        onKeyDown={pressKey}
      />
    </div>
  );
}

/** Long texts pay for it with a slower layout, so only those that need it get it. */
function letLinesChooseDirection(area: HTMLTextAreaElement, text: string) {
  if (rightToLeft.test(text)) area.style.unicodeBidi = "plaintext";
}
