import type { LibraryRefusal } from "../transport/media-json";

/** The steps of a run. One that fails holds up no other, unless nobody answers any more. */
export class Steps {
  readonly #failures: unknown[] = [];

  async attempt(step: () => Promise<void>): Promise<void> {
    try {
      await step();
    } catch (error) {
      if (endsRun(error)) throw error;
      this.#failures.push(error);
    }
  }

  /** Throws what failed first. */
  end(): void {
    if (this.#failures.length > 0) throw this.#failures[0];
  }
}

/** No answer came, or the server wants to be left alone: whatever follows would fail alike. */
function endsRun(error: unknown): boolean {
  const { status } = error as LibraryRefusal;
  return status === undefined || [401, 429, 503].includes(status);
}
