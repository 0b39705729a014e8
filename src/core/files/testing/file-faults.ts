// Lets the file system fail, or the process die, at a chosen step. Each call of
// `node:fs` counts as one step, in the order in which the code makes them, so a
// test can go through all of them and none depends on timing.

import fs from "node:fs";
import { syncBuiltinESMExports } from "node:module";

const looks = ["closeSync", "fstatSync", "lstatSync", "readSync", "readdirSync"] as const;

/** The steps that change the disk. */
export const changes = [
  "chmodSync",
  "chownSync",
  "fsyncSync",
  "linkSync",
  "mkdirSync",
  "openSync",
  "renameSync",
  "rmSync",
  "rmdirSync",
  "writeSync",
] as const;

const allCalls = [...looks, ...changes];

type Call = (typeof allCalls)[number];

/** Runs an action with something done before each step, which is given its number, from 1. */
export async function atEachStep<Result>(
  before: (step: number, call: Call, given: readonly unknown[]) => void,
  action: () => Result | Promise<Result>,
  calls: readonly Call[] = allCalls,
): Promise<Result> {
  const originals = calls.map((name) => [name, fs[name]] as const);
  let step = 0;
  for (const [name, original] of originals) {
    const replacement = (...given: unknown[]) => {
      step += 1;
      before(step, name, given);
      if (name === "writeSync") given = inHalves(given);
      return (original as (...given: unknown[]) => unknown)(...given);
    };
    Object.assign(fs, { [name]: replacement });
  }
  syncBuiltinESMExports();
  try {
    return await action();
  } finally {
    Object.assign(fs, Object.fromEntries(originals));
    syncBuiltinESMExports();
  }
}

/** A system may write less than it was given, and a process can die between two halves. */
function inHalves([file, bytes, start = 0]: unknown[]): unknown[] {
  const left = (bytes as Uint8Array).length - (start as number);
  return [file, bytes, start, left > 8 ? left >> 1 : left];
}

/** Syncing matters only when the power goes, which no test can try, and takes most of the time. */
export function skipSyncing(): void {
  fs.fsyncSync = () => {};
  syncBuiltinESMExports();
}

export function systemError(code: string): Error {
  return Object.assign(new Error(`${code}: made by a test`), { code, syscall: "write" });
}

/** Fails one step, or with `forGood` that one and all after it, as a killed process would. */
export function failing(at: number, code: string, forGood = false) {
  return (step: number) => {
    if (step === at || (forGood && step > at)) throw systemError(code);
  };
}

/** How many steps an action takes. */
export async function countSteps(
  action: () => unknown,
  calls: readonly Call[] = allCalls,
): Promise<number> {
  let steps = 0;
  await atEachStep((step) => (steps = step), action, calls);
  return steps;
}
