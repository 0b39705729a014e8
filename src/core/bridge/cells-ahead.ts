// The cells of a large workbook go to the page worksheet by worksheet, while the file is
// still read and checked. The answer with the open file then only names them.
//
// They belong to a request that is being answered. When there is none, both sides forget
// what was not named: the file did not open.

import type { DocumentModel } from "../model/document-model";
import { entryNames, knownEntryValues } from "../model/entry-names";

type Cells = Record<string, unknown>;

/** Two lists are written and read in half the time of a record with as many entries. */
export type CellsAhead = {
  number: number;
  addresses: readonly string[];
  records: readonly unknown[];
};
export const cellsAheadMessage = "zezavav:cells-ahead";

type Worksheet = { readonly name: string; readonly cells?: unknown };

/** The main process's side. */
export class SentCells {
  #numbers = new Map<unknown, number>();
  #count = 0;

  constructor(private readonly send: (message: CellsAhead) => void) {}

  add(cells: object): void {
    this.#numbers.set(cells, ++this.#count);
    const addresses = entryNames(cells);
    const records =
      knownEntryValues(cells as Cells) ?? addresses.map((address) => (cells as Cells)[address]);
    this.send({ number: this.#count, addresses, records });
  }

  /** The model with numbers in place of cells that were sent. Each is named once. */
  named(model: DocumentModel): DocumentModel {
    if (this.#numbers.size === 0) return model;
    return withCells(model, (cells) => {
      const number = this.#numbers.get(cells);
      this.#numbers.delete(cells);
      return number ?? cells;
    });
  }

  forget(): void {
    this.#numbers.clear();
  }
}

/** The page's side. */
export class ArrivedCells {
  #cells = new Map<number, object>();

  add({ number, addresses, records }: CellsAhead): void {
    const cells: Cells = {};
    for (let place = 0; place < addresses.length; place++)
      cells[addresses[place]!] = records[place];
    entryNames(cells); // lists the keys now, while the page waits anyway
    this.#cells.set(number, cells);
  }

  /** Messages arrive in their order, so whatever an answer names is there. */
  completed(model: DocumentModel): DocumentModel {
    return withCells(model, (cells) => {
      if (typeof cells !== "number") return cells;
      const arrived = this.#cells.get(cells);
      if (!arrived) throw new Error("This file did not arrive whole. Open it again.");
      return arrived;
    });
  }

  forget(): void {
    this.#cells.clear();
  }
}

function withCells(model: DocumentModel, change: (cells: unknown) => unknown): DocumentModel {
  if (model.kind !== "workbook") return model;
  const sheets = model.sheets.map((sheet: Worksheet) => ({ ...sheet, cells: change(sheet.cells) }));
  return { ...model, sheets };
}
