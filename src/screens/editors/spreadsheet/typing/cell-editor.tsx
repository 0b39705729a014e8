// The text being typed into a cell: in the cell itself and in the formula bar. Both keep
// line breaks, which Alt+Enter types. Enter and Tab bring the text into the cell and go on
// from there; so does whatever takes the keyboard away. Escape leaves the cell as it was.

import { useLayoutEffect, useRef, type KeyboardEvent, type TextareaHTMLAttributes } from "react";
import { TextArea } from "../../../look/text-area";
import type { CellEdit } from "../open-workbook";
import { useOpenWorkbook, useWorkbook } from "../use-workbook";
import { decimalKeyText } from "./decimal-signs";

type CellTextProps = {
  text: string;
  origin: CellEdit["origin"];
  takesFocus?: boolean;
} & TextareaHTMLAttributes<HTMLTextAreaElement>;

/** Fills the cell whose text is being typed. The grid draws it there. */
export function CellEditor({ label }: { label: string }) {
  const text = useWorkbook(({ cellEdit }) => cellEdit?.text ?? "");
  const isTypedHere = useWorkbook(({ cellEdit }) => cellEdit?.origin === "cell");
  return (
    <CellText
      className="cell-editor"
      aria-label={label}
      text={text}
      origin="cell"
      takesFocus={isTypedHere}
    />
  );
}

export function CellText({ text, origin, takesFocus = false, ...rest }: CellTextProps) {
  const workbook = useOpenWorkbook();
  const field = useRef<HTMLTextAreaElement>(null);

  useLayoutEffect(() => {
    const editor = field.current!;
    if (!takesFocus || document.activeElement === editor) return;
    editor.focus({ preventScroll: true });
    editor.setSelectionRange(editor.value.length, editor.value.length);
  }, [takesFocus]);

  // An editor that goes with the keyboard in it leaves it to the grid.
  useLayoutEffect(() => {
    const editor = field.current!;
    return () => {
      if (document.activeElement === editor) workbook.focusGrid();
    };
  }, [workbook]);

  function pressKey(event: KeyboardEvent) {
    if (event.nativeEvent.isComposing) return;
    if (event.key === "Escape") {
      event.preventDefault(); // one key ends one thing: the window stays full screen
      workbook.cancelCellEdit();
    } else if (event.key === "Enter" && event.altKey) {
      event.preventDefault();
      document.execCommand("insertText", false, "\n"); // can be undone while one types
    } else if (event.key === "Enter" || event.key === "Tab") {
      event.preventDefault();
      if (!workbook.enterAndMove(event.key, event.shiftKey)) return;
      workbook.focusGrid();
    } else if (event.code === "NumpadDecimal" && event.key !== decimalKeyText(event, text)) {
      event.preventDefault();
      document.execCommand("insertText", false, decimalKeyText(event, text));
    }
  }

  /**
   * Whoever looks something up in another window goes on typing afterwards. And a text that
   * was refused may be back in the other editor by now.
   */
  function leave() {
    const isElsewhere = document.activeElement !== field.current;
    if (isElsewhere && workbook.cellEdit?.origin === origin) workbook.leaveCellEdit();
  }

  return (
    <TextArea
      {...rest}
      ref={field}
      rows={1}
      spellCheck={false}
      value={text}
      onChange={({ target }) =>
        workbook.beginCellEdit(target.value, workbook.cellEdit?.address, origin)
      }
      onKeyDown={pressKey}
      onBlur={leave}
    />
  );
}
