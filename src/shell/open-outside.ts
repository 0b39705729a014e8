// Hands addresses, folders and files to the user's own programs.

import { spawn } from "node:child_process";
import { setTimeout as pause } from "node:timers/promises";

const [program, ...options] =
  process.platform === "win32"
    ? ["rundll32.exe", "url.dll,FileProtocolHandler"] // untried
    : ["xdg-open"];

/** `target` is an address or an absolute path, so it can't be taken for an option. */
export async function openOutside(target: string) {
  const child = spawn(program, [...options, target], { stdio: "ignore", detached: true });
  child.unref();
  const failed = new Promise<never>((_, reject) => {
    const fail = () => reject(new Error("No program on this computer could open this."));
    child.on("error", fail);
    child.on("exit", (code) => code && fail());
  });
  // It may stay as long as the program that it starts.
  const opened = new Promise<void>((resolve) => child.on("exit", (code) => code || resolve()));
  await Promise.race([failed, opened, pause(3000, undefined, { ref: false })]);
  failed.catch(() => {});
}
