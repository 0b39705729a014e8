import { failureMessage } from "./failure-message";
import type { Report } from "./look/window-notice";

/**
 * Does something for the user. What was told of the last try goes; where this one fails, the
 * message line says why, and null is given.
 */
export async function attempt<Result>(
  report: Report,
  work: () => Result | Promise<Result>,
): Promise<Result | null> {
  report("");
  try {
    return await work();
  } catch (failure) {
    report(failureMessage(failure));
    return null;
  }
}
