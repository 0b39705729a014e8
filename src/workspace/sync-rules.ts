// The user's sync rules: which action each folder or file of the workspace takes part
// in sync with. A rule holds for its path and all below it, down to the next rule.

import type { SyncRule } from "../core/model/connection-view";

export type SyncMode = SyncRule["mode"];

/** Without any rule, sync stays away. */
export function modeFor(path: string, rules: readonly SyncRule[]): SyncMode {
  return ruleFor(path, rules)?.mode ?? "off";
}

/** The most specific rule decides, and a later one between equals. */
export function ruleFor(path: string, rules: readonly SyncRule[]): SyncRule | undefined {
  let deciding: SyncRule | undefined;
  for (const rule of rules)
    if (isAtOrBelow(path, rule.path) && rule.path.length >= (deciding?.path.length ?? 0))
      deciding = rule;
  return deciding;
}

/** Whether two lists of rules mean the same for a folder and all below it, however they put it. */
export function areSameRules(
  one: readonly SyncRule[],
  other: readonly SyncRule[],
  folder = "",
): boolean {
  return [{ path: folder }, ...one, ...other].every(
    ({ path }) => !isAtOrBelow(path, folder) || modeFor(path, one) === modeFor(path, other),
  );
}

/** "Docs2" does not lie below "Docs". Everything lies below the empty path. */
export function isAtOrBelow(path: string, folder: string): boolean {
  return folder === "" || path === folder || path.startsWith(`${folder}/`);
}

/**
 * The rules with which an entry takes part in sync at another place as it does at its own: what is
 * kept on this computer stays there. The old rules stay, too, because the server may still have
 * something at the old place. Those that are only there for that, the `left` ones, go nowhere.
 * Gives the same list where it needs no more.
 */
export function rulesAlong(
  rules: readonly SyncRule[],
  source: string,
  destination: string,
  left: ReadonlySet<string> = new Set(),
): readonly SyncRule[] {
  const own = { path: source, mode: modeFor(source, rules) };
  const named = rules.filter(({ path }) => path && isAtOrBelow(path, source) && !left.has(path));
  let along = rules;
  const all = own.mode === "off" ? [own, ...named] : named;
  for (const { path, mode } of all.toSorted((one, other) => one.path.length - other.path.length)) {
    const place = destination + path.slice(source.length);
    if (modeFor(place, along) === mode) continue;
    const isOther = (rule: SyncRule) => rule.path.toLowerCase() !== place.toLowerCase();
    along = [...along.filter(isOther), { path: place, mode }];
  }
  return along;
}
