// Does long work with pauses, in which the process answers others.

import type { Steps } from "../../core/model/steps";

export async function withPauses<Result>(steps: Steps<Result>): Promise<Result> {
  let step = steps.next();
  while (!step.done) {
    await new Promise((resolve) => setImmediate(resolve));
    step = steps.next();
  }
  return step.value;
}
