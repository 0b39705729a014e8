// The PROJECT stream of a macro project: a text of properties. Those before the first
// section name the project's modules with their types, and tell whether it is protected.

import type { CompoundStream } from "../../../core/office/compound/compound-file";
import type { VbaModuleType } from "../../host";
import type { Decode } from "./code-pages";

export const largestMetadata = 1024 * 1024; // bytes

const declarations = new Map<string, VbaModuleType>([
  ["module", "standard"],
  ["class", "class"],
  ["document", "document"],
  ["baseclass", "form"],
]);

/** How many lines stand before the first section, which begins with a "[". */
export function headerLength(lines: readonly string[]): number {
  const end = lines.findIndex((line) => line.trimStart().startsWith("["));
  return end < 0 ? lines.length : end;
}

export function headerLines(text: string): string[] {
  const lines = text.split(/\r?\n/);
  return lines.slice(0, headerLength(lines));
}

/** The types of modules by their lower-cased names. The stream may be missing. */
export function declaredTypes(
  stream: CompoundStream | undefined,
  decode: Decode,
): ReadonlyMap<string, VbaModuleType> {
  const types = new Map<string, VbaModuleType>();
  if (!stream) return types;
  if (stream.size > largestMetadata) throw new Error("VBA project metadata is too large.");
  for (const line of headerLines(decode(stream.read()))) {
    const [, keyword, item] = /^(\w+)=([^/]*)/.exec(line) ?? [];
    const type = declarations.get(keyword?.toLowerCase() ?? "");
    if (!type) continue;
    const name = item!.trim().toLowerCase();
    if (types.has(name)) throw new Error("Duplicate VBA project item declaration.");
    types.set(name, type);
  }
  return types;
}
