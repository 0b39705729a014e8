// What all objects of one run share, whatever the kind of the file.

import type { VbaOfficeObject } from "../host";
import { vbaLimitError } from "../runtime/values/failures";
import { wholeNumber } from "../runtime/values/numbers";
import type { VbaValue } from "../runtime/values/vba-value";

const mostEdits = 50_000;

export class OfficeRun {
  readonly application: VbaOfficeObject = { tag: "office", kind: "application" };
  readonly creator: VbaValue;
  /** Macros set and read these; they change nothing else. */
  readonly flags = new Map([
    ["screenupdating", true],
    ["displayalerts", true],
    ["enableevents", true],
  ]);
  #changed = 0;

  constructor(
    readonly kind: "workbook" | "document" | "text",
    /** Charges one unit of the run's budget. */
    readonly tick: () => void,
  ) {
    this.creator = wholeNumber("long", kind === "workbook" ? 1_480_803_660 : 1_297_307_460);
  }

  /** Edits so far. A run without any leaves the file as it was. */
  get changed(): number {
    return this.#changed;
  }

  /** Counts edits. Above the limit the run ends. */
  edited(count = 1, sentence = "Macro exceeds the edit limit."): void {
    this.#changed += count;
    if (this.#changed > mostEdits) throw vbaLimitError(sentence);
  }

  /** Counts an edit that ends no run itself. The next one may. */
  editedUnchecked(): void {
    this.#changed++;
  }
}
