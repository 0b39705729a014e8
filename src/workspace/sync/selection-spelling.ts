// Sync rules name folders by their paths. On a system that doesn't tell letter cases apart,
// a rule for "Projects/Alpha" and a folder "projects/Alpha" would mean the same to the disk
// and something else to the rules, so such a folder waits.

import { lstatSync, readdirSync } from "node:fs";
import path from "node:path";
import { entryAt } from "../../core/files/entry-at";
import { isSameFile, type FileStamp } from "../../core/files/read-regular-file";
import { safePath } from "../../core/files/safe-path";
import type { SyncRule } from "../../core/model/connection-view";

type Doubt = {
  place: string;
  error: string;
  /** What waits with it. */
  others?: string[];
};

/** Each step of sync asks for it, and there may be many rules. */
const pause = 100; // ms

/** Checks the rules again and again, but lists only the folders that have changed. */
export class SelectionSpelling {
  readonly #root: string;
  readonly #listed = new Map<string, { stamp: FileStamp; names: Set<string> }>();
  #doubts: readonly Doubt[] = [];
  #looked = -Infinity;

  constructor(root: string) {
    this.#root = root;
  }

  /** As they were a moment ago. */
  doubts(rules: readonly SyncRule[]): readonly Doubt[] {
    return performance.now() - this.#looked < pause ? this.#doubts : this.look(rules);
  }

  look(rules: readonly SyncRule[]): readonly Doubt[] {
    const named = rules.filter((rule) => rule.path);
    this.#doubts = named.flatMap(({ path }) => this.#doubtAbout(path.split("/")) ?? []);
    this.#looked = performance.now();
    return this.#doubts;
  }

  #doubtAbout(names: string[]): Doubt | undefined {
    const rule = names.join("/");
    let relative = "";
    for (const [index, name] of names.entries()) {
      const there = this.#namesIn(path.join(this.#root, relative));
      if (!there.has(name)) {
        const lower = name.toLowerCase();
        const other = [...there].find((other) => other.toLowerCase() === lower);
        if (other === undefined) return undefined;
        const place = relative ? `${relative}/${other}` : other;
        const error = `A transfer selection differs from the folder spelling. Confirm the selected path before syncing; local files are preserved. Rename the folder, or change the rule for “${rule}” in the connection settings.`;
        return { place, error, others: [rule] };
      }
      relative = relative ? `${relative}/${name}` : name;
      const status = entryAt(path.join(this.#root, relative));
      if (status?.isSymbolicLink())
        return {
          place: relative,
          error: `Transfer selections do not follow links. Local files are preserved. Put the folder itself here, or remove the rule for “${rule}” in the connection settings.`,
        };
      safePath(this.#root, relative);
      if (index < names.length - 1 && !status?.isDirectory())
        return {
          place: relative,
          error: `A transfer selection parent is no longer a folder. Local files are preserved. Make the folder again, or remove the rule for “${rule}” in the connection settings.`,
        };
    }
    return undefined;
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
export function* remoteDoubts(
  paths: Iterable<string>,
  selections: readonly SyncRule[],
): Generator<Doubt> {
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
    for (const place of pathsDownTo(whole)) {
      const known = spellings.get(place.toLowerCase());
      const other = known && [...known].find(([spelling]) => spelling !== place);
      if (!other) continue;
      const [spelling, rule] = other;
      const error = `A transfer selection differs from the server spelling. Confirm the selected path before syncing; local files are preserved. On the server, call it “${spelling}”, too, as in the rule for “${rule}”.`;
      yield { place, error, others: [spelling] };
    }
}

/** "A", "A/B" and "A/B/C" for the last of them. */
function* pathsDownTo(whole: string): Generator<string> {
  for (let end = whole.indexOf("/"); end >= 0; end = whole.indexOf("/", end + 1))
    yield whole.slice(0, end);
  yield whole;
}
