// Bundles scripts of `tests` or `src/testing`, to start each in a process of its own.

import path from "node:path";
import { build } from "esbuild";

/** Each with the arguments of Node that start it. Together they take half the time. */
export async function bundledScripts(files) {
  await build({
    entryPoints: files,
    outdir: "build",
    outbase: ".",
    outExtension: { ".js": ".mjs" },
    bundle: true,
    platform: "node",
    format: "esm",
    packages: "external",
    sourcemap: "inline",
    logLevel: "warning",
  });
  return files.map((file) => {
    const program = path.resolve("build", file.replace(/\.ts$/, ".mjs"));
    return [file, ["--enable-source-maps", program]];
  });
}
