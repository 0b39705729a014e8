// Sync rules name files and folders by their paths, and other programs move these without telling
// anybody, also while the application is closed. So it remembers which entry each rule is about.
// One that has left its place is found again, and its rules go along before anything is synced.

import { readFileSync } from "node:fs";
import path from "node:path";
import { atomicFile } from "../core/files/atomic-file";
import type { SyncRule } from "../core/model/connection-view";
import { entryIdentity } from "./entry-identity";
import { statusAt } from "./files/entry-place";
import { findEntry } from "./find-entry";
import { isAtOrBelow, rulesAlong } from "./sync-rules";

export class RuledEntries {
  readonly #file: string;
  readonly #workspace: string;
  #saved: string;
  /** What proves each entry, or the folder around one that isn't there yet, by its workspace path. */
  #proofs: ReadonlyMap<string, string>;
  /** The paths of rules that have gone along to another place. */
  #left: ReadonlySet<string>;

  constructor(dataDirectory: string, workspace: string) {
    this.#file = path.join(dataDirectory, "sync-rule-entries.json");
    this.#workspace = workspace;
    const { proofs, left } = readSaved(this.#file);
    this.#proofs = new Map(proofs);
    this.#left = new Set(left);
    this.#saved = JSON.stringify({ proofs, left });
  }

  /** Takes up the entries of new rules. Those that it knows stay known, wherever they are by now. */
  note(rules: readonly SyncRule[]): void {
    this.#renew(rules, this.#proofs);
  }

  /** Once all rules have gone along: each is about what stands at its path now. */
  noteAnew(rules: readonly SyncRule[]): void {
    this.#renew(rules, new Map());
  }

  get left(): ReadonlySet<string> {
    return this.#left;
  }

  /** Whoever moves an entry with its rules says so beforehand. Gives the way back. */
  leave(moving: string, rules: readonly SyncRule[]): () => void {
    const [proofs, left] = [this.#proofs, this.#left];
    const isMoving = (place: string) => isAtOrBelow(place, moving);
    this.#proofs = new Map([...proofs].filter(([place]) => !isMoving(place)));
    this.#left = new Set([...left, ...rules.map((rule) => rule.path).filter(isMoving)]);
    return () => {
      this.#proofs = proofs;
      this.#left = left;
    };
  }

  /** Those that aren't at their places any more. */
  moved(): string[] {
    return [...this.#proofs]
      .filter(([place, proof]) => !this.#isAt(place, proof))
      .map(([at]) => at);
  }

  /** The rules with those that the moved entries need where they are now. */
  async follow(rules: readonly SyncRule[]): Promise<readonly SyncRule[]> {
    let along = rules;
    for (const source of this.moved()) {
      const proof = this.#proofs.get(source)!;
      const place = await findEntry(this.#workspace, (place) => this.#isAt(place, proof));
      if (place === undefined) continue;
      along = rulesAlong(along, source, place, this.#left);
      const hadNoEntry = ({ path }: SyncRule) =>
        isAtOrBelow(path, source) && !this.#proofs.has(path);
      const left = rules.filter(hadNoEntry).map((rule) => rule.path);
      this.#left = new Set([...this.#left, source, ...left]);
    }
    return along;
  }

  #isAt(place: string, proof: string): boolean {
    return proofOf(this.#workspace, place) === proof;
  }

  #renew(rules: readonly SyncRule[], known: ReadonlyMap<string, string>) {
    const places = new Map<string, string>();
    for (const { path } of rules)
      // Where nothing stands yet, the folder around it may move.
      for (const place of this.#left.has(path) ? [path] : withFoldersAround(path)) {
        const proof = place && (known.get(place) ?? proofOf(this.#workspace, place));
        if (!proof) continue;
        places.set(place, proof);
        break;
      }
    const proofs = [...places];
    const left = rules
      .map((rule) => rule.path)
      .filter((at) => this.#left.has(at) && !places.has(at));
    this.#proofs = places;
    this.#left = new Set(left);
    const text = JSON.stringify({ proofs, left } satisfies Saved);
    if (text !== this.#saved) atomicFile(this.#file, text);
    this.#saved = text;
  }
}

/** From the inside out. */
function withFoldersAround(place: string): string[] {
  const names = place.split("/");
  return names.map((_, at) => names.slice(0, names.length - at).join("/"));
}

/** Numbers of entries are used again, and creation times aren't. Nothing where nothing stands. */
function proofOf(workspace: string, place: string): string | undefined {
  const status = statusAt(workspace, place);
  return status && `${entryIdentity(status)}:${status.birthtimeNs}`;
}

type Saved = { proofs: [string, string][]; left: string[] };

/** Without the file, the rules hold for what is at their paths now. */
function readSaved(file: string): Saved {
  try {
    const { proofs, left } = JSON.parse(readFileSync(file, "utf8")) as Saved;
    const areTexts = [...proofs.flat(), ...left].every((text) => typeof text === "string");
    if (areTexts) return { proofs, left };
  } catch {
    // It isn't there yet, or damaged.
  }
  return { proofs: [], left: [] };
}
