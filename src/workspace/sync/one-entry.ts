// What is wrong with one file or folder alone. It waits, and the rest of the cycle goes on.

import { entryAt } from "../../core/files/entry-at";
import { explained } from "../../core/files/explained";
import { isForbidden } from "../../core/files/may-change";
import { safePath } from "../../core/files/safe-path";
import { hasStatus } from "../../core/model/fail";
import type { Check } from "../../core/services/workspace";
import type { RunningCycle } from "./running-cycle";

const code = "SYNC_ONE_ENTRY";

/** The sentence is shown behind the entry's name, and says how it is settled. */
export function aboutOneEntry(sentence: string, cause?: unknown): Error {
  return Object.assign(new Error(sentence, { cause }), { code });
}

export function savedMeanwhile(cause?: unknown): Error {
  return aboutOneEntry(
    "The local file changed while syncing. It was retained, and is compared in the next round.",
    cause,
  );
}

export function isAboutOneEntry(error: unknown): boolean {
  const { code: found, syscall, path } = error as NodeJS.ErrnoException;
  const isOfDisk = syscall !== undefined && path !== undefined && !isDiskFull(error);
  return found === code || found === "FILE_CHANGED" || isOfDisk || isForbidden(error);
}

/** Whether a file failed as people have taken it elsewhere since the scan. The next one finds it there. */
export function hasLeft({ root }: RunningCycle, path: string, failure: unknown): boolean {
  const isMeant = isAboutOneEntry(failure) && !isForbidden(failure);
  return isMeant && !entryAt(safePath(root, path));
}

/** It has no room for other files either. */
export function isDiskFull(error: unknown): boolean {
  return ["ENOSPC", "EDQUOT"].includes((error as NodeJS.ErrnoException).code ?? "");
}

/** What the system refuses to this user waits until that is changed. */
export function inWords(error: unknown): Error {
  const outlook = isForbidden(error)
    ? "Change its access rights, and it is synced again."
    : "Your files remain saved.";
  return explained(error, outlook) as Error;
}

/**
 * Where a file action is refused, that is about its entry alone, unless the cycle has to end. What is
 * done is for the caller to note, also where the cycle has to end by then: nobody else knows of it.
 */
export async function asFileAction(
  cycle: RunningCycle,
  act: (check: Check) => Promise<unknown>,
): Promise<void> {
  cycle.assertLocalCommit();
  try {
    await act(() => cycle.assertLocalCommit());
  } catch (error) {
    cycle.assertLocalCommit();
    const { message } = inWords(error);
    throw isDiskFull(error) ? error : aboutOneEntry(message, error);
  }
}

/** For what ends a cycle: its sentence names the entry that did it. */
export function named(error: unknown, path: string): unknown {
  const { message, ...more } = inWords(error);
  // Without an answer of the server, it isn't about this entry.
  if (!hasStatus(error) || message.includes(path)) return error;
  return Object.assign(new Error(`${path}: ${message}`, { cause: error }), more);
}
