// When an instance has lost its last reference, its Class_Terminate runs. Only projects
// that have one pay for finding out.

import type { SessionState } from "../session-state";
import type { VbaValue } from "../values/vba-value";

export class VbaLifecycle {
  constructor(readonly session: () => SessionState) {}

  /** Terminates what nobody holds any more, apart from these values. */
  collect(_kept: readonly VbaValue[] = []): void {}

  /** Every value that the session's variables and running code hold. */
  reachable(_extra: readonly VbaValue[] = []): Set<VbaValue> {
    return new Set();
  }

  reset(): void {}
}
