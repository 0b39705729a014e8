// The user's sync rules: which action each folder or file of the workspace takes part
// in sync with. A rule holds for its path and all below it, down to the next rule.

import type { SyncRule } from "../core/model/connection-view";

export type SyncMode = SyncRule["mode"];

/** The most specific rule decides, and a later one between equals. Without any, sync stays away. */
export function modeFor(path: string, rules: readonly SyncRule[]): SyncMode {
  let deciding: SyncRule | undefined;
  for (const rule of rules)
    if (isAtOrBelow(path, rule.path) && rule.path.length >= (deciding?.path.length ?? 0))
      deciding = rule;
  return deciding?.mode ?? "off";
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
 * Refuses to take an entry away from its place when rules for that place would stay
 * behind. Rules outlast a pairing, so this holds without one too.
 */
export function assertNoRuleLeftBehind(
  { kind, source }: { kind: "move" | "trash"; source: string },
  rules: readonly SyncRule[],
): void {
  const parent = source.slice(0, Math.max(0, source.lastIndexOf("/")));
  const around = modeFor(parent, rules);
  const own = modeFor(source, rules);
  const hasOtherBelow = rules.some(
    ({ path, mode }) => path !== source && isAtOrBelow(path, source) && mode !== own,
  );
  // A trashed folder needs no rule, and finds its own again when it is restored.
  if (hasOtherBelow || (kind === "move" && own !== around))
    throw new Error(
      "This folder contains an excluded or move-only selection. Its tree is preserved; confirm the selected folders before renaming or removing it.",
    );
}
