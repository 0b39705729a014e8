// Errors name their places in the sources, not in the bundles. Node can do so by itself, but
// then reads the maps of the whole program at each start. Here a map is read once there is an
// error to explain.

import { readFileSync } from "node:fs";
import { SourceMap } from "node:module";
import { fileURLToPath } from "node:url";

export function showSourcePlaces(): void {
  Error.prepareStackTrace = (error, calls) =>
    [
      Error.prototype.toString.call(error),
      ...calls.map((call) => `    at ${withSourcePlace(String(call))}`),
    ].join("\n");
}

function withSourcePlace(call: string): string {
  return call.replace(/(file:.+):(\d+):(\d+)/, (place, file: string, line, column) => {
    const source = sourceMap(file)?.findEntry(line - 1, column - 1);
    if (!source || !("originalSource" in source)) return place;
    const { originalSource, originalLine, originalColumn } = source;
    return `${new URL(originalSource, file)}:${originalLine + 1}:${originalColumn + 1}`;
  });
}

const maps = new Map<string, SourceMap | undefined>();

function sourceMap(file: string): SourceMap | undefined {
  if (!maps.has(file)) maps.set(file, readMap(file));
  return maps.get(file);
}

function readMap(file: string): SourceMap | undefined {
  try {
    return new SourceMap(JSON.parse(readFileSync(`${fileURLToPath(file)}.map`, "utf8")));
  } catch {
    return undefined; // a file that is no bundle, or without its map
  }
}
