// The credential store as the organizer asks it. Each question may make the system ask the
// user for a password. Whoever has refused is left in peace by all that runs by itself, for
// longer each time; what the user does asks at once.

import { steadyTime } from "../../core/services/steady-time";

const firstPause = 60_000; // ms
const longestPause = 30 * 60_000;

export type Vault = {
  /** A text, or its bytes. */
  seal(text: string | Uint8Array): Promise<Uint8Array>;
  unseal(bytes: Uint8Array): Promise<string>;
};

export class PatientVault implements Vault {
  readonly #vault: Vault;
  #refusal: { reason: Error; until: number } | undefined;
  #pause = firstPause;

  constructor(vault: Vault) {
    this.#vault = vault;
  }

  seal(text: string | Uint8Array): Promise<Uint8Array> {
    return this.#ask(() => this.#vault.seal(text));
  }

  unseal(bytes: Uint8Array): Promise<string> {
    return this.#ask(() => this.#vault.unseal(bytes));
  }

  /** Why nothing that runs by itself should ask now; nothing when it may. */
  get refusal(): Error | undefined {
    return this.#refusal && steadyTime() < this.#refusal.until ? this.#refusal.reason : undefined;
  }

  async #ask<Answer>(question: () => Promise<Answer>): Promise<Answer> {
    try {
      const answer = await question();
      this.#refusal = undefined;
      this.#pause = firstPause;
      return answer;
    } catch (reason) {
      this.#refusal = { reason: reason as Error, until: steadyTime() + this.#pause };
      this.#pause = Math.min(this.#pause * 2, longestPause);
      throw reason;
    }
  }
}
