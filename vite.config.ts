// Builds the application's pages, and serves them to a plain browser for work on
// the screens: there a fake stands in place of the main process.

import { readFileSync } from "node:fs";
import path from "node:path";
import { defineConfig, type Plugin } from "vite";
import { buildSettings } from "./src/build-settings.ts";
import { officeFontFiles } from "./src/documents/model/font-files.ts";

const root = path.resolve(import.meta.dirname, "src/screens");

/** Must run before the page's own scripts, as the real bridge does. */
const fakeTamwick: Plugin = {
  name: "fake-tamwick",
  apply: "serve",
  transformIndexHtml: {
    order: "pre",
    handler: () => [
      {
        tag: "script",
        attrs: { type: "module", src: "/testing/install-fake-tamwick.ts" },
        injectTo: "head-prepend",
      },
    ],
  },
};

/** Puts the fonts of documents beside the pages, under the names that their styles use. */
const officeFonts: Plugin = {
  name: "office-fonts",
  generateBundle() {
    for (const { file } of officeFontFiles)
      this.emitFile({ type: "asset", fileName: `fonts/${file}`, source: readFont(file) });
  },
  configureServer({ middlewares }) {
    middlewares.use("/fonts", (request, response, next) => {
      const font = officeFontFiles.find(({ file }) => request.url === `/${file}`);
      if (font) response.end(readFont(font.file));
      else next();
    });
  },
};

/**
 * The document editor loads while nobody waits. Where its first line says so, the browser compiles
 * it at once, on another thread, and not function by function while the first document opens.
 */
const compiledAhead: Plugin = {
  name: "compiled-ahead",
  generateBundle(_, files) {
    for (const file of Object.values(files))
      if (file.type === "chunk" && file.name === "document-editor")
        file.code = `//# allFunctionsCalledOnLoad\n${file.code}`;
  },
};

function readFont(file: string): Uint8Array {
  return readFileSync(path.resolve(import.meta.dirname, "assets/fonts/liberation-2.1.5", file));
}

export default defineConfig({
  root,
  base: "./",
  publicDir: false,
  define: { "import.meta.env.MAKER_WEBSITE": JSON.stringify(buildSettings.website) },
  plugins: [fakeTamwick, officeFonts, compiledAhead],
  build: {
    outDir: path.resolve(import.meta.dirname, "build/pages"),
    emptyOutDir: false, // `scripts/build.js` fills it page by page
    target: "chrome120",
    // Pages load fonts and pictures from their own address only.
    assetsInlineLimit: 0,
    modulePreload: { polyfill: false }, // browsers have it
    chunkSizeWarningLimit: 1000, // kB: they come from the disk
    rollupOptions: {
      output: {
        // The browser reads the libraries beside our own code, each on a thread.
        codeSplitting: {
          groups: [{ name: "libraries", test: /node_modules/, tags: ["$initial"] }],
        },
      },
      onwarn(warning, warn) {
        // Icons mark themselves for servers that draw pages. There is none here.
        if (warning.code !== "MODULE_LEVEL_DIRECTIVE") warn(warning);
      },
    },
  },
  server: { host: "127.0.0.1" },
});
