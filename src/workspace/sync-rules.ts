// The user's sync rules: which action each folder or file of the workspace takes part
// in sync with. A rule holds for its path and all below it, down to the next rule.

import type { SyncRule } from "../core/model/connection-view";
import { isOrganizerCopy } from "../core/model/organizer";

export type SyncMode = SyncRule["mode"];

/** The most specific rule decides, and a later one between equals. Without any, sync stays away. */
export function modeFor(path: string, rules: readonly SyncRule[]): SyncMode {
  if (isOrganizerCopy(path)) return "off";
  const byPath = rulesByPath(rules);
  let place = path;
  while (place && !byPath.has(place)) place = place.slice(0, Math.max(0, place.lastIndexOf("/")));
  return byPath.get(place)?.mode ?? "off";
}

/** Sync asks for each of 100,000 files, and there may be many rules. */
const tables = new WeakMap<readonly SyncRule[], ReadonlyMap<string, SyncRule>>();

function rulesByPath(rules: readonly SyncRule[]): ReadonlyMap<string, SyncRule> {
  let table = tables.get(rules);
  if (!table) tables.set(rules, (table = new Map(rules.map((rule) => [rule.path, rule]))));
  return table;
}

/**
 * Rules follow what they name, and what is around that, to another place. What was moved to the server
 * stays there, and would come back here without its rule: that holds at both places.
 */
export function rulesAfterMove(
  rules: readonly SyncRule[],
  source: string,
  destination: string,
): readonly SyncRule[] {
  const follows = ({ path }: SyncRule) => path !== "" && isAtOrBelow(path, source);
  const moved = rules.filter(follows).map(({ path, mode }) => ({
    path: destination + path.slice(source.length),
    mode,
  }));
  if (moved.length === 0) return rules;
  const places = new Set(moved.map(({ path }) => path.toLowerCase()));
  const stays = (rule: SyncRule) => rule.mode === "move" || !follows(rule);
  const others = rules.filter((rule) => stays(rule) && !places.has(rule.path.toLowerCase()));
  return [...others, ...moved];
}

/** While it is on its way, they hold at both places. */
export function rulesDuringMove(
  rules: readonly SyncRule[],
  source: string,
  destination: string,
): readonly SyncRule[] {
  const after = rulesAfterMove(rules, source, destination);
  const places = new Set(after.map(({ path }) => path.toLowerCase()));
  const left = rules.filter(({ path }) => !places.has(path.toLowerCase()));
  return left.length > 0 ? [...after, ...left] : after;
}

/** What people chose, and all that holds until the server has followed their latest moves. */
export type HoldingRules = { chosen: readonly SyncRule[]; rules: readonly SyncRule[] };

/** "Docs2" does not lie below "Docs". Everything lies below the empty path. */
export function isAtOrBelow(path: string, folder: string): boolean {
  return folder === "" || path === folder || path.startsWith(`${folder}/`);
}
