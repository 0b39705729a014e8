// A browser that can't show its window ends without a word that we could pass on.
// Mostly the display is missing, which is easy to find out.

import { connect } from "node:net";
import path from "node:path";

export async function explainFailedStart(): Promise<Error> {
  return new Error(
    (await displayAnswers())
      ? "The application window could not be opened. Its browser ended at once."
      : "The display doesn’t answer. Start Tamwick Zezavav from a desktop session.",
  );
}

async function displayAnswers() {
  if (process.platform !== "linux") return true;
  const { WAYLAND_DISPLAY, XDG_RUNTIME_DIR = "", DISPLAY = "" } = process.env;
  if (WAYLAND_DISPLAY && (await connects({ path: path.resolve(XDG_RUNTIME_DIR, WAYLAND_DISPLAY) })))
    return true;
  const [, host, number] = /^(.*):(\d+)/.exec(DISPLAY) ?? [];
  if (number === undefined) return false;
  if (host && host !== "unix") return connects({ host, port: 6000 + Number(number) });
  return connects({ path: `/tmp/.X11-unix/X${number}` });
}

function connects(address: { path: string } | { host: string; port: number }) {
  return new Promise<boolean>((resolve) => {
    const socket = connect(address as { path: string });
    socket.setTimeout(2000, () => socket.destroy());
    socket.on("connect", () => socket.destroy(void resolve(true)));
    socket.on("error", () => resolve(false));
    socket.on("close", () => resolve(false));
  });
}
