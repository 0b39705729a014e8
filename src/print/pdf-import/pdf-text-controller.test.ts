// The importer, with programs in place of the one that reads a PDF within limits.

import { spawn } from "node:child_process";
import { readdirSync } from "node:fs";
import { expect, test, vi } from "vitest";
import { scratchFolder } from "../../core/files/testing/scratch-folder";
import { PdfTextController } from "./pdf-text-controller";

/**
 * The importer checks only the size before it starts the reader, so a bare header will do.
 */
const pdf = Buffer.from("%PDF-");
/**
 * Encoded twice: once as the JSON answer, once as a string literal within the script.
 */
const answer = (value: object) => `process.stdout.write(${JSON.stringify(JSON.stringify(value))});`;
/**
 * Keeps the process alive until it is killed.
 */
const never = "setInterval(() => {}, 1000);";

/** `script` runs as the program that reads. */
function importer(script: string) {
  const temporaryRoot = scratchFolder();
  const changes: boolean[] = [];
  const commands: string[] = [];
  const controller = new PdfTextController({
    folder: "",
    temporaryRoot,
    onChange: (isActive) => changes.push(isActive),
    launch(command, args, options) {
      commands.push(`${command} ${args.join(" ")}`);
      // A harmless program stands in, so no real unit is touched; the command is already recorded.
      if (command.endsWith("systemctl")) return spawn("true", [], options);
      // The missing path makes `spawn` emit an error, as a reader that can't be started would.
      return spawn(script ? process.execPath : "/missing", ["-e", script], { ...options, env: {} });
    },
  });
  return { controller, changes, commands, left: () => readdirSync(temporaryRoot) };
}

const onLinux = test.runIf(process.platform === "linux");

// "constructor" is inherited by every object, so it shows that only own codes count. A good answer
// with exit status 1 is still refused. The 5,000,000 bytes exceed 4 MiB while the process lives
// on, so the importer has to kill it.
onLinux.each([
  [`${answer({ ok: false, code: "PDF_PASSWORD" })} process.exitCode = 1`, "PDF_PASSWORD"],
  [`${answer({ ok: false, code: "constructor" })} process.exitCode = 1`, "PDF_INVALID"],
  [`${answer({ ok: true, value: { version: 1, pages: [[" "]] } })}`, "PDF_EMPTY"],
  [
    `${answer({ ok: true, value: { version: 1, pages: [["x"]] } })} process.exitCode = 1`,
    "PDF_INVALID",
  ],
  ["process.stdout.write('{')", "PDF_INVALID"],
  ["process.exitCode = 1", "PDF_UNAVAILABLE"],
  ["console.error('PDF_LIMITER_UNAVAILABLE'); console.log('?')", "PDF_UNAVAILABLE"],
  ["process.kill(process.pid, 'SIGKILL')", "PDF_LIMIT"], // as the system does when memory runs out
  ["process.abort()", "PDF_LIMIT"],
  [`process.stdout.write(Buffer.alloc(5e6)); ${never}`, "PDF_LIMIT"],
  ["", "PDF_UNAVAILABLE"], // it can't be started
])("a reader that does %s ends the import with %s", async (script, code) => {
  const { controller, changes, left } = importer(script);
  await expect(controller.extract(pdf)).rejects.toMatchObject({ code });
  // The rejection arrives after the cleanup, so the profile folder is already gone and `onChange`
  // has reported both states.
  expect([controller.active, changes, left()]).toEqual([false, [true, false], []]);
});

onLinux("one import runs at a time, and can be stopped", async () => {
  const { controller, changes, commands, left } = importer(never);
  expect(controller.cancel()).toBe(false);
  // Not awaited: `extract` marks itself as running and launches before its first wait, so the next
  // call is busy at once.
  const running = controller.extract(pdf);
  await expect(controller.extract(pdf)).rejects.toMatchObject({ code: "PDF_BUSY" });
  expect(controller.cancel()).toBe(true);
  await expect(running).rejects.toThrow("PDF import cancelled.");
  expect([changes, left()]).toEqual([[true, false], []]);
  // The unit's name is random, so it is taken from the start command and must return in the stop
  // command.
  const unit = /--unit=(\S+)/.exec(commands[0]!)![1];
  expect(commands[0]).toContain("-p MemoryMax=268435456 -p MemorySwapMax=0 -p TasksMax=128 -- ");
  expect(commands[1]).toBe(`/usr/bin/systemctl --user stop ${unit}`);
});

onLinux("an import takes 30 seconds at most", async () => {
  // The clock must be faked before `extract` sets its timer. Real timers return before the wait,
  // since the child's end and the cleanup happen in real time.
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  const running = importer(never).controller.extract(pdf);
  vi.advanceTimersByTime(30_000);
  vi.useRealTimers();
  await expect(running).rejects.toThrow("PDF import took too long.");
});
