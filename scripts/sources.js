// Tells whether the bundles were made from the sources as they are now.

import { createHash } from "node:crypto";
import { readFileSync, readdirSync, statSync } from "node:fs";
import path from "node:path";

const inputs = ["src", "assets", "scripts/build.js", "package-lock.json", "vite.config.ts"];
export const builtFromFile = "build/built-from";

export function isBuilt() {
  try {
    return readFileSync(builtFromFile, "utf8") === sourcesDigest();
  } catch {
    return false;
  }
}

/** One text that changes whenever a source changes. Looks at sizes and times, not contents. */
export function sourcesDigest() {
  const digest = createHash("sha256");
  for (const file of inputs.flatMap(filesBelow)) {
    const { size, mtimeMs } = statSync(file);
    digest.update(`${file} ${size} ${mtimeMs}\n`);
  }
  return digest.digest("hex");
}

function filesBelow(name) {
  if (!statSync(name).isDirectory()) return [name];
  return readdirSync(name, { recursive: true, withFileTypes: true })
    .filter((entry) => entry.isFile() && !/\.test\.tsx?$/.test(entry.name))
    .map((entry) => path.join(entry.parentPath, entry.name))
    .sort();
}
