// How the program that reads a PDF is started: always inside limits that the system holds
// it to. Where there are none, nothing is started.

import path from "node:path";
import { readRegularFile } from "../../core/files/read-regular-file";
import { sha256 } from "../../core/files/sha256";
import { groupName } from "./own-limits";
import { pdfError } from "./pdf-error";
import { pdfLimits } from "./pdf-limits";
import { profileSwitch, workerSwitch } from "./worker-switches";

export type LaunchPlan = {
  command: string;
  args: string[];
  unit?: string; // by which the system knows all that was started, on Linux
};

type PlanOptions = {
  /** The application's own files, as they are built. */
  folder: string;
  profile: string;
};

const largestManifest = 64 * 1024; // bytes
const largestLimiter = 1024 * 1024;

export function pdfLaunchPlan({ folder, profile }: PlanOptions): LaunchPlan {
  const worker = [
    process.execPath,
    "--max-old-space-size=96", // MiB; Node reads its own switches before the program's name
    path.join(folder, "main.js"),
    workerSwitch,
    `${profileSwitch}${profile}`,
  ];
  if (process.platform === "linux") return inScope(worker);
  if (process.platform === "win32")
    return { command: checkedLimiter(folder), args: [String(process.pid), ...worker] };
  throw pdfError("PDF_UNAVAILABLE");
}

function inScope(worker: string[]): LaunchPlan {
  const unit = `${groupName}${crypto.randomUUID()}.scope`;
  const limits = [
    `MemoryMax=${pdfLimits.memory}`,
    "MemorySwapMax=0",
    `TasksMax=${pdfLimits.tasks}`,
  ].flatMap((limit) => ["-p", limit]);
  return {
    command: "/usr/bin/systemd-run",
    args: ["--user", "--scope", "--quiet", `--unit=${unit}`, ...limits, "--", ...worker],
    unit,
  };
}

/** The limiter must be the program that its manifest describes, with our limit built in. */
function checkedLimiter(folder: string): string {
  const limiter = path.join(folder, "PdfProcessLimiter.exe");
  try {
    const manifest = readRegularFile(path.join(folder, "pdf-process-limiter.json"), {
      maxBytes: largestManifest,
    });
    const { version, memoryBytes, sha256: digest } = JSON.parse(manifest.toString());
    const program = readRegularFile(limiter, { maxBytes: largestLimiter });
    if (version === 1 && memoryBytes === pdfLimits.memory && digest === sha256(program))
      return limiter;
  } catch {
    // A limiter that can't be checked is as good as none.
  }
  throw pdfError("PDF_UNAVAILABLE");
}
