// One open workbook while its tab lives: the model with its undo history, the place where
// the user is, the cell being edited, and the open dialog. Every part of the screen reads
// it through `useWorkbook` and is drawn again only when what it read has changed.
//
// Keys, clicks and commands take effect at once and in their order, as if checking an edit
// took no time. A refused edit is taken back with everything that was typed behind it.

import type { ReactNode } from "react";
import { enterCellText, withHalfTypedText } from "../../../workbook/edits/cells/cell-input";
import { cellInputText } from "../../../workbook/edits/cells/cell-input-text";
import { cellName } from "../../../formula/cell-address";
import { areaText } from "../../../formula/cell-area";
import { gridCellReference } from "../../../formula/identifiers";
import type { CutCells } from "../../../workbook/edits/cells/cut-cells";
import { shownCell } from "../../../workbook/edits/cells/merged-cells";
import { cellRange, type SelectedRange } from "../../../workbook/edits/selection/cell-range";
import { moveToShownCell } from "../../../workbook/edits/selection/move-selection";
import type { WorkbookModel, WorksheetModel } from "../../../workbook/model/workbook-model";
import type { CellReader } from "../../../workbook/rules/filter";
import { failureMessage } from "../../failure-message";
import { zezavavRequest } from "../../zezavav-request";
import type { SpreadsheetEditorProps } from "../editor-props";
import { withRoomForNumbers } from "./grid/room-for-numbers";
import { EditQueue, type Edit } from "./edits/edit-queue";
import { type History, redone, undone, withCut, withEdit, withoutCut } from "./edits/history";
import { SheetValues } from "./values/sheet-values";
import { firstView, type WorkbookView } from "./workbook-view";

/** Where the user is. */
export type Place = {
  readonly sheetIndex: number;
  readonly activeCell: string;
  /** One address or two, from any corner. The range box may leave any text here. */
  readonly selection: string;
};

/** What an edit is given beside the model: the place as it was when it was asked for. */
type EditPlace = Place & {
  /** The calculated value of a cell of that worksheet. */
  readonly read: CellReader;
};

export type WorkbookEdit = (model: WorkbookModel, place: EditPlace) => WorkbookModel;

/** Where the user is after an edit. What is missing stays. */
type NextPlace = Partial<Place> | ((model: WorkbookModel) => Partial<Place>);

/** Text that no cell holds yet. */
export type CellEdit = {
  readonly sheetIndex: number;
  readonly address: string;
  readonly text: string;
  /** Where it is typed, and so who has the keyboard. */
  readonly origin: "cell" | "formula";
};

/** What the grid does for the others while it is shown. */
type Grid = {
  /** False in a tab that is hidden now. */
  isShown(): boolean;
  focus(): void;
  scrollCellIntoView(address: string): void;
};

const readOnly = "This workbook is preserved read-only.";

export class OpenWorkbook {
  /** Set by the grid while it is on the page. */
  grid: Grid | null = null;
  #props: SpreadsheetEditorProps;
  readonly #queue: EditQueue;
  /** All models that the window has been given or has given. */
  readonly #known = new WeakSet<object>();
  #place: Place = { sheetIndex: 0, activeCell: "A1", selection: "A1" };
  #cellEdit: CellEdit | null = null;
  #entered: { address: string; place: Place } | undefined; // the place after the latest entry
  #refusedEntry: CellEdit | null = null; // the latest
  #draftedEdit: WorkbookEdit | null = null;
  #view = firstView;
  #values: SheetValues | undefined;
  #dragAnchor: string | null = null;
  #lastFailure: unknown;
  readonly #listeners = new Set<() => void>();

  constructor(props: SpreadsheetEditorProps) {
    this.#props = props;
    const model = props.session.model as WorkbookModel;
    this.#known.add(model);
    this.#queue = new EditQueue(model, {
      check: (edited) => this.#check(edited),
      onAccept: (edited) => {
        this.#known.add(edited);
        this.#props.onChange(edited);
      },
      onChange: () => this.#stayOnShownCell(),
    });
  }

  // --- What the parts read ------------------------------------------------------

  /** What the window gave last: the file's record and its actions. */
  get props(): SpreadsheetEditorProps {
    return this.#props;
  }

  /** The window may still hold an older model than the editor. Only a foreign one is taken. */
  set props(props: SpreadsheetEditorProps) {
    if (props === this.#props) return;
    this.#props = props;
    const model = props.session.model as WorkbookModel;
    if (this.#known.has(model)) this.#tell();
    else {
      this.#known.add(model);
      this.#queue.replace(model);
    }
  }

  /** With all edits, also those whose check is under way. */
  get model(): WorkbookModel {
    return this.#queue.latest.model;
  }

  get isEditable(): boolean {
    return this.#props.session.editable;
  }

  /** Imported workbooks keep the structure of their package. */
  get isStructureEditable(): boolean {
    return this.isEditable && !this.#props.session.imported;
  }

  get canUndo(): boolean {
    return this.isEditable && this.#queue.latest.past.length > 0;
  }

  get canRedo(): boolean {
    return this.isEditable && this.#queue.latest.future.length > 0;
  }

  /** They move when they are pasted. */
  get cut(): CutCells | undefined {
    return this.#queue.latest.cut;
  }

  /** An edit may just have taken the worksheet away on which the user was. */
  get sheetIndex(): number {
    return Math.min(this.#place.sheetIndex, this.model.sheets.length - 1);
  }

  get sheet(): WorksheetModel {
    return this.model.sheets[this.sheetIndex]!;
  }

  get activeCell(): string {
    return this.#place.activeCell;
  }

  /** From its top left to its bottom right, whichever way it was selected. */
  get selection(): string {
    const { selection } = this.#place;
    try {
      const range = cellRange(selection);
      return range.count > 1 ? areaText(range) : cellName(range.start.row, range.start.col);
    } catch {
      return selection;
    }
  }

  /** As it was typed, or from the cell where it began. */
  get selectionText(): string {
    return this.#place.selection;
  }

  /** While the selection's text is no range, it is the active cell. */
  get selectedRange(): SelectedRange {
    try {
      return cellRange(this.selection);
    } catch {
      return cellRange(this.activeCell);
    }
  }

  /** The top left one of the selection, wherever that began. Whatever is pasted begins here. */
  get firstCell(): string {
    const { start } = this.selectedRange;
    return cellName(start.row, start.col);
  }

  /** What the cells of the active worksheet show. */
  get values(): SheetValues {
    const { model, sheetIndex } = this;
    const { session } = this.#props;
    const known = this.#values;
    if (known?.isFor(model, sheetIndex, session)) return known;
    return (this.#values = new SheetValues(model, sheetIndex, session, known));
  }

  /** The text being typed into a cell. */
  get cellEdit(): CellEdit | null {
    return this.#cellEdit;
  }

  get view(): WorkbookView {
    return this.#view;
  }

  readonly subscribe = (listener: () => void) => {
    this.#listeners.add(listener);
    return () => void this.#listeners.delete(listener);
  };

  // --- Edits --------------------------------------------------------------------

  /** Makes an edit behind the pending cell edit. A refusal is reported. */
  async queueEdit(edit: WorkbookEdit, next?: NextPlace): Promise<void> {
    await this.submitEdit(edit, next).catch(() => {});
  }

  /** The same for dialogs that stay open with their own message: it fails, too. */
  async submitEdit(edit: WorkbookEdit, next?: NextPlace): Promise<void> {
    await this.#reporting(() => this.applyEdit(edit, next));
  }

  /** The same for dialogs that alone show the failure. */
  async applyEdit(edit: WorkbookEdit, next?: NextPlace): Promise<void> {
    void this.#enterCellEdit();
    const place = this.#placeNow;
    return this.#makeEdit((model) => edit(model, this.#editPlace(place)), { next });
  }

  /** The cells stay until an edit moves them. `edits/cut-cells` knows the clipboard's side. */
  setCut(cut: CutCells | null) {
    const { model } = this;
    const change = (history: History) => {
      if (!cut) return withoutCut(history);
      // What was cut behind an edit that is refused may stand elsewhere now.
      return history.model === model ? withCut(history, cut) : history;
    };
    this.#queue.add({ change, needsCheck: false }).catch(() => {}); // it fell with an entry
  }

  /** What is still being written in a dialog. The recovery draft holds it as if it were made. */
  draftEdit(edit: WorkbookEdit | null) {
    this.#draftedEdit = edit;
    this.#tellUnfinished();
  }

  readonly undo = () => this.#travel(undone);
  readonly redo = () => this.#travel(redone);

  /**
   * Brings the text being typed into its cell; keys and clicks go on at once. False when the
   * text is refused right away: then it stays in its editor, which keeps the keyboard.
   */
  leaveCellEdit(): boolean {
    try {
      void this.#enterCellEdit();
      return true;
    } catch (failure) {
      this.report(failure);
      return false;
    }
  }

  /** Settles when the window's model has everything that was typed before. */
  readonly flush = async () => {
    const entered = this.#enterCellEdit();
    await this.#queue.settled();
    await entered;
    // A refused text is back in its editor, and is refused again. Any other was begun since,
    // and entering half of it would break it off.
    if (this.#cellEdit === this.#refusedEntry) await this.#enterCellEdit();
  };

  // --- The cell being edited ------------------------------------------------------

  /** Starts typing into a cell, or goes on with it. */
  beginCellEdit(text: string, address = this.activeCell, origin: CellEdit["origin"] = "cell") {
    if (!this.isEditable) return;
    this.#cellEdit = { sheetIndex: this.sheetIndex, address, text, origin };
    this.#tellUnfinished();
    this.#tell();
  }

  /** The text with which a cell is opened: typed again, it gives the same content. */
  inputText(): string {
    return cellInputText(this.sheet.cells[this.activeCell], this.model);
  }

  cancelCellEdit() {
    this.#forgetFailure();
    this.#cellEdit = null;
    this.#tellUnfinished();
    this.#tell();
    this.focusGrid();
  }

  // --- Moving around ----------------------------------------------------------------

  /**
   * Merged cells are selected by their first one. Extended, the selection goes from the active
   * cell, where it began, to the address.
   */
  selectCell(address: string, extend = false) {
    const target = shownCell(this.sheet.merges, address);
    if (extend && target !== this.activeCell)
      this.#setPlace({ selection: `${this.activeCell}:${target}` });
    else this.#setPlace({ activeCell: target, selection: target });
  }

  /** The active cell stays where it is, unless it is given. The text may still be half typed. */
  selectRange(selection: string, activeCell = this.activeCell) {
    this.#setPlace({ selection, activeCell });
  }

  /** Moves as an arrow key, Enter or Tab does. */
  moveSelection(key: string, extend = false) {
    const { sheet, activeCell, values } = this;
    const from = extend ? this.#selectionEnd : activeCell;
    const target = moveToShownCell(sheet, from, key, values.value);
    this.selectCell(target, extend);
    this.scrollCellIntoView(target);
  }

  /** Brings the text being typed into its cell and moves on, unless it is refused right away. */
  enterAndMove(key: string, extend: boolean): boolean {
    const address = this.#cellEdit?.address;
    if (!this.leaveCellEdit()) return false;
    this.moveSelection(key, extend);
    if (address) this.#entered = { address, place: this.#place };
    this.#tell();
    return true;
  }

  /** The cell that Enter or Tab has just left, until the selection changes again. */
  get enteredCell(): string | undefined {
    return this.#entered?.place === this.#place ? this.#entered.address : undefined;
  }

  /** The corner that moves while a selection is extended. */
  get #selectionEnd(): string {
    const [first, last = first] = this.#place.selection.split(":");
    return first === this.activeCell && gridCellReference(last!) ? last! : this.activeCell;
  }

  /** Goes to a place of the workbook. What is missing stays. */
  goTo(place: Partial<Place>) {
    if (!this.leaveCellEdit()) return;
    this.#setPlace(place);
    this.scrollCellIntoView(this.activeCell);
  }

  /** Shows a worksheet from its top left. */
  showSheet(sheetIndex: number) {
    this.goTo({ sheetIndex, activeCell: "A1", selection: "A1" });
  }

  scrollCellIntoView(address: string) {
    this.grid?.scrollCellIntoView(address);
  }

  focusGrid() {
    this.grid?.focus();
  }

  // --- The pointer in the grid --------------------------------------------------------

  /** The button goes down on a cell. */
  pressCell(address: string, extend = false) {
    if (!this.leaveCellEdit()) return;
    this.#dragAnchor = extend ? this.activeCell : address;
    this.selectCell(address, extend);
    this.focusGrid();
  }

  /** The pointer comes to a cell with its button held. */
  dragTo(address: string) {
    const anchor = this.#dragAnchor;
    if (anchor) this.selectRange(anchor === address ? anchor : `${anchor}:${address}`);
  }

  /** The button goes up, anywhere. */
  readonly releasePointer = () => {
    this.#dragAnchor = null;
  };

  /** A double click. */
  openCell(address: string) {
    if (!this.leaveCellEdit()) return;
    this.selectCell(address);
    this.beginCellEdit(this.inputText());
  }

  // --- The screen around ----------------------------------------------------------------

  setView(changes: Partial<WorkbookView>) {
    this.#view = { ...this.#view, ...changes };
    this.#tell();
  }

  /**
   * Replaces the open dialog. Null closes it. What is being typed goes into its cell first:
   * if it is refused, nothing opens. A function makes the dialog once that is done.
   */
  showDialog(dialog: ReactNode | (() => ReactNode)) {
    if (dialog && this.#cellEdit) {
      if (!this.leaveCellEdit()) return;
      // The editor that had the keyboard is gone when the dialog closes.
      this.focusGrid();
    }
    this.setView({ dialog: typeof dialog === "function" ? dialog() : dialog });
  }

  /** Shows a message in the window's notice line: once for a failure that several edits share. */
  report(failure: unknown) {
    if (failure instanceof Error && failure === this.#lastFailure) return;
    this.#lastFailure = failure;
    this.#props.report(typeof failure === "string" ? failure : failureMessage(failure));
  }

  // --- Within ------------------------------------------------------------------------------

  /** What was refused has been put right or given up, so the notice line may not say it still. */
  #forgetFailure() {
    if (!this.#lastFailure) return;
    this.#lastFailure = undefined;
    this.#props.report("");
  }

  #tell() {
    for (const listener of this.#listeners) listener();
  }

  get #placeNow(): Place {
    const { sheetIndex, activeCell, selection } = this;
    return { sheetIndex, activeCell, selection };
  }

  #setPlace(changes: Partial<Place>) {
    this.#place = { ...this.#place, sheetIndex: this.sheetIndex, ...changes };
    this.#stayOnShownCell();
  }

  /** Another worksheet would else appear where the one before was scrolled to. */
  #showPlace(place: Partial<Place>) {
    this.#setPlace(place);
    if (place.activeCell) this.scrollCellIntoView(this.activeCell);
  }

  /**
   * An edit may take the user's worksheet away, and when that comes back, the user is no
   * longer there. Or it merges the active cell into another, which then shows in its place.
   */
  #stayOnShownCell() {
    const { sheetIndex } = this;
    const activeCell = shownCell(this.sheet.merges, this.activeCell);
    if (sheetIndex !== this.#place.sheetIndex || activeCell !== this.activeCell)
      this.#place = { ...this.#place, sheetIndex, activeCell };
    this.#tell();
  }

  async #check(model: WorkbookModel) {
    await zezavavRequest("validate", { id: this.#props.session.id, model });
  }

  async #travel(change: Edit["change"]): Promise<void> {
    await this.#reporting(async () => {
      if (!this.isEditable) return;
      void this.#enterCellEdit();
      const { sheets } = this.model;
      const done = this.#queue.add({ change, needsCheck: false });
      this.#forgetFailure();
      if (change === undone) this.#showSheetThatIsBack(sheets);
      await done;
    }).catch(() => {});
  }

  /** Nobody would see that undo brought a deleted worksheet back. */
  #showSheetThatIsBack(before: readonly WorksheetModel[]) {
    const { sheets } = this.model;
    if (sheets.length <= before.length) return;
    const known = new Set(before.map(({ name }) => name));
    const sheetIndex = sheets.findIndex(({ name }) => !known.has(name));
    if (sheetIndex >= 0) this.#showPlace({ sheetIndex, activeCell: "A1", selection: "A1" });
  }

  /** Throws when the edit can't be made; the promise fails when it is refused. */
  #makeEdit(
    edit: (model: WorkbookModel) => WorkbookModel,
    { next, entry }: { next?: NextPlace | undefined; entry?: CellEdit } = {},
  ): Promise<void> {
    if (!this.isEditable) throw new Error(readOnly);
    const before = this.#place;
    let after = before;
    const done = this.#queue.add({
      change: (history) => withEdit(history, edit),
      needsCheck: true,
      isEntry: entry !== undefined,
      onRefused: () => {
        if (entry) this.#reopen(entry);
        else if (this.#place === after) this.#place = before;
      },
    });
    this.#forgetFailure();
    if (next) this.#showPlace(typeof next === "function" ? next(this.model) : next);
    after = this.#place;
    return done;
  }

  #editPlace(place: Place): EditPlace {
    let values: SheetValues | undefined;
    const read = (address: string) =>
      (values ??=
        place.sheetIndex === this.sheetIndex
          ? this.values
          : new SheetValues(this.model, place.sheetIndex, this.#props.session)).value(address);
    return { ...place, read };
  }

  /** Throws when a rule of the worksheet refuses the text, which then stays in its editor. */
  #enterCellEdit(): Promise<void> {
    const entry = this.#cellEdit;
    if (!entry) return Promise.resolve();
    const { sheetIndex, address, text } = entry;
    if (text === this.#storedText(entry)) {
      this.#cellEdit = null;
      this.#tellUnfinished();
      this.#tell();
      return Promise.resolve();
    }
    const enter = (model: WorkbookModel) =>
      withRoomForNumbers(enterCellText(model, sheetIndex, address, text), sheetIndex, [address]);
    const done = this.#makeEdit(enter, { entry });
    // Until its check is over, only the draft of the typed text has it.
    done.catch((failure: unknown) => this.report(failure)).finally(() => this.#tellUnfinished());
    this.#cellEdit = null;
    this.#tell();
    return done;
  }

  /** The recovery draft holds what is being typed as if it had been entered. */
  #tellUnfinished() {
    const entry = this.#cellEdit;
    const isTyped = entry !== null && entry.text !== this.#storedText(entry);
    this.#props.onUnfinished(isTyped || this.#draftedEdit ? () => this.#modelWithInput() : null);
  }

  #modelWithInput(): WorkbookModel {
    const { model } = this;
    if (this.#draftedEdit) return this.#draftedEdit(model, this.#editPlace(this.#placeNow));
    if (!this.#cellEdit) return model;
    const { sheetIndex, address, text } = this.#cellEdit;
    return withHalfTypedText(model, sheetIndex, address, text);
  }

  #storedText({ sheetIndex, address }: CellEdit): string {
    return cellInputText(this.model.sheets[sheetIndex]?.cells[address], this.model);
  }

  /** Nothing typed behind a refused text is kept: it belonged after it. */
  #reopen(entry: CellEdit) {
    const { sheetIndex, address } = entry;
    if (!this.model.sheets[sheetIndex]) return; // its worksheet was refused, too
    this.#cellEdit = this.#refusedEntry = { ...entry, origin: "cell" };
    this.#place = { sheetIndex, activeCell: address, selection: address };
    this.scrollCellIntoView(address);
  }

  async #reporting(action: () => Promise<void>): Promise<void> {
    try {
      await action();
    } catch (failure) {
      this.report(failure);
      throw failure;
    }
  }
}
