// Edits take effect at once, one after the other, and are checked behind the user's back:
// a workbook that can't be saved is never accepted. When the check refuses an edit, it is
// taken back, and those made behind it are made anew on what was there before. Only what
// came behind a typed entry falls with it, because its text goes back into its editor and
// whatever was typed behind belonged after it.

import type { WorkbookModel } from "../../../../workbook/model/workbook-model";
import type { History } from "./history";

export type Edit = {
  /** Made anew when an edit before it was refused. Throws where it can't be made. */
  change: (history: History) => History;
  /** Undo and redo lead to models that were accepted before, and cutting stays with one. */
  needsCheck: boolean;
  /** What is behind it falls with it. */
  isEntry?: boolean;
  /** Called after the edit was taken back, and before anyone is told. */
  onRefused?: () => void;
};

type Step = {
  edit: Edit;
  result: History;
  accept: () => void;
  refuse: (failure: unknown) => void;
};

type Surroundings = {
  check: (model: WorkbookModel) => Promise<unknown>;
  /** Takes each accepted model, in order. */
  onAccept: (model: WorkbookModel) => void;
  /** The latest history is another one now. */
  onChange: () => void;
};

export class EditQueue {
  #accepted: History;
  #steps: Step[] = []; // made, and not yet accepted
  #checking = Promise.resolve();
  #isChecking = false;

  constructor(
    model: WorkbookModel,
    private readonly surroundings: Surroundings,
  ) {
    this.#accepted = { model, past: [], future: [] };
  }

  /** With all edits, also those whose check is under way. */
  get latest(): History {
    return this.#steps.at(-1)?.result ?? this.#accepted;
  }

  /** Throws at once when the edit can't be made. The promise settles with the check. */
  add(edit: Edit): Promise<void> {
    const before = this.latest;
    const result = edit.change(before);
    if (result === before) return Promise.resolve();
    return new Promise((accept, refuse) => {
      this.#steps.push({ edit, result, accept, refuse });
      this.surroundings.onChange();
      this.#checkSteps();
    });
  }

  /** Waits until every edit has its answer. */
  async settled(): Promise<void> {
    await this.#checking;
  }

  /** Takes a model that was made elsewhere, in place of the accepted one. */
  replace(model: WorkbookModel) {
    const { past, future } = this.#accepted;
    this.#accepted = { model, past, future };
    this.#remake(this.#steps);
    this.surroundings.onChange();
  }

  #checkSteps() {
    if (this.#isChecking) return;
    this.#isChecking = true;
    this.#checking = this.#checkInOrder();
  }

  async #checkInOrder() {
    for (let step = this.#steps[0]; step; step = this.#steps[0]) {
      const { result } = step;
      const failure = step.edit.needsCheck && (await this.#problemOf(result.model));
      // Meanwhile the step may have been made anew on another model, or dropped.
      if (this.#steps[0] !== step || step.result !== result) continue;
      if (failure) this.#refuse(step, failure.reason);
      else this.#accept(step);
    }
    this.#isChecking = false;
  }

  async #problemOf(model: WorkbookModel): Promise<{ reason: unknown } | undefined> {
    try {
      await this.surroundings.check(model);
      return undefined;
    } catch (reason) {
      return { reason };
    }
  }

  #accept(step: Step) {
    this.#steps.shift();
    const { model } = this.#accepted;
    this.#accepted = step.result;
    // Cutting cells changes nothing yet.
    if (step.result.model !== model) this.surroundings.onAccept(step.result.model);
    step.accept();
  }

  #refuse(step: Step, failure: unknown) {
    const [, ...behind] = this.#steps;
    this.#steps = [];
    this.#fall([step, ...(step.edit.isEntry ? behind : [])], failure);
    if (!step.edit.isEntry) this.#remake(behind);
    this.surroundings.onChange();
  }

  #remake(steps: readonly Step[]) {
    this.#steps = [];
    for (const [index, step] of steps.entries())
      try {
        step.result = step.edit.change(this.latest);
        this.#steps.push(step);
      } catch (failure) {
        if (step.edit.isEntry) return this.#fall(steps.slice(index), failure);
        this.#fall([step], failure);
      }
  }

  #fall(steps: readonly Step[], failure: unknown) {
    for (const { refuse } of steps) refuse(failure);
    steps[0]?.edit.onRefused?.();
  }
}
