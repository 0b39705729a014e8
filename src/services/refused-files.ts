// Of many files that somebody chose together, a bad one holds up none of the others, and is named.

import path from "node:path";
import { explainedRead } from "../core/files/explained";

export class RefusedFiles {
  /** Their names, by what is wrong with them. */
  readonly #names = new Map<string, string[]>();

  add(file: string, error: unknown): void {
    const name = path.basename(file);
    const { message } = explainedRead(error, name) as Error;
    this.#names.set(message, [...(this.#names.get(message) ?? []), `“${name}”`]);
  }

  /** For the user. Empty where there are none. `undone` begins it, such as "Not imported". */
  told(undone: string): string {
    return [...this.#names]
      .map(([why, names]) => `${undone}: ${names.join(", ")}. ${why}`)
      .join(" ");
  }
}
