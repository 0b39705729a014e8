// Imports the text of PDF files, one at a time. The application itself never reads such a
// file: a program of its own does, which the system ends when it takes too much.

import { spawn, type ChildProcess, type SpawnOptions } from "node:child_process";
import { once } from "node:events";
import { mkdtempSync } from "node:fs";
import { rm } from "node:fs/promises";
import path from "node:path";
import { makeFolder } from "../../core/files/make-folder";
import type { PdfTextController as Controller } from "../../core/services/printing";
import { pdfLaunchPlan, type LaunchPlan } from "./launch-plan";
import { pdfError } from "./pdf-error";
import { pdfLimits } from "./pdf-limits";
import { validatePdfText, type PdfText } from "./pdf-text";
import { pdfWorkerEnvironment } from "./worker-environment";

type ControllerOptions = {
  /** The application's own files, as they are built. */
  folder: string;
  temporaryRoot: string;
  onChange: (isActive: boolean) => void;
  launch?: Launch;
};

type Launch = (command: string, args: readonly string[], options: SpawnOptions) => ChildProcess;

const longestDiagnostic = 512; // bytes

export class PdfTextController implements Controller {
  readonly #options: ControllerOptions;
  readonly #launch: Launch;
  #running: AbortController | undefined;

  constructor(options: ControllerOptions) {
    this.#options = options;
    this.#launch = options.launch ?? spawn;
  }

  get active(): boolean {
    return this.#running !== undefined;
  }

  cancel(): boolean {
    this.#running?.abort(pdfError("PDF_CANCELLED"));
    return this.active;
  }

  async extract(bytes: Uint8Array): Promise<PdfText> {
    if (this.#running) throw pdfError("PDF_BUSY");
    if (!(bytes instanceof Uint8Array) || bytes.length === 0 || bytes.length > pdfLimits.input)
      throw pdfError("PDF_LIMIT");

    const { folder, temporaryRoot, onChange } = this.#options;
    makeFolder(temporaryRoot);
    const profile = mkdtempSync(path.join(temporaryRoot, "pdf-"));
    const stopping = new AbortController();
    this.#running = stopping;
    try {
      onChange(true);
      const plan = pdfLaunchPlan({ folder, profile });
      return await this.#read(bytes, plan, profile, stopping);
    } finally {
      try {
        await rm(profile, { recursive: true, force: true, maxRetries: 3 });
      } finally {
        this.#running = undefined;
        onChange(false);
      }
    }
  }

  /** `stopping` keeps the first reason that it is given. */
  async #read(bytes: Uint8Array, plan: LaunchPlan, profile: string, stopping: AbortController) {
    const { signal } = stopping;
    signal.throwIfAborted();
    const env = pdfWorkerEnvironment(profile);
    const child = this.#launch(plan.command, plan.args, { env, stdio: "pipe", windowsHide: true });
    const control = (...command: string[]) => {
      if (!plan.unit) return;
      const options = { env, stdio: "ignore" } as const;
      const systemctl = this.#launch(
        "/usr/bin/systemctl",
        ["--user", ...command, plan.unit],
        options,
      );
      systemctl.on("error", () => {}); // where it is missing, so is the unit
    };
    signal.addEventListener("abort", () => {
      child.stdin?.destroy();
      child.kill("SIGKILL");
      control("stop"); // whatever the child has started
    });
    const timer = setTimeout(() => stopping.abort(pdfError("PDF_TIMEOUT")), pdfLimits.timeout);
    try {
      const end = await follow(child, bytes, () => stopping.abort(pdfError("PDF_LIMIT")));
      signal.throwIfAborted();
      return answerOf(end);
    } catch (error) {
      signal.throwIfAborted();
      throw error;
    } finally {
      clearTimeout(timer);
      child.kill("SIGKILL");
      control("reset-failed");
    }
  }
}

type End = {
  status: number | null;
  signal: NodeJS.Signals | null;
  output: string;
  diagnostic: string;
};

/** Gives the child the PDF and waits until it has ended. */
async function follow(child: ChildProcess, bytes: Uint8Array, onTooMuch: () => void): Promise<End> {
  child.on("error", () => {}); // heard below, the first time
  const { stdin, stdout, stderr } = child;
  if (!stdin || !stdout || !stderr) throw pdfError("PDF_UNAVAILABLE"); // too many open files
  const output: Buffer[] = [];
  let outputBytes = 0;
  stdout.on("data", (chunk: Buffer) => {
    outputBytes += chunk.length;
    if (outputBytes <= pdfLimits.output) output.push(chunk);
    else onTooMuch();
  });
  let diagnostic = Buffer.alloc(0);
  stderr.on("data", (chunk: Buffer) => {
    diagnostic = Buffer.concat([diagnostic, chunk]).subarray(0, longestDiagnostic);
  });
  stdin.on("error", () => {}); // it may end before it has read everything
  stdin.end(bytes);
  const [status, signal] = await once(child, "close").catch(() => {
    throw pdfError("PDF_UNAVAILABLE");
  });
  return {
    status,
    signal,
    output: Buffer.concat(output).toString(),
    diagnostic: diagnostic.toString(),
  };
}

function answerOf(end: End): PdfText {
  // The system ends a program that takes too much memory, and Node ends itself.
  if (end.signal === "SIGKILL" || end.signal === "SIGABRT" || end.status === abortStatus)
    throw pdfError("PDF_LIMIT");
  const answer = parsed(end);
  if (end.status !== 0 || answer?.ok !== true) throw pdfError(answer?.code);
  return validatePdfText(answer.value);
}

/** Node's own where there are no signals. */
const abortStatus = 134;

type Answer = { ok?: unknown; value?: unknown; code?: unknown } | null;

function parsed({ status, output, diagnostic }: End): Answer {
  try {
    return JSON.parse(output) as Answer;
  } catch {
    const isUnlimited = diagnostic.includes("PDF_LIMITER_UNAVAILABLE");
    const neverBegan = process.platform === "linux" && status !== 0 && output === "";
    throw pdfError(isUnlimited || neverBegan ? "PDF_UNAVAILABLE" : "PDF_INVALID");
  }
}
