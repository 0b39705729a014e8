// Runs a program that shows one dialog, and tells an answer from a failure: a dialog
// that never stood must not count as "Cancel".

import { spawn, type ChildProcess } from "node:child_process";
import type { AppWindow } from "../shell";
import { keepAbove } from "../x11/system-window";

export type DialogOutcome = {
  code: number;
  output: string;
};

export class DialogFailed extends Error {
  constructor(reason: string) {
    super(`A dialog could not be shown, so nothing was changed. ${reason}`);
  }
}

/** What programs complain of when they lose the display, or never had one. */
const noDisplay = /(open|connect to|from) display|compositor/i;

type Surroundings = {
  /** The dialog stays above it. */
  window?: AppWindow | undefined;
  environment?: NodeJS.ProcessEnv;
  /** Codes up to this one are answers. */
  lastAnswer?: number;
};

const standing = new Set<ChildProcess>();

export function closeDialogs() {
  for (const dialog of standing) dialog.kill();
}

export function runDialog(
  program: string,
  options: string[],
  { window, environment, lastAnswer = 1 }: Surroundings,
): Promise<DialogOutcome> {
  return new Promise((resolve, reject) => {
    const child = spawn(program, options, {
      stdio: ["ignore", "pipe", "pipe"],
      env: { ...process.env, ...environment },
    });
    standing.add(child);
    if (window && child.pid) void keepAbove(window, child.pid);
    let output = "";
    let complaint = "";
    child.stdout.setEncoding("utf8").on("data", (text) => (output += text));
    child.stderr.setEncoding("utf8").on("data", (text) => (complaint += text));
    child.on("error", () => reject(new DialogFailed(`The program “${program}” is missing.`)));
    child.on("close", (code) => {
      standing.delete(child);
      const isAnswer = code !== null && code <= lastAnswer;
      // Without a display zenity ends as if the person had cancelled.
      if (isAnswer && (output || !noDisplay.test(complaint)))
        resolve({ code, output: output.replace(/\n$/, "") });
      else reject(new DialogFailed(complaint.trim() || `The program “${program}” failed.`));
    });
  });
}
