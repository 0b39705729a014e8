// Sync rules name folders by their paths. On a system that doesn't tell letter cases apart,
// a rule for "Projects/Alpha" and a folder "projects/Alpha" would mean the same to the disk
// and something else to the rules, so such a difference stops sync.

import { lstatSync, readdirSync } from "node:fs";
import path from "node:path";
import { entryAt } from "../../core/files/entry-at";
import { isSameFile, type FileStamp } from "../../core/files/read-regular-file";
import { safePath } from "../../core/files/safe-path";
import type { SyncRule } from "../../core/model/connection-view";

/** Checks the rules again and again, but lists only the folders that have changed. */
export class SelectionSpelling {
  readonly #root: string;
  readonly #selections: readonly SyncRule[];
  readonly #listed = new Map<string, { stamp: FileStamp; names: Set<string> }>();

  constructor(root: string, selections: readonly SyncRule[]) {
    this.#root = root;
    this.#selections = selections.filter((rule) => rule.path);
  }

  assertLocal(): void {
    for (const rule of this.#selections) this.#assertRule(rule.path.split("/"));
  }

  #assertRule(names: string[]) {
    let relative = "";
    for (const [index, name] of names.entries()) {
      const there = this.#namesIn(path.join(this.#root, relative));
      if (!there.has(name)) {
        const lower = name.toLowerCase();
        const other = [...there].find((other) => other.toLowerCase() === lower);
        if (other === undefined) return;
        throw unlike(names.join("/"), relative ? `${relative}/${other}` : other, "here");
      }
      relative = relative ? `${relative}/${name}` : name;
      const status = entryAt(path.join(this.#root, relative));
      if (status?.isSymbolicLink())
        throw new Error(
          `“${relative}” is a link, and sync rules follow none. Put the folder itself there, or remove its rule in the connection settings. Local files are preserved.`,
        );
      safePath(this.#root, relative);
      if (index < names.length - 1 && !status?.isDirectory())
        throw new Error(
          `“${relative}” is no folder any more, and there is a sync rule for “${names.join("/")}”. Remove that rule in the connection settings, or make the folder again. Local files are preserved.`,
        );
    }
  }

  #namesIn(folder: string): Set<string> {
    const stamp = lstatSync(folder);
    const known = this.#listed.get(folder);
    if (known && isSameFile(known.stamp, stamp)) return known.names;
    const names = new Set(readdirSync(folder));
    // What changed just now may change once more within the same step of the clock.
    if (Math.abs(Date.now() - stamp.ctimeMs) > 1_000) this.#listed.set(folder, { stamp, names });
    return names;
  }
}

/** The same for paths of the server. */
export function assertRemoteSelectionSpelling(
  paths: Iterable<string>,
  selections: readonly SyncRule[],
): void {
  const spellings = new Map<string, Map<string, string>>();
  for (const rule of selections)
    if (rule.path)
      for (const part of pathsDownTo(rule.path)) {
        const lower = part.toLowerCase();
        if (!spellings.has(lower)) spellings.set(lower, new Map());
        spellings.get(lower)!.set(part, rule.path);
      }
  if (spellings.size === 0) return;

  for (const whole of paths)
    for (const part of pathsDownTo(whole)) {
      const known = spellings.get(part.toLowerCase());
      if (known && (known.size > 1 || !known.has(part)))
        throw unlike([...known].find(([spelling]) => spelling !== part)![1], part, "on the server");
    }
}

function unlike(rule: string, folder: string, where: string): Error {
  return new Error(
    `There is a sync rule for “${rule}”, and “${folder}” is spelled unlike it ${where}. Write both the same way: rename the folder, or change the rule in the connection settings. Local files are preserved.`,
  );
}

/** "A", "A/B" and "A/B/C" for the last of them. */
function* pathsDownTo(whole: string): Generator<string> {
  for (let end = whole.indexOf("/"); end >= 0; end = whole.indexOf("/", end + 1))
    yield whole.slice(0, end);
  yield whole;
}
