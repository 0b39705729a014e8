// Long work in steps, so that a process can answer others between them. Whoever can't
// wait does it all at once.

export type Steps<Result> = Generator<undefined, Result>;

export function allAtOnce<Result>(steps: Steps<Result>): Result {
  let step = steps.next();
  while (!step.done) step = steps.next();
  return step.value;
}
