// The workbook with what undo and redo lead to. Models share all they have in common,
// so keeping many of them costs little.

import type { WorkbookModel } from "../../../../workbook/model/workbook-model";

export type History = {
  readonly model: WorkbookModel;
  readonly past: readonly WorkbookModel[]; // oldest first
  readonly future: readonly WorkbookModel[]; // the next one last
};

const mostUndone = 50;

export function withEdit({ model, past }: History, edited: WorkbookModel): History {
  return { model: edited, past: [...past, model].slice(-mostUndone), future: [] };
}

/** Gives the same record when there is nothing to undo. */
export function undone(history: History): History {
  const { model, past, future } = history;
  const before = past.at(-1);
  return before ? { model: before, past: past.slice(0, -1), future: [...future, model] } : history;
}

export function redone(history: History): History {
  const { model, past, future } = history;
  const next = future.at(-1);
  return next ? { model: next, past: [...past, model], future: future.slice(0, -1) } : history;
}
