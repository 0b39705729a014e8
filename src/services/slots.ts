// Lets a few jobs run at once, while the others wait for their turn in the order they came.

export class Slots {
  readonly #most: number;
  #taken = 0;
  readonly #waiting: (() => void)[] = [];

  constructor(most: number) {
    this.#most = most;
  }

  get waiting(): number {
    return this.#waiting.length;
  }

  async run<Result>(job: () => Promise<Result>): Promise<Result> {
    if (this.#taken === this.#most) await new Promise<void>((go) => this.#waiting.push(go));
    else this.#taken += 1;
    try {
      return await job();
    } finally {
      // The slot goes straight to the next in line.
      const next = this.#waiting.shift();
      if (next) next();
      else this.#taken -= 1;
    }
  }
}
