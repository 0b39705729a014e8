// `npm run build`: makes the bundles. The main process becomes `build/main.js`,
// the pages go to `build/pages`.

import { cpSync, mkdirSync, rmSync, writeFileSync } from "node:fs";
import { build as bundle } from "esbuild";
import { build as bundlePages } from "vite";
import { builtFromFile, sourcesDigest } from "./sources.js";

/** Programs of their own: the file that Node starts, and where it comes from. */
const programs = {
  main: "src/main.ts",
  "system-programs": "src/shell/system-programs.ts",
  "conversion-program": "src/conversions/workbooks/thread/conversion-program.ts",
  "catalog-program": "src/workspace/catalog/catalog-program.ts",
  "vba-worker": "src/vba/project/worker/vba-worker.ts",
};

/** Run in the pages before the pages' own scripts. The main process hands over their text. */
const pageBridges = {
  "application-bridge": "src/core/bridge/page/application-bridge.ts",
  "video-bridge": "src/core/bridge/page/video-bridge.ts",
  "print-bridge": "src/core/bridge/page/print-bridge.ts",
};

/** Lay out pages that are printed. Print jobs hand over their text. */
const printScripts = {
  "paged-print": "src/print/runtime/paged-print.ts",
};

/**
 * Each has a bundle of its own. What they shared would lie in many small files, for which the
 * application's window would wait.
 */
const pages = ["index", "video-window", "print-preview", "paper"];

// The pages' files are read by their addresses, which would end there.
if (/[#?]/.test(process.cwd())) {
  console.error(`“#” and “?” may not be in the path of this folder: ${process.cwd()}`);
  process.exit(1);
}
const builtFrom = sourcesDigest();
rmSync("build/pages", { recursive: true, force: true });
mkdirSync("build", { recursive: true });
await Promise.all([
  bundle({
    entryPoints: programs,
    outdir: "build",
    bundle: true,
    platform: "node",
    format: "esm",
    target: "node20",
    splitting: true,
    chunkNames: "parts/[name]-[hash]",
    // Packages with compiled parts, which can't be bundled.
    external: ["sharp", "@napi-rs/keyring"],
    // Some bundled packages still ask for `require`.
    banner: {
      js: 'import { createRequire as nodeRequire } from "node:module"; const require = nodeRequire(import.meta.url);',
    },
    sourcemap: "linked",
    logLevel: "warning",
  }),
  bundle({
    entryPoints: { ...pageBridges, ...printScripts },
    outdir: "build/bridges",
    bundle: true,
    platform: "browser",
    format: "iife",
    target: "chrome120",
    logLevel: "warning",
  }),
  ...pages.map((name) =>
    bundlePages({
      logLevel: "warn",
      build: { rollupOptions: { input: `src/screens/${name}.html` } },
    }),
  ),
]);
// The tables of Chinese, Japanese and Korean fonts, for the text of PDF files.
cpSync("node_modules/pdfjs-dist/cmaps", "build/cmaps", { recursive: true });
for (const name of ["PdfProcessLimiter.exe", "pdf-process-limiter.json"])
  cpSync(`src/print/pdf-import/windows-limiter/${name}`, `build/${name}`);
writeFileSync(builtFromFile, builtFrom);
