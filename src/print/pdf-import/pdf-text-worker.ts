// The program that reads the text of one PDF: the same executable in another role. It
// reads only within the limits that the system holds it to, and reaches no network. The
// PDF comes on standard input, one JSON text goes to standard output.

import { readFileSync } from "node:fs";
import path from "node:path";
import { Worker } from "node:worker_threads";
import { extractPdfText } from "./extract-pdf-text";
import { ownLimits, type OwnLimits } from "./own-limits";
import { PdfError, pdfError, type PdfErrorCode } from "./pdf-error";
import { pdfLimits } from "./pdf-limits";
import type { PdfText } from "./pdf-text";
import { refuseNetwork } from "./refuse-network";
import { profileSwitch } from "./worker-switches";

type PdfTextResult = ({ ok: true; value: PdfText } | { ok: false; code: PdfErrorCode }) & {
  inputBytes: number;
  inputView: boolean; // the whole input was read
  resources?: Record<string, string>; // what the system says of its limits and their use
};

/** `folder` holds the application's own files, as they are built. */
export async function runPdfTextWorker(args: readonly string[], folder: string): Promise<void> {
  refuseNetwork();
  for (const method of ["log", "info", "warn", "error"] as const) console[method] = () => {};
  const profile = args.find((argument) => argument.startsWith(profileSwitch));
  if (!profile || !path.isAbsolute(profile.slice(profileSwitch.length))) process.exit(1);

  endInTime();
  const result = await readInput(path.join(folder, "cmaps/"));
  process.stdout.write(JSON.stringify(result), () => process.exit(result.ok ? 0 : 1));
}

/**
 * The importer stops this program in time, unless it was killed itself. A thread has to watch,
 * as the reading of a hostile file may never come to an end.
 */
function endInTime() {
  const longest = pdfLimits.timeout + 5_000;
  const watch = `setTimeout(() => process.kill(process.pid, "SIGKILL"), ${longest})`;
  new Worker(watch, { eval: true }).unref();
}

async function readInput(characterMaps: string): Promise<PdfTextResult> {
  const input = { inputBytes: 0, inputView: false };
  let limits: OwnLimits | undefined;
  const outcome = await read().catch((error: unknown) => ({
    ok: false as const,
    code: error instanceof PdfError ? error.code : ("PDF_INVALID" as const),
  }));
  return { ...outcome, ...input, ...(limits && { resources: limits.report() }) };

  async function read() {
    limits = ownLimits((file) => readFileSync(file, "utf8"));
    const blocks: Buffer[] = [];
    for await (const block of process.stdin as AsyncIterable<Buffer>) {
      input.inputBytes += block.length;
      if (input.inputBytes > pdfLimits.input) throw pdfError("PDF_LIMIT");
      blocks.push(block);
    }
    const bytes = Buffer.concat(blocks);
    input.inputView = true;
    return { ok: true as const, value: await extractPdfText(bytes, { characterMaps }) };
  }
}
