// A display for tests that open real windows. Where there is none, as on a server, one
// without a screen is started, with a window manager if it is installed.

import { spawn, type ChildProcess } from "node:child_process";
import { once } from "node:events";
import type { Readable } from "node:stream";
import { findProgram } from "../find-program";

export type Display = { end(): void };

/** Sets `DISPLAY` for this process and what it starts. */
export async function provideDisplay(): Promise<Display> {
  if (process.env.DISPLAY) return { end() {} };
  return startDisplay("1600x1000", { manager: "openbox" });
}

/** One of our own, whatever there is. */
export async function startDisplay(
  size: string,
  { manager }: { manager?: string } = {},
): Promise<Display> {
  const before = process.env.DISPLAY;
  const server = spawn("Xvfb", ["-displayfd", "3", "-screen", "0", `${size}x24`, "-noreset"], {
    stdio: ["ignore", "ignore", "ignore", "pipe"],
  });
  const started = [server];
  const number = await Promise.race([
    once(server.stdio[3] as Readable, "data"),
    once(server, "error").then(([error]) => Promise.reject(error)),
  ]);
  process.env.DISPLAY = `:${String(number).trim()}`;
  if (manager && findProgram([manager])) started.push(spawn(manager, { stdio: "ignore" }));
  return {
    end() {
      if (before === undefined) delete process.env.DISPLAY;
      else process.env.DISPLAY = before;
      for (const child of started.reverse()) end(child);
    },
  };
}

function end(child: ChildProcess) {
  child.removeAllListeners();
  // One that is asked to end removes its socket, even when a new server has just taken its number.
  child.kill("SIGKILL");
}
