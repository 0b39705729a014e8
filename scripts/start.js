// `npm start`: everything that a fresh machine needs, then the application.
// Runs in plain Node, before any package exists.

import { spawn } from "node:child_process";
import path from "node:path";
import { installPackages } from "./installation.js";
import { isBuilt } from "./sources.js";

const calledFrom = process.env.INIT_CWD ?? process.cwd();
process.chdir(path.resolve(import.meta.dirname, ".."));

const hasDisplay = process.env.DISPLAY || process.env.WAYLAND_DISPLAY;
if (process.platform === "linux" && !hasDisplay) {
  console.error("Tamwick Zezavav needs a display. Start it from a desktop session.");
  process.exit(1);
}

installPackages();
if (!isBuilt()) {
  console.log("Preparing the application…");
  const { build } = await import("./build.js");
  await build();
}
const { provideSystemPrograms } = await import("./provide-system-programs.js");
await provideSystemPrograms();

// An empty one counts as none, but Node would be without a language.
if (!process.env.LC_ALL) delete process.env.LC_ALL;
const application = spawn(
  process.execPath,
  ["--enable-source-maps", path.resolve("build/main.js"), ...process.argv.slice(2)],
  { stdio: "inherit", cwd: calledFrom },
);
// The terminal sends Ctrl+C to both; the application ends in its own time.
for (const signal of ["SIGINT", "SIGTERM", "SIGHUP"])
  process.on(signal, () => signal === "SIGINT" || application.kill(signal));
application.on("exit", (code) => process.exit(code ?? 1));
