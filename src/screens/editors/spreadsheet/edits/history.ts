// The workbook with what undo and redo lead to. Models share all they have in common,
// so keeping many of them costs little.

import { type CutCells, editAroundCut } from "../../../../workbook/edits/cells/cut-cells";
import type { WorkbookModel } from "../../../../workbook/model/workbook-model";

/** The workbook at one time, with the cells that then waited to be moved. */
type Moment = { readonly model: WorkbookModel; readonly cut?: CutCells };

export type History = Moment & {
  readonly past: readonly Moment[]; // oldest first
  readonly future: readonly Moment[]; // the next one last
};

const mostUndone = 50;

export function withEdit(history: History, edit: (model: WorkbookModel) => WorkbookModel): History {
  const { model, cut } = history;
  return { ...editAroundCut(model, cut, edit), past: withPresent(history), future: [] };
}

/** Cutting is taken back like any edit, though redo leads on as before: nothing has changed. */
export function withCut(history: History, cut: CutCells): History {
  return { ...history, cut, past: withPresent(history) };
}

/** As if nothing had been cut. */
export function withoutCut({ model, past, future }: History): History {
  const plain = (moments: readonly Moment[]) =>
    moments.flatMap((moment, at) =>
      moment.model === (moments[at + 1]?.model ?? model) ? [] : { model: moment.model },
    );
  return { model, past: plain(past), future: plain(future) };
}

/** Gives the same record when there is nothing to undo. */
export function undone(history: History): History {
  const before = history.past.at(-1);
  if (!before) return history;
  const { past, future } = history;
  return { ...before, past: past.slice(0, -1), future: [...future, present(history)] };
}

export function redone(history: History): History {
  const next = history.future.at(-1);
  if (!next) return history;
  return { ...next, past: withPresent(history), future: history.future.slice(0, -1) };
}

function withPresent(history: History): Moment[] {
  return [...history.past, present(history)].slice(-mostUndone);
}

function present({ model, cut }: History): Moment {
  return { model, ...(cut && { cut }) };
}
