// The editor of plain text files.

import type { TextModel } from "../../../core/model/document-model";
import type { EditorProps } from "../editor-props";
import { keepKeyboard } from "../keep-keyboard";
import { PlainText } from "./plain-text";
import "./text-editor.css";

type TextEditorProps = Pick<EditorProps<TextModel>, "session" | "onChange" | "onSave" | "onPrint">;

export function TextEditor({ session, onChange, onSave, onPrint }: TextEditorProps) {
  return (
    <div className="text-editor">
      <div
        className="text-toolbar"
        role="toolbar"
        aria-label="Plain text tools"
        data-once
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
      <PlainText
        label="Plain text document"
        text={session.model.text}
        isReadOnly={!session.editable}
        isDocument
        onChange={(text) => onChange({ kind: "text", text })}
      />
    </div>
  );
}
