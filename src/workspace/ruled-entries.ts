// Sync rules name files and folders by their paths, and other programs move these without telling
// anybody, also while the application is closed. So it remembers which entry each rule is about,
// finds it again, and lets the rule go along before anything is synced.

import { lstatSync, readFileSync, type BigIntStats } from "node:fs";
import path from "node:path";
import { atomicFile } from "../core/files/atomic-file";
import { entryAt } from "../core/files/entry-at";
import type { SyncRule } from "../core/model/connection-view";
import type { KeepAnswer, RuledMove } from "../core/services/workspace";
import { statusAt } from "./files/entry-place";
import { findEntry } from "./find-entry";
import { isFolderPath } from "./folder-path";
import {
  bookOf,
  exposedPlaces,
  isPrivate,
  withAnswer,
  withEnded,
  withHeld,
  withMoved,
  type RuleBook,
} from "./rule-book";

/** Asks about a copy of something private, or about what leaves its folder. */
export type AskToKeep = (paths: { source: string; copy: string }) => Promise<KeepAnswer>;

export class RuledEntries {
  readonly #file: string;
  readonly #workspace: string;
  #saved: string;
  #book: RuleBook;

  constructor(dataDirectory: string, workspace: string, chosen: readonly SyncRule[]) {
    this.#file = path.join(dataDirectory, "sync-rule-entries.json");
    this.#workspace = workspace;
    this.#book = readBook(this.#file, chosen);
    this.#saved = textOf(this.#book);
  }

  get book(): RuleBook {
    return this.#book;
  }

  keep(book: RuleBook): void {
    this.#book = this.#noted(book);
    const text = textOf(this.#book);
    if (text !== this.#saved) atomicFile(this.#file, text);
    this.#saved = text;
  }

  /**
   * Where something stands that may be private, and nobody has said so. `there` are places where the
   * server has something.
   */
  questions(there: ReadonlySet<string> = new Set()): string[] {
    const { held, chosen } = this.#book;
    return held
      .filter(({ path, mode }) => mode === "off" && !isPrivate({ rules: chosen }, path))
      .map((rule) => rule.path)
      .filter((place) => there.has(place) || this.isThere(place));
  }

  /** The book after all that other programs have done. */
  async followed(): Promise<RuleBook> {
    this.keep(this.#book);
    return this.#astray(this.#book).length > 0 ? this.#follow(this.#book) : this.#book;
  }

  async #follow(before: RuleBook): Promise<RuleBook> {
    const root = this.#proofAt("");
    if (root === undefined) return before;
    // On another disk, whatever seems to be gone was never there.
    const isSameDisk = (before.proofs.get("") ?? root) === root;
    let book = this.#noted(isSameDisk ? before : { ...before, proofs: new Map() });
    const sought = new Set(this.#astray(book).map(([, proof]) => proof));
    const found = await this.#placesOf([...sought]);
    // What has moved in the meantime is sought the next time. Each step may take others along.
    const next = () => this.#astray(book).find(([, proof]) => sought.has(proof));
    for (let entry = next(); entry; entry = next()) {
      const [place, proof] = entry;
      const after = this.#after(book, place, found.get(proof));
      if (after === book) sought.delete(proof);
      book = after;
    }
    return this.#noted(book);
  }

  /** Places of entries that aren't there any more, from the outside in. */
  #astray({ proofs }: RuleBook): [place: string, proof: string][] {
    return [...proofs]
      .filter(([place, proof]) => this.#proofAt(place) !== proof)
      .toSorted(([one], [other]) => one.length - other.length);
  }

  #after(book: RuleBook, place: string, found: string | undefined): RuleBook {
    // Where it is tells nothing before the folder around it is found.
    const isAstray = (folder: string) => this.#proofAt(folder) !== book.proofs.get(folder);
    if (foldersAround(place).some(isAstray)) return book;
    const now = this.#proofAt(place);
    const isFolder = found !== undefined && statusAt(this.#workspace, found)?.isDirectory();
    if (!now || isFolder) {
      if (found === undefined) return withEnded(book, place);
      // Some names no rule can have.
      return isFolderPath(found)
        ? withMoved(book, place, found)
        : withEnded(withHeld(book, [found]), place);
    }
    // A file was saved anew, as editors do it. Some leave the earlier text beside it.
    const renewed = bookOf({ ...book, proofs: new Map(book.proofs).set(place, now) });
    const isLeftOver = found !== undefined && isPrivate(book, place) && !isPrivate(book, found);
    return isLeftOver ? withHeld(renewed, [found]) : renewed;
  }

  async #placesOf(proofs: readonly string[]): Promise<ReadonlyMap<string, string>> {
    const places = new Map<string, string>();
    // What is moved in the meantime can be missed.
    for (let tries = 0; tries < mostTries && places.size < proofs.length; tries += 1)
      await findEntry(this.#workspace, (place) => {
        const proof = proofOf(lstatSync(path.join(this.#workspace, place), lookOnce));
        if (proof && proofs.includes(proof)) places.set(proof, place);
        return places.size === proofs.length;
      });
    return places;
  }

  /** The book with which an entry, or its copy, may appear at another place. */
  async along(move: RuledMove, ask?: AskToKeep): Promise<RuleBook> {
    const { source, destination, isCopy = false, from = source } = move;
    const before = await this.followed();
    const after = isCopy ? before : withMoved(before, source, destination);
    const exposed = exposedPlaces(before, after, move).filter((place) =>
      this.isThere(from + place.slice(destination.length)),
    );
    const [first] = exposed;
    if (first === undefined) return after;
    const answer = await ask?.({ source: source + first.slice(destination.length), copy: first });
    if (answer === "cancel") throw new Error("Nothing was changed.");
    if (!answer) return withHeld(after, exposed);
    return exposed.reduce((book, place) => withAnswer(book, place, answer === "keep"), after);
  }

  /** A private entry that has just left its place, if any has. */
  missing(): string | undefined {
    return this.#private().find(([place]) => !this.isThere(place))?.[0];
  }

  /** Whether a file, or a folder around it, is a private entry that has just come there. */
  isStray(place: string): boolean {
    const proofs = new Set(this.#private().map(([, proof]) => proof));
    return [place, ...foldersAround(place)].some((at) => proofs.has(this.#proofAt(at) ?? ""));
  }

  #private(): [place: string, proof: string][] {
    return [...this.#book.proofs].filter(([place]) => isPrivate(this.#book, place));
  }

  isThere(place: string): boolean {
    return entryAt(path.join(this.#workspace, place)) !== undefined;
  }

  /**
   * Takes up the entries that are new to it, and the folders around them: these may move before
   * there is an entry. Those that it knows stay known, wherever they are.
   */
  #noted(book: RuleBook): RuleBook {
    const proofs = new Map<string, string>();
    const note = (place: string) => {
      const proof = book.proofs.get(place) ?? this.#proofAt(place);
      if (proof !== undefined) proofs.set(place, proof);
      return proof !== undefined;
    };
    const named = book.chosen.filter((rule) => rule.path);
    if (named.length + book.held.length > 0) note("");
    for (const { path } of book.held) if (note(path)) foldersAround(path).forEach(note);
    for (const { path } of named) [path, ...foldersAround(path)].forEach(note);
    return bookOf({ ...book, proofs });
  }

  #proofAt(place: string): string | undefined {
    return proofOf(place ? statusAt(this.#workspace, place) : lstatSync(this.#workspace, lookOnce));
  }
}

const mostTries = 3;

const lookOnce = { bigint: true, throwIfNoEntry: false } as const;

/** From the inside out. */
function foldersAround(place: string): string[] {
  const names = place.split("/").slice(0, -1);
  return names.map((_, at) => names.slice(0, names.length - at).join("/"));
}

/** Numbers of entries are used again, and creation times aren't. */
function proofOf(status: BigIntStats | undefined): string | undefined {
  return status && `${status.ino}:${status.birthtimeNs}`;
}

type Saved = { proofs: [string, string][]; held: SyncRule[] };

/**
 * All that is private is in this file, too: whichever rules a crash keeps from the settings, their
 * places are held.
 */
function textOf(book: RuleBook): string {
  const held = book.rules.filter((rule) => book.held.includes(rule) || isPrivate(book, rule.path));
  return JSON.stringify({ proofs: [...book.proofs], held } satisfies Saved);
}

/** Without the file, the rules hold for what is at their paths now. */
function readBook(file: string, chosen: readonly SyncRule[]): RuleBook {
  const { proofs = [], held = [] } = readSaved(file);
  return bookOf({ chosen, held, proofs: new Map(proofs) });
}

function readSaved(file: string): Partial<Saved> {
  try {
    const saved = JSON.parse(readFileSync(file, "utf8")) as Partial<Saved>;
    const { proofs = [], held = [] } = saved;
    const texts = [...proofs.flat(), ...held.flatMap(({ path, mode }) => [path, mode])];
    if (texts.every((text) => typeof text === "string")) return saved;
  } catch {
    // It isn't there yet, or damaged.
  }
  return {};
}
