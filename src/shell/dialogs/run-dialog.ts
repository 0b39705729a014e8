// Runs a program that shows one dialog, and tells an answer from a failure: a dialog
// that never stood must not count as "Cancel".

import { spawn } from "node:child_process";
import type { AppWindow } from "../shell";
import { keepAbove } from "../x11/system-window";

export type DialogOutcome = {
  /** 0 and 1 only. */
  code: number;
  output: string;
};

export class DialogFailed extends Error {
  constructor(reason: string) {
    super(`A dialog could not be shown, so nothing was changed. ${reason}`);
  }
}

export function runDialog(
  program: string,
  options: string[],
  { environment, window }: { environment?: NodeJS.ProcessEnv; window?: AppWindow | undefined } = {},
): Promise<DialogOutcome> {
  return new Promise((resolve, reject) => {
    const child = spawn(program, options, {
      stdio: ["ignore", "pipe", "pipe"],
      env: { ...process.env, ...environment },
    });
    if (window && child.pid) void keepAbove(window, child.pid);
    let output = "";
    let complaint = "";
    child.stdout.setEncoding("utf8").on("data", (text) => (output += text));
    child.stderr.setEncoding("utf8").on("data", (text) => (complaint += text));
    child.on("error", () => reject(new DialogFailed(`The program “${program}” is missing.`)));
    child.on("close", (code) => {
      // A missing display has the same code as "Cancel".
      if ((code === 0 || code === 1) && !/display|compositor/i.test(complaint))
        resolve({ code, output: output.replace(/\n$/, "") });
      else reject(new DialogFailed(complaint.trim() || `The program “${program}” failed.`));
    });
  });
}
