// Moves one entry within the workspace, in a way that no other program can turn into
// something else: what moves is the very entry that was looked at, and nothing is ever
// replaced.

import { lstatSync, realpathSync, type BigIntStats } from "node:fs";
import path from "node:path";
import { entryAt } from "../../core/files/entry-at";
import { operationPath } from "../../core/files/operation-path";
import type { Check } from "../../core/services/workspace";
import { entryIdentity } from "../entry-identity";
import { isAtOrBelow } from "../sync-rules";
import { helperAnswer, type HelperAnswer } from "./helper-answer";
import { moveCommand } from "./helper-command";
import { executeRetirement, type HelperGuard, type RunHelper } from "./run-helper";

/**
 * `assertCurrent` is asked repeatedly and should be quick; `assertReady` is asked once, just
 * before the commit.
 */
type MoveOptions = Partial<HelperGuard> & {
  /** Private payloads that the source or the destination may name. */
  privatePayloads?: readonly string[];
  /** From `captureFor`, where the caller wants to know it beforehand. */
  capture?: string | undefined;
  /**
   * When it rejects, the error should carry what was printed as `stdout`: a recovery path is read
   * from there.
   */
  executeFile?: RunHelper;
  platform?: string;
};

type MoveReceipt = HelperAnswer & { path: string };

/**
 * Errors may carry a `code`: WORKSPACE_MOVE_STOPPED, WORKSPACE_MOVE_RECOVERY with the path in
 * `recovery`, or WORKSPACE_MOVE_CHANGED. Refusals before the helper starts get none here.
 */
export type MoveEntry = (
  workspace: string,
  source: string,
  destination: string,
  options?: MoveOptions,
) => Promise<MoveReceipt>;

/**
 * Where the helper will hold an entry between its two places: in a private folder beside it.
 * An entry that lies in such a folder already needs no other one.
 */
export function captureFor(source: string): string | undefined {
  if (source.split("/").some((name) => name.startsWith(".tamwick-fileop-"))) return undefined;
  // "a/b.txt" gives "a/". For "b.txt" the index is -1, so the slice is empty and the private
  // folder lies directly in the workspace.
  const folder = source.slice(0, source.lastIndexOf("/") + 1);
  return `${folder}.tamwick-fileop-${crypto.randomUUID()}/payload`;
}

export const moveWorkspaceEntry: MoveEntry = async (
  workspace,
  source,
  destination,
  {
    assertCurrent = () => {},
    assertReady,
    privatePayloads = [],
    capture = captureFor(source),
    executeFile = executeRetirement,
    platform = process.platform,
  } = {},
) => {
  const root = path.resolve(workspace);
  // Called again for each check, so it works out the paths anew. Numbers are read as bigint
  // because an inode can be larger than a double holds exactly. A missing entry or folder gives
  // undefined, while a missing root throws.
  const look = () => {
    const from = operationPath(root, source, privatePayloads);
    const to = operationPath(root, destination, privatePayloads);
    return {
      to,
      root: lstatSync(root, { bigint: true }),
      entry: lstatSync(from, { bigint: true, throwIfNoEntry: false }),
      folder: lstatSync(path.dirname(to), { bigint: true, throwIfNoEntry: false }),
    };
  };
  const first = look();
  const { entry, folder, to } = first;
  // A folder can't go into itself, such as "a" to "a/b".
  if (isAtOrBelow(destination, source))
    throw new Error("Choose a different destination outside the selected folder.");
  // `lstatSync` doesn't follow links, so a link is refused here, as are sockets and devices.
  if (!entry?.isFile() && !entry?.isDirectory())
    throw new Error("Choose a regular file or folder.");
  if (!folder?.isDirectory()) throw new Error("Choose an existing destination folder.");

  // What the guard refuses has a better sentence than the helper that was stopped.
  let refusal: unknown;
  // The first refusal is kept, and thrown on so that the helper is stopped, too. A check that
  // wasn't given passes.
  const noted = (check: Check | undefined) => async () => {
    try {
      await check?.();
    } catch (error) {
      refusal ??= error;
      throw error;
    }
  };
  const assertSame = noted(async () => {
    // The caller's check may take a while, so the disk is looked at after it, not before.
    await assertCurrent();
    const now = look();
    // Identities are compared, not just paths: another folder put in the same place counts as a
    // change. The root must also be its own real path, with no link in it.
    const isSame =
      isOne(first.root, now.root) &&
      isOne(entry, now.entry) &&
      isOne(folder, now.folder) &&
      realpathSync.native(root) === root;
    if (!isSame) throw new Error("The selected file or folder changed. Your files are preserved.");
  });
  // A refusal at this point costs no process, and reaches the caller as it is.
  await assertSame();

  // For "a/.tamwick-fileop-1/payload", `capture` is ".tamwick-fileop-1" and `recovery` the whole
  // path.
  const command = moveCommand(
    {
      root,
      source,
      destination,
      inode: `${entry.ino}`,
      device: `${entry.dev}`,
      directory: entry.isDirectory(),
      capture: capture ? path.basename(path.dirname(capture)) : null,
      recovery: capture ?? null,
    },
    platform,
  );
  if (!command) throw new Error("Safe local file moves are not supported on this platform.");

  let answer: HelperAnswer | undefined;
  try {
    const { stdout } = await executeFile(command, {
      assertCurrent: assertSame,
      assertReady: noted(assertReady),
    });
    answer = helperAnswer(stdout);
    // Thrown inside the `try`, so that an unreadable answer also leads to the search for a
    // captured entry.
    if (!answer) throw Object.assign(new Error("The helper gave no answer."), { stdout });
  } catch (error) {
    const { stdout } = error as { stdout?: unknown };
    // A helper that was killed says nothing about its capture, so the disk is asked as well.
    const held = capture && entryAt(path.join(root, capture)) ? capture : undefined;
    const stopped = stoppedMove(error, helperAnswer(stdout), held);
    // A refusal is passed on only when nothing is held. Otherwise it would hide where the user's
    // file is now.
    throw refusal && stopped.code === "WORKSPACE_MOVE_STOPPED" ? refusal : stopped;
  }
  if (!answer.moved) throw new Error("The move was not confirmed. Your files are preserved.");
  // The entry at the destination must be the one first looked at, since another program may have
  // changed it after the helper finished.
  if (!isOne(entry, lstatSync(to, { bigint: true, throwIfNoEntry: false })))
    throw Object.assign(
      new Error(
        "The move finished but its destination changed. Refresh the folder before continuing.",
      ),
      { code: "WORKSPACE_MOVE_CHANGED" },
    );
  return { ...answer, path: destination };
};

function isOne(one: BigIntStats, other: BigIntStats | undefined): boolean {
  return other !== undefined && entryIdentity(one) === entryIdentity(other);
}

function stoppedMove(cause: unknown, answer: HelperAnswer | undefined, held: string | undefined) {
  // The helper's own word comes first; null or no answer leaves what was found on the disk.
  const recovery = answer?.recovery ?? held;
  if (recovery)
    return Object.assign(
      new Error("The move was stopped. Your captured file is preserved for recovery."),
      { code: "WORKSPACE_MOVE_RECOVERY", recovery, cause },
    );
  return Object.assign(
    new Error(
      "The move was stopped because the source, destination or access changed. Your files are preserved.",
    ),
    {
      code: "WORKSPACE_MOVE_STOPPED",
      cause: answer?.error ?? "Native move did not complete",
      ...(answer?.nativeCode !== undefined && { nativeCode: answer.nativeCode }),
    },
  );
}
