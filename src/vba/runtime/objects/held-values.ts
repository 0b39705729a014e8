// Which of the many values in a container hold others in turn. Whoever walks from object
// to object asks after every instruction, so the answer lasts until such a value comes or goes.

import { isHolder, type VbaValue } from "../values/vba-value";

export class HeldValues {
  private known: readonly VbaValue[] | undefined;

  /** One value took the place of another. */
  changed(old: VbaValue, value: VbaValue): void {
    if (this.known && (isHolder(old) || isHolder(value))) this.known = undefined;
  }

  forget(): void {
    this.known = undefined;
  }

  /** Each once, where it stands last. */
  among(values: () => readonly VbaValue[]): readonly VbaValue[] {
    return (this.known ??= [...new Set(values().filter(isHolder).toReversed())].toReversed());
  }
}
