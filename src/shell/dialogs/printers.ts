// The printers of a Linux system, through its print service.

import { spawn } from "node:child_process";
import type { PrintJob } from "../shell";

export type Printers = {
  /** Their names. Fails where nothing can tell them. */
  list(): Promise<string[]>;
  print(job: PrintJob, printer: string): Promise<void>;
};

export const cupsPrinters: Printers = {
  async list() {
    return linesOf(await runPrintProgram("lpstat", ["-e"]));
  },
  async print({ title, pdf, paper }, printer) {
    const media =
      typeof paper === "string" ? paper : `Custom.${paper.width / 1000}x${paper.height / 1000}mm`;
    const options = ["-o", `media=${media}`, "-o", "print-scaling=none"];
    await runPrintProgram("lp", ["-d", printer, "-t", title, ...options, "-"], { input: pdf });
  },
};

export const linesOf = (text: string) => text.split(/\r?\n/).filter(Boolean);

type Given = { input?: Uint8Array; environment?: NodeJS.ProcessEnv };

/** Answers what the program says. A failure is thrown with its complaint. */
export function runPrintProgram(
  program: string,
  options: string[],
  { input = new Uint8Array(), environment }: Given = {},
): Promise<string> {
  return new Promise((resolve, reject) => {
    const child = spawn(program, options, {
      env: { ...process.env, ...environment },
      windowsHide: true,
    });
    let output = "";
    let complaint = "";
    child.stdout.setEncoding("utf8").on("data", (text) => (output += text));
    child.stderr.setEncoding("utf8").on("data", (text) => (complaint += text));
    child.on("error", reject);
    child.on("close", (code) =>
      code === 0 ? resolve(output) : reject(new Error(complaint.trim())),
    );
    child.stdin.on("error", () => {}); // the program ended early and says why
    child.stdin.end(input);
  });
}
