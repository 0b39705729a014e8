// Remembers results that can always be worked out again, so that a file full of
// odd codes can't fill the memory.

const mostEntries = 4000;

/** Keeps the latest 4,000 entries; the one stored earliest goes first. */
export class Recent<Value> {
  readonly #entries = new Map<string, Value>();

  get(key: string): Value | undefined {
    return this.#entries.get(key);
  }

  has(key: string): boolean {
    return this.#entries.has(key);
  }

  store(key: string, value: Value): Value {
    if (this.#entries.size >= mostEntries) this.#entries.delete(this.#entries.keys().next().value!);
    this.#entries.set(key, value);
    return value;
  }
}
