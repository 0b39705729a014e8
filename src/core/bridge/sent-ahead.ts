// A large workbook goes to the page while its file is still read and checked: the cells of
// one worksheet after the other, then all of it, to be looked at. The answer with the open
// file then only names them.
//
// They belong to a request that is being answered. When there is none, both sides forget
// what was not named: the file did not open.

import type { DocumentModel } from "../model/document-model";
import type { DocumentView } from "../model/document-session";
import { entryNames, knownEntryValues } from "../model/entry-names";

type Cells = Record<string, unknown>;

/** Two lists are written and read in half the time of a record with as many entries. */
export type CellsAhead = {
  number: number;
  addresses: readonly string[];
  records: readonly unknown[];
};
export const cellsAheadMessage = "zezavav:cells-ahead";

/** The view's model has numbers in place of cells, and gets one itself. */
export type ViewAhead = { number: number; view: DocumentView };
export const viewAheadMessage = "zezavav:view-ahead";

/** With the id of such a file that did not open after all. */
export const lookEndedMessage = "zezavav:look-ended";

type Worksheet = { readonly name: string; readonly cells?: unknown };

/** The main process's side. */
export class SentAhead {
  #numbers = new Map<unknown, number>(); // of cells and models
  #count = 0;

  constructor(private readonly send: (name: string, message: CellsAhead | ViewAhead) => void) {}

  addCells(cells: object): void {
    const number = this.#add(cells);
    const addresses = entryNames(cells);
    const records =
      knownEntryValues(cells as Cells) ?? addresses.map((address) => (cells as Cells)[address]);
    this.send(cellsAheadMessage, { number, addresses, records });
  }

  addView(view: DocumentView): void {
    const model = withCells(view.model, (cells) => this.#numbers.get(cells) ?? cells);
    this.send(viewAheadMessage, { number: this.#add(view.model), view: { ...view, model } });
  }

  /** The number of a model that was sent, or the model with numbers in place of such cells. */
  named(model: DocumentModel): DocumentModel | number {
    if (this.#numbers.size === 0) return model;
    return this.#take(model) ?? withCells(model, (cells) => this.#take(cells) ?? cells);
  }

  forget(): void {
    this.#numbers.clear();
  }

  #add(sent: object): number {
    this.#numbers.set(sent, ++this.#count);
    return this.#count;
  }

  /** Each is named once. */
  #take(sent: unknown): number | undefined {
    const number = this.#numbers.get(sent);
    this.#numbers.delete(sent);
    return number;
  }
}

/** The page's side. */
export class ArrivedAhead {
  #arrived = new Map<number, object>();

  addCells({ number, addresses, records }: CellsAhead): void {
    const cells: Cells = {};
    for (let place = 0; place < addresses.length; place++)
      cells[addresses[place]!] = records[place];
    entryNames(cells); // lists the keys now, while the page waits anyway
    this.#arrived.set(number, cells);
  }

  addView({ number, view }: ViewAhead): void {
    this.#arrived.set(number, this.completed(view.model));
  }

  completed(model: DocumentModel | number): DocumentModel {
    if (typeof model === "number") return this.#named(model) as DocumentModel;
    return withCells(model, (cells) => (typeof cells === "number" ? this.#named(cells) : cells));
  }

  forget(): void {
    this.#arrived.clear();
  }

  /** Messages arrive in their order, so whatever an answer names is there. */
  #named(number: number): object {
    const arrived = this.#arrived.get(number);
    if (!arrived) throw new Error("This file did not arrive whole. Open it again.");
    return arrived;
  }
}

function withCells(model: DocumentModel, change: (cells: unknown) => unknown): DocumentModel {
  if (model.kind !== "workbook") return model;
  const sheets = model.sheets.map((sheet: Worksheet) => ({ ...sheet, cells: change(sheet.cells) }));
  return { ...model, sheets };
}
