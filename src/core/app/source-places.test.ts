import { spawnSync } from "node:child_process";
import path from "node:path";
import { build } from "esbuild";
import { expect, test } from "vitest";
import { scratchFolder } from "../files/testing/scratch-folder";

test("an error in a bundle names its place in the sources", async () => {
  const program = path.join(scratchFolder(), "program.mjs");
  const source = [
    'import { showSourcePlaces } from "./source-places";',
    "showSourcePlaces();",
    "const unused: string[] = [];",
    '  console.log(new Error("Tried").stack);',
  ];
  await build({
    stdin: {
      contents: source.join("\n"),
      resolveDir: import.meta.dirname,
      sourcefile: "letter.ts",
      loader: "ts",
    },
    outfile: program,
    bundle: true,
    platform: "node",
    format: "esm",
    sourcemap: "linked",
  });
  const { stdout } = spawnSync(process.execPath, [program], { encoding: "utf8" });
  expect(stdout).toMatch(/^Error: Tried\n    at file:.*letter\.ts:4:15\n/);
});
