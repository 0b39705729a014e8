// When the words of somebody who types are kept: as soon as he pauses, and while he goes on
// without a pause, every five seconds.

// Milliseconds.
const pause = 450;
const longestWait = 5_000;

export class TypingPause {
  readonly #keep: () => void;
  #timer: ReturnType<typeof setTimeout> | undefined;
  /** When the words that are not kept yet have to be. */
  #latest: number | undefined;

  constructor(keep: () => void) {
    this.#keep = keep;
  }

  typed(): void {
    const now = performance.now();
    this.#latest ??= now + longestWait;
    clearTimeout(this.#timer);
    const wait = Math.max(0, Math.min(pause, this.#latest - now));
    this.#timer = setTimeout(() => {
      this.end();
      this.#keep();
    }, wait);
  }

  /** What was typed is kept already, or given up. */
  end(): void {
    clearTimeout(this.#timer);
    this.#latest = undefined;
  }
}
