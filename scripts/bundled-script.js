// Bundles a script of `tests` or `src/testing`, to start it in a process of its own.

import path from "node:path";
import { build } from "esbuild";

/** The arguments of Node that start it. */
export async function bundledScript(file) {
  const program = path.resolve("build", `${file}.mjs`);
  await build({
    entryPoints: [file],
    outfile: program,
    bundle: true,
    platform: "node",
    format: "esm",
    packages: "external",
    sourcemap: "inline",
    logLevel: "warning",
  });
  return ["--enable-source-maps", program];
}
