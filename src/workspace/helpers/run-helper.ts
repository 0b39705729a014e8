// Runs one helper. It proves what it is about to do, prints "READY" and waits. Until then
// its caller watches over everything that only the application knows, such as open files;
// when nothing stands against it, the helper gets its "COMMIT". In any other case it hears
// the end of its input, and changes nothing.

import { execFile } from "node:child_process";
import type { Check } from "../../core/services/workspace";
import type { HelperCommand } from "./helper-command";

const timeBetweenChecks = 100; // ms
const longestRun = 120_000;
const longestOutput = 65_536; // characters, and bytes of each stream

export type HelperGuard = {
  /** Throws when the change must not happen. Run again and again until the commit. */
  assertCurrent: Check;
  /** What takes too long for that: run once, when the helper is ready. */
  assertReady?: Check | undefined;
};

export type RunHelper = (
  command: HelperCommand,
  guard: HelperGuard & {
    /** Milliseconds that the helper may take beyond the usual time. */
    extraTime?: number;
  },
) => Promise<{ stdout: string; stderr: string }>;

/** A failure carries what the helper had printed as `stdout`. */
export const executeRetirement: RunHelper = (
  { command, args },
  { assertCurrent, assertReady, extraTime = 0 },
) =>
  new Promise((resolve, reject) => {
    let output = "";
    let stopped: { reason: unknown } | undefined;
    let phase: "working" | "ready" | "committed" = "working";
    let isChecking = false;

    const settings = {
      encoding: "utf8",
      timeout: longestRun + extraTime,
      maxBuffer: longestOutput,
      windowsHide: true,
    } as const;
    const helper = execFile(command, args, settings, (failure, stdout, stderr) => {
      clearInterval(timer);
      const result = { stdout: withoutReady(stdout), stderr };
      const reason =
        stopped?.reason ??
        failure ??
        (phase !== "committed" &&
          new Error("Verified retirement did not request commit permission."));
      if (reason) reject(Object.assign(reason, result));
      else resolve(result);
    });
    const input = helper.stdin!;

    function stop(reason: unknown) {
      if (phase === "committed") return;
      stopped ??= { reason };
      input.end();
    }

    async function watch() {
      if (isChecking || phase !== "working") return;
      isChecking = true;
      await Promise.resolve().then(assertCurrent).catch(stop);
      isChecking = false;
    }

    async function commit() {
      phase = "ready";
      try {
        await assertReady?.();
        await assertCurrent();
      } catch (error) {
        stop(error);
      }
      if (stopped) return;
      phase = "committed";
      input.end("COMMIT\n");
    }

    const timer = setInterval(() => void watch(), timeBetweenChecks).unref();
    input.on("error", stop);
    helper.stdout!.on("data", (text: string) => {
      output += text;
      if (output.length > longestOutput) stop(new Error("Invalid retirement response."));
      else if (phase === "working" && !stopped && isReady.test(output)) void commit();
    });
  });

const isReady = /^READY\r?\n/;

function withoutReady(output: string): string {
  return output.replace(isReady, "");
}
