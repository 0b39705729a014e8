// Removes a file of the workspace whose content is safe on the server. Nobody may lose what
// they write to it meanwhile: a file that is in use, or isn't exactly the one that was
// verified, stays.

import { lstatSync, rmdirSync } from "node:fs";
import path from "node:path";
import { entryAt } from "../../core/files/entry-at";
import { quietly } from "../../core/files/quietly";
import { isWorkspacePath } from "../../core/model/workspace-path";
import type { Check } from "../../core/services/workspace";
import { helperAnswer, type HelperAnswer } from "./helper-answer";
import { retirementCommand } from "./helper-command";
import { executeRetirement, type RunHelper } from "./run-helper";

/** Large files take their time to be read. */
const slowestReading = 10_000; // bytes in a millisecond

type RetireOptions = {
  /** Throws when the file must stay. */
  assertCurrent?: Check;
  executeFile?: RunHelper;
  platform?: string;
};

/** `local` is the file as it was verified: its bytes and their SHA-256. */
export async function retireVerifiedFile(
  root: string,
  relative: string,
  local: { size: number; hash: string },
  {
    assertCurrent = () => {},
    executeFile = executeRetirement,
    platform = process.platform,
  }: RetireOptions = {},
): Promise<HelperAnswer> {
  const { size, hash } = local;
  if (
    !isWorkspacePath(relative) ||
    !Number.isSafeInteger(size) ||
    size < 0 ||
    !/^[0-9a-f]{64}$/.test(hash)
  )
    throw new Error("Invalid verified move request; local file retained.");
  const folder = path.resolve(root);
  const status = lstatSync(path.join(folder, relative), { bigint: true, throwIfNoEntry: false });
  if (!status?.isFile() || status.size !== BigInt(size) || status.nlink !== 1n)
    throw new Error("Local file identity changed or has additional links; retained.");
  await assertCurrent();

  const capture = `.tamwick-retire-${crypto.randomUUID()}`;
  const recovery = `${capture}/payload`;
  const command = retirementCommand(
    {
      root: folder,
      relative,
      hash,
      size: `${size}`,
      inode: `${status.ino}`,
      device: `${status.dev}`,
      capture,
      recovery,
    },
    platform,
  );
  if (!command)
    throw new Error(
      "This platform cannot safely finish a verified move; the local copy is retained.",
    );

  let output: string;
  try {
    const extraTime = Math.ceil(size / slowestReading);
    ({ stdout: output } = await executeFile(command, { assertCurrent, extraTime }));
  } catch (error) {
    const { stdout } = error as { stdout?: unknown };
    const isHeld = entryAt(path.join(folder, recovery)) !== undefined;
    const kept = helperAnswer(stdout)?.recovery ?? (isHeld ? recovery : undefined);
    throw new Error(
      kept
        ? `The local file was preserved in ${kept}. Restore this recovery copy before retrying the move.`
        : "The local copy was retained because exclusive file protection or verification did not succeed. Close other editors and retry.",
      { cause: error },
    );
  } finally {
    // Some disks let it go only when the helper has closed the file.
    quietly(() => rmdirSync(path.join(folder, capture)));
  }
  const answer = helperAnswer(output);
  if (!answer)
    throw new Error(
      "Verified move acknowledgment could not be read. Inspect the local file before retrying.",
    );
  if (!answer.removed)
    throw new Error("The local copy was retained because safe file retirement did not complete.");
  return answer;
}
