// What becomes of sync rules when the entries that they name are moved, copied or removed. Rules
// come from people alone, each names one entry, moves with it and ends with it. Nothing here makes
// another one: where something private may be left over, its place is held until its user has said
// what is right.

import type { SyncRule } from "../core/model/connection-view";
import { mostRules } from "./connection/connection-settings";
import { isFolderPath } from "./folder-path";
import { isAtOrBelow, modeFor, ruleFor } from "./sync-rules";

export type RuleBook = {
  /** Chosen in the connection settings, or by an answer. */
  chosen: readonly SyncRule[];
  /** Rules of places that their entries have left. */
  held: readonly SyncRule[];
  /** What proves the entry of a rule, or the folder around one that isn't there yet, by its place. */
  proofs: ReadonlyMap<string, string>;
  /** All that hold. */
  rules: readonly SyncRule[];
};

export function bookOf({ chosen, held, proofs }: Omit<RuleBook, "rules">): RuleBook {
  const isChosen = ({ path }: SyncRule) => chosen.some((rule) => rule.path === path);
  const others = held.filter((rule) => !isChosen(rule));
  return { chosen, held: others, proofs, rules: [...others, ...chosen] };
}

/** Whether somebody wants it to stay on this computer. The workspace default is no such wish. */
export function isPrivate({ rules }: Pick<RuleBook, "rules">, place: string): boolean {
  const rule = ruleFor(place, rules);
  return rule?.mode === "off" && rule.path !== "";
}

/**
 * Somebody has saved a list of rules. One from before a move still names places that were left: what
 * is private and not in it is held.
 */
export function withChosen(book: RuleBook, chosen: readonly SyncRule[]): RuleBook {
  const isIn = (rules: readonly SyncRule[], place: string) =>
    rules.some((rule) => rule.path === place);
  const next = bookOf({ ...book, chosen });
  if (!chosen.some(({ path }) => isIn(book.held, path))) return next;
  const missing = book.chosen.filter(({ path, mode }) => mode === "off" && !isIn(chosen, path));
  return withHeld(
    next,
    missing.map((rule) => rule.path),
  );
}

/** An entry stands at another place now, with all that is in it. */
export function withMoved(book: RuleBook, source: string, destination: string): RuleBook {
  if (source === destination) return book;
  const goes = ({ path }: { path: string }) => isAtOrBelow(path, source);
  const placeOf = (path: string) => destination + path.slice(source.length);
  const along = (rules: readonly SyncRule[]) =>
    rules.filter(goes).map(({ path, mode }) => ({ path: placeOf(path), mode }));
  const { chosen, held, proofs } = book;
  const moved = along(chosen);
  const isReplaced = ({ path }: SyncRule) => moved.some((rule) => isSameName(rule.path, path));
  const isThere = ({ path }: SyncRule) =>
    isAtOrBelow(path.toLowerCase(), destination.toLowerCase());
  return bookOf({
    chosen: [...chosen.filter((rule) => !goes(rule) && !isReplaced(rule)), ...moved],
    held: [
      ...[...held, ...chosen.filter(goes)].filter((rule) => !isThere(rule)),
      ...along(held.filter(({ path }) => proofs.has(path))),
    ],
    proofs: new Map(
      [...proofs].map(([path, proof]) => [goes({ path }) ? placeOf(path) : path, proof]),
    ),
  });
}

/** Its entry is gone. Only what keeps something here ends with it: the server may have the rest. */
export function withEnded(book: RuleBook, place: string): RuleBook {
  const proofs = new Map(book.proofs);
  proofs.delete(place);
  const [ended] = book.chosen.filter(({ path, mode }) => path === place && mode === "off");
  if (!ended) return bookOf({ ...book, proofs });
  return bookOf({
    chosen: book.chosen.filter((rule) => rule !== ended),
    held: [...book.held, ended],
    proofs,
  });
}

/** Nothing leaves from these places until somebody has said so. */
export function withHeld(book: RuleBook, places: readonly string[]): RuleBook {
  const isOther = ({ path }: SyncRule) => !places.includes(path);
  const added = places.map((path) => ({ path, mode: "off" as const }));
  return bookOf({ ...book, held: [...book.held.filter(isOther), ...added] });
}

/** Somebody has said whether what is, or comes, to a place stays on this computer. */
export function withAnswer(book: RuleBook, place: string, isKept: boolean): RuleBook {
  const isOther = ({ path }: SyncRule) => !isSameName(path, place);
  const chosen = book.chosen.filter(isOther);
  if (isKept && !isFolderPath(place))
    throw new Error(`No sync rule can keep “${place}” here under this name. Choose another one.`);
  if (isKept && chosen.length === mostRules)
    throw new Error(
      `“${place}” needs a sync rule of its own to stay here, and there is no room for it. Remove rules that you no longer need in the connection settings, and try again.`,
    );
  return bookOf({
    ...book,
    chosen: isKept ? [...chosen, { path: place, mode: "off" }] : book.chosen,
    held: book.held.filter(isOther),
  });
}

/**
 * Where private things would be synced when `source`, or its copy, comes to `destination`, under
 * the rules that hold then.
 */
export function exposedPlaces(
  book: RuleBook,
  after: RuleBook,
  { source, destination }: { source: string; destination: string },
): string[] {
  const below = book.rules
    .filter(({ path, mode }) => mode === "off" && path !== source && isAtOrBelow(path, source))
    .map(({ path }) => path);
  return (isPrivate(book, source) ? [source] : below)
    .map((path) => destination + path.slice(source.length))
    .filter((place) => modeFor(place, after.rules) !== "off");
}

function isSameName(one: string, other: string): boolean {
  return one.toLowerCase() === other.toLowerCase();
}
