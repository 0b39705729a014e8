/** The listeners of one event, called in the order in which they came. */
export class Listeners<Value = void> {
  #listeners: ((value: Value) => void)[] = [];
  #waiting: Value[] = [];

  /** With `keepsEarly`, what happens before there is a listener waits for the first one. */
  constructor(readonly keepsEarly = false) {}

  add(listener: (value: Value) => void) {
    this.#listeners.push(listener);
    for (const value of this.#waiting.splice(0)) listener(value);
  }

  /** Answers whether anybody heard it. */
  call(value: Value): boolean {
    if (this.#listeners.length === 0 && this.keepsEarly) this.#waiting.push(value);
    for (const listener of this.#listeners) listener(value);
    return this.#listeners.length > 0;
  }
}
