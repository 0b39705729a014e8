// `npm start`: everything that a fresh machine needs, then the application.

import { prepare } from "./preparation.js";

const calledFrom = process.env.INIT_CWD ?? process.cwd();

const hasDisplay = process.env.DISPLAY || process.env.WAYLAND_DISPLAY;
if (process.platform === "linux" && !hasDisplay) {
  console.error("Tamwick Zezavav needs a display. Start it from a desktop session.");
  process.exit(1);
}

prepare();
const { provideSystemPrograms } = await import("./provide-system-programs.js");
await provideSystemPrograms();

process.chdir(calledFrom);
await import("../build/main.js");
