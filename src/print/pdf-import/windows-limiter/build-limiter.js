// Builds the limiter for Windows and its manifest, which says what is built. Needs Debian's
// gcc-mingw-w64-x86-64.

import { execFileSync } from "node:child_process";
import { createHash } from "node:crypto";
import { readFileSync, writeFileSync } from "node:fs";

process.chdir(import.meta.dirname);
const program = "PdfProcessLimiter.exe";
const memoryBytes = 256 * 1024 * 1024; // as `pdfLimits.memory`, or the importer refuses it

execFileSync(
  "x86_64-w64-mingw32-gcc",
  [
    ...["-municode", "-Wall", "-Wextra", "-Werror", "-Os", "-s", "-static"],
    "-Wl,--no-insert-timestamp", // the same source gives the same program
    `-DMEMORY_BYTES=${memoryBytes}`,
    ...["-o", program, "process-limiter.c"],
  ],
  { stdio: "inherit" },
);
const sha256 = createHash("sha256").update(readFileSync(program)).digest("hex");
const manifest = { version: 1, memoryBytes, sha256 };
writeFileSync("pdf-process-limiter.json", `${JSON.stringify(manifest, null, 2)}\n`);
