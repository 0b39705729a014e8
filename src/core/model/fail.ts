// Refusals with a status. The sentence is for the person at the screen; the
// status tells callers what kind of refusal it is, as in HTTP: 400 for bad
// input, 413 for input over a limit, 403 for a destination that is refused.

export type StatusError = Error & { status: number };

export function fail(status: number, message: string): never {
  throw Object.assign(new Error(message), { status });
}

export function hasStatus(error: unknown): error is StatusError {
  return typeof (error as Partial<StatusError> | undefined)?.status === "number";
}
