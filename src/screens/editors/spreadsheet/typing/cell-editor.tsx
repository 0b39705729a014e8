// The text being typed into a cell: in the cell itself and in the formula bar. Both keep
// line breaks, which Alt+Enter types. Enter and Tab bring the text into the cell and go on
// from there, and so do arrow keys behind a new value; whatever takes the keyboard away brings it
// in, too. Escape leaves the cell as it was.

import {
  useLayoutEffect,
  useRef,
  type KeyboardEvent,
  type RefObject,
  type TextareaHTMLAttributes,
} from "react";
import { TextArea } from "../../../look/text-area";
import type { CellEdit } from "../open-workbook";
import { undoKey } from "../../../shortcut-key";
import { useOpenWorkbook, useWorkbook } from "../use-workbook";
import { decimalKeyText } from "./decimal-signs";
import { useTypingHistory } from "./typing-history";

type CellTextProps = {
  text: string;
  origin: CellEdit["origin"];
  takesFocus?: boolean;
  ref?: RefObject<HTMLTextAreaElement | null>;
} & TextareaHTMLAttributes<HTMLTextAreaElement>;

type CellEditorProps = {
  ref: RefObject<HTMLTextAreaElement | null>;
  /** Of the active cell, which screen readers read out until a text is typed. */
  activeId: string | undefined;
  /** What the grid shows begins here. */
  corner: { left: number; top: number };
};

/**
 * Has the keyboard of the grid, and lies over the cell whose text is being typed. There is one for
 * all cells, unseen in between: the keyboard never moves, and so no accent whose dead key came just
 * before and no syllable that an input method composes is lost.
 */
export function CellEditor({ ref, activeId, corner }: CellEditorProps) {
  const sheet = useWorkbook(({ sheet }) => sheet.name);
  const isEditable = useWorkbook(({ isEditable }) => isEditable);
  const address = useWorkbook(({ cellEdit }) => cellEdit?.address);
  const text = useWorkbook(({ cellEdit }) => cellEdit?.text ?? "");
  const isTypedHere = useWorkbook(({ cellEdit }) => cellEdit?.origin === "cell");

  // With each drawing of the grid: a frozen row stays where it is while the others move.
  useLayoutEffect(() => {
    const editor = ref.current!;
    const cell = address && editor.parentElement!.querySelector(`[data-cell="${address}"]`);
    if (cell) coverCell(editor, cell);
    else Object.assign(editor.style, { left: `${corner.left}px`, top: `${corner.top}px` });
  });

  return (
    <CellText
      ref={ref}
      className={address ? "cell-editor" : "cell-editor unseen"}
      aria-label={address ? `Edit ${sheet} ${address}` : `${sheet} spreadsheet`}
      aria-activedescendant={address ? undefined : activeId}
      tabIndex={-1} // the grid hands the keyboard on
      readOnly={!isEditable}
      text={text}
      origin="cell"
      takesFocus={isTypedHere}
    />
  );
}

function coverCell(editor: HTMLElement, cell: Element) {
  const grid = editor.parentElement!;
  const { left, top, width, height } = cell.getBoundingClientRect();
  const around = grid.getBoundingClientRect();
  const { fontFamily, fontSize, fontStyle, fontWeight, lineHeight, textAlign } =
    getComputedStyle(cell);
  Object.assign(editor.style, {
    left: `${left - around.left + grid.scrollLeft}px`,
    top: `${top - around.top + grid.scrollTop}px`,
    ...{ fontFamily, fontSize, fontStyle, fontWeight, lineHeight, textAlign },
    zIndex: getComputedStyle(cell.parentElement!).zIndex, // above a frozen row
  });
  editor.style.setProperty("--cell-width", `${width}px`);
  editor.style.setProperty("--cell-height", `${height}px`);
  editor.toggleAttribute("data-wraps", cell.matches(".wraps"));
}

/** Whether the text would be wider if it could. */
function isWrapped(editor: HTMLElement): boolean {
  const { offsetWidth } = editor;
  editor.style.maxWidth = "none";
  const isHeldBack = editor.offsetWidth > offsetWidth;
  editor.style.maxWidth = "";
  return isHeldBack;
}

export function CellText({
  text,
  origin,
  takesFocus = false,
  ref: givenRef,
  ...rest
}: CellTextProps) {
  const workbook = useOpenWorkbook();
  const ownRef = useRef<HTMLTextAreaElement>(null);
  const field = givenRef ?? ownRef;
  const isBegunByComposing = useRef(false);
  const history = useTypingHistory();

  useLayoutEffect(() => {
    const editor = field.current!;
    if (!takesFocus || document.activeElement === editor) return;
    editor.focus({ preventScroll: true });
    editor.setSelectionRange(editor.value.length, editor.value.length);
  }, [field, takesFocus]);

  function pressKey(event: KeyboardEvent) {
    if (event.nativeEvent.isComposing || event.defaultPrevented) return;
    const turn = undoKey(event);
    if (turn) {
      event.preventDefault();
      travel(turn);
    } else if (event.key === "Escape") {
      if (origin === "cell" && !workbook.cellEdit) return;
      event.preventDefault(); // one key ends one thing: the window stays full screen
      workbook.cancelCellEdit();
    } else if (event.key === "Enter" && event.altKey) {
      event.preventDefault();
      document.execCommand("insertText", false, "\n"); // can be undone while one types
    } else if (event.key === "Enter" || event.key === "Tab" || isArrowBehindNewValue(event)) {
      event.preventDefault();
      if (!workbook.enterAndMove(event.key, event.shiftKey)) return;
      workbook.focusGrid();
    } else if (event.code === "NumpadDecimal" && event.key !== decimalKeyText(event, text)) {
      event.preventDefault();
      document.execCommand("insertText", false, decimalKeyText(event, text));
    }
  }

  /**
   * Whoever types 120, ↓, 250 means two cells. In a formula, he may mean to point at a cell, and in a
   * text that he has opened again, or above its last line, to reach another line. Who holds the key
   * down means the end of the text.
   */
  function isArrowBehindNewValue(event: KeyboardEvent): boolean {
    const { key, repeat, shiftKey, ctrlKey, altKey } = event;
    const { value, selectionStart } = field.current!;
    const isArrow = /^Arrow(?:Up|Down|Right)$/.test(key) && !shiftKey && !ctrlKey && !altKey;
    const isBehind = selectionStart === value.length && !/^=|^[-+]?$|\n/.test(value);
    if (origin !== "cell" || !isArrow || repeat || !isBehind || !history.beganAnew) return false;
    return key !== "ArrowUp" || !isWrapped(field.current!);
  }

  function type({ value, selectionEnd }: HTMLTextAreaElement, isComposing: boolean) {
    const { cellEdit } = workbook;
    const before = cellEdit?.text ?? workbook.inputText();
    const isOver = !cellEdit && origin === "cell";
    const behind = value.length - selectionEnd;
    history.add({ before, after: value, behind, isOver }, isComposing);
    workbook.beginCellEdit(value, cellEdit?.address, origin);
  }

  function travel(way: "undo" | "redo") {
    const place = history.turn(way);
    if (!place) return;
    const editor = field.current!;
    editor.value = place.text; // React would leave the caret at its end
    const end = editor.value.length - place.behind; // the field has shorter line ends
    editor.setSelectionRange(place.isAll ? 0 : end, end);
    workbook.beginCellEdit(place.text, workbook.cellEdit?.address, origin);
  }

  /** The text goes on here. Entered as the other editor is left, it would take the new caret along. */
  function takeOver() {
    const { cellEdit } = workbook;
    if (cellEdit && cellEdit.origin !== origin)
      workbook.beginCellEdit(cellEdit.text, cellEdit.address, origin);
  }

  /**
   * Whoever looks something up in another window goes on typing afterwards. And a text that
   * was refused may be back in the other editor by now.
   */
  function leave() {
    const isElsewhere = document.activeElement !== field.current;
    if (isElsewhere && workbook.cellEdit?.origin === origin) workbook.leaveCellEdit();
  }

  /** A composition that is given up leaves the cell as it was. */
  function endComposing() {
    history.endComposing();
    if (isBegunByComposing.current && field.current!.value === "") workbook.cancelCellEdit();
  }

  return (
    <TextArea
      {...rest}
      ref={field}
      rows={1}
      spellCheck={false}
      value={text}
      onChange={({ target, nativeEvent }) => type(target, (nativeEvent as InputEvent).isComposing)}
      onKeyDown={pressKey}
      // The Enter that gave the keyboard back, as in the range box, types no line.
      onKeyPress={(event) => event.key === "Enter" && event.preventDefault()}
      onCompositionStart={() => void (isBegunByComposing.current = !workbook.cellEdit)}
      onCompositionEnd={endComposing}
      onMouseDown={takeOver}
      onBlur={leave}
    />
  );
}
