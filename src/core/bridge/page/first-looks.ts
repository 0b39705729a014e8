// Large workbooks that can be looked at while they are still being opened. The main process
// doesn't have them yet, so whatever is asked about them waits.

import type { FileRecord } from "../travelled-models";

type Look = { ended: Promise<void>; end(outcome: "open" | "refused"): void };

export class FirstLooks {
  readonly #looks = new Map<unknown, Look>();

  /** Of the file with this id, which may be shown once more before it is open. */
  begin(id: string): void {
    if (this.#looks.has(id)) return;
    let end: Look["end"] = () => {};
    const ended = new Promise<void>((resolve, reject) => {
      end = (outcome) =>
        outcome === "open" ? resolve() : reject(new Error("This document is no longer open."));
    });
    ended.catch(() => {}); // often nobody waits
    this.#looks.set(id, { ended, end });
  }

  end(id: unknown, outcome: "open" | "refused"): void {
    this.#looks.get(id)?.end(outcome);
    this.#looks.delete(id);
  }

  /** Ends with the opening of the file, and fails when it is refused. Others have none. */
  of(file: FileRecord | null): Promise<void> | undefined {
    return this.#looks.get(file?.id)?.ended;
  }
}
