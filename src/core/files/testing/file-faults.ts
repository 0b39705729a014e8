// Lets the file system fail, or the process die, at a chosen step. Each call of
// `node:fs`, and each of an open file of `node:fs/promises`, counts as one step, in the
// order in which the code makes them, so a test can go through all of them and none
// depends on timing.

import fs from "node:fs";
import { syncBuiltinESMExports } from "node:module";

const looks = [
  "accessSync",
  "closeSync",
  "fstatSync",
  "lstatSync",
  "readSync",
  "readdirSync",
] as const;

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

/** What is done with an open file without holding up the process. */
const handleCalls = ["read", "write", "sync"] as const;

type Call = (typeof allCalls)[number] | "open" | (typeof handleCalls)[number];

/** Runs an action with something done before each step, which is given its number, from 1. */
export async function atEachStep<Result>(
  before: (step: number, call: Call, given: readonly unknown[]) => void,
  action: () => Result | Promise<Result>,
  calls: readonly (typeof allCalls)[number][] = allCalls,
): Promise<Result> {
  const originals = calls.map((name) => [name, fs[name]] as const);
  const { open } = fs.promises;
  const opened: fs.promises.FileHandle[] = [];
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
  fs.promises.open = async (...given) => {
    before((step += 1), "open", given);
    const file = await open(...given);
    opened.push(file);
    for (const name of handleCalls) {
      const original = file[name].bind(file) as (...given: unknown[]) => Promise<unknown>;
      const replacement = async (...given: unknown[]) => {
        before((step += 1), name, given);
        return original(...(name === "write" ? halfOfChunk(given) : given));
      };
      Object.assign(file, { [name]: replacement });
    }
    return file;
  };
  syncBuiltinESMExports();
  try {
    return await action();
  } finally {
    fs.promises.open = open;
    // Somebody else may go on with a file that was opened meanwhile.
    for (const file of opened) for (const name of handleCalls) Reflect.deleteProperty(file, name);
    Object.assign(fs, Object.fromEntries(originals));
    syncBuiltinESMExports();
  }
}

/** A system may write less than it was given, and a process can die between two halves. */
function inHalves([file, bytes, start = 0]: unknown[]): unknown[] {
  const left = (bytes as Uint8Array).length - (start as number);
  return [file, bytes, start, left > 8 ? left >> 1 : left];
}

function halfOfChunk([bytes, start, length, ...rest]: unknown[]): unknown[] {
  const left = length as number;
  return [bytes, start, left > 8 ? left >> 1 : left, ...rest];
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
  calls: readonly (typeof allCalls)[number][] = allCalls,
): Promise<number> {
  let steps = 0;
  await atEachStep((step) => (steps = step), action, calls);
  return steps;
}
