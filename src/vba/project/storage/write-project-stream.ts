// Keeps the two lists that a project has of its modules in step with the plan: PROJECT, a
// text of properties, and PROJECTwm, where each name stands in two encodings.

import { isStoredName } from "../../project-rules";
import type { PlannedVbaModule } from "../source/plan-changes";
import type { Encode } from "./code-pages";
import { headerLength } from "./project-stream";
import type { StoredVbaModule } from "./read-project";
import { utf16 } from "./write-directory";

/** Properties that name an item of the project. New modules are declared behind the last one. */
const itemProperty = /^(?:ID|Document|Module|Class|BaseClass|Package)=/i;

/** Standard modules by the lower-cased names they had. A removed one has no new name. */
type NewNames = ReadonlyMap<string, { oldName: string; newName: string | undefined }>;

export function projectText(
  text: string,
  modules: readonly StoredVbaModule[],
  plan: readonly PlannedVbaModule[],
): string {
  const planned = new Map(plan.map(({ original, name }) => [original, name]));
  const newNames: NewNames = new Map(
    modules
      .filter(({ type }) => type === "standard")
      .map((module) => [
        module.name.toLowerCase(),
        { oldName: module.name, newName: planned.get(module) },
      ]),
  );
  const lineEnd = text.includes("\r\n") ? "\r\n" : "\n";
  const added = plan
    .filter(({ original }) => !original)
    .map(({ name }) => `Module=${name}${lineEnd}`);
  const lines = text.split(/(?<=\n)/);
  const length = headerLength(lines);
  return [
    ...declarations(lines.slice(0, length), newNames, added),
    ...workspace(lines.slice(length), newNames),
  ].join("");
}

function declarations(header: string[], newNames: NewNames, added: string[]): string[] {
  const undeclared = new Set(newNames.keys());
  const lines: string[] = [];
  let afterItems = -1;
  for (const line of header) {
    const [, declared] = /^Module=(.*)/i.exec(line) ?? [];
    if (declared === undefined) lines.push(line);
    else {
      const key = declared.trim().toLowerCase();
      if (!undeclared.delete(key))
        throw new Error("VBA module declarations do not match the project directory.");
      const { oldName, newName } = newNames.get(key)!;
      if (newName === oldName) lines.push(line);
      else if (newName) lines.push(`Module=${newName}${/\r?\n$/.exec(line)?.[0] ?? ""}`);
    }
    if (itemProperty.test(line)) afterItems = lines.length;
  }
  if (undeclared.size > 0 || afterItems < 0)
    throw new Error("VBA standard-module declarations are incomplete.");
  return lines.toSpliced(afterItems, 0, ...added);
}

/** Where the windows of the modules stood. */
function workspace(lines: string[], newNames: NewNames): string[] {
  let section = "";
  return lines.flatMap((line) => {
    section = /^\s*\[([^\]]*)\]/.exec(line)?.[1]!.toLowerCase() ?? section;
    const [, key, rest] = (section === "workspace" && /^([^=]*)(=[^]*)$/.exec(line)) || [];
    const names = newNames.get(key?.toLowerCase() ?? "");
    if (!names || names.newName === names.oldName) return [line];
    return names.newName ? [names.newName + rest!] : [];
  });
}

export function moduleNameMap(plan: readonly PlannedVbaModule[], encode: Encode): Buffer {
  const names = plan.map(({ name }) => {
    if (!isStoredName(name)) throw new Error("Invalid VBA module name map.");
    return Buffer.concat([encode(name), Buffer.alloc(1), utf16(name), Buffer.alloc(2)]);
  });
  return Buffer.concat([...names, Buffer.alloc(2)]);
}
