// The files and folders that a server holds, and what its owner does to them in the
// browser or from another computer. Tests use the same functions as the routes do.

import { createHash } from "node:crypto";
import { readFileSync } from "node:fs";
import type { Content, Contents, ContentSource } from "./contents";
import { isBelow, parentOf } from "./paths";

export type StoredFile = {
  kind: "file";
  /** It stays when the file is saved, renamed or moved. */
  id: string;
  /** One more with each of these. */
  revision: number;
  path: string;
  content: Content;
  /** In ms, on the server's clock. */
  changedAt: number;
};

export type StoredFolder = { kind: "folder"; id: string; path: string; parentId: string | null };

type StoredEntry = StoredFile | StoredFolder;

export class StoredFiles {
  /** Rows on a page of each list, and bytes of an upload that are taken at a time. */
  filesPerPage = 1_000;
  foldersPerPage = 200;
  libraryFilesPerPage = 100;
  chunkSize = 4 * 1024 * 1024;

  /** Grows with every change. */
  version = 0;

  readonly #contents: Contents;
  readonly #now: () => number;
  readonly #byId = new Map<string, StoredEntry>();
  readonly #byPath = new Map<string, StoredEntry>();
  /** How many entries have this path when letter case doesn't matter. */
  readonly #spellings = new Map<string, number>();
  #made = 0;

  constructor(contents: Contents, now: () => number) {
    this.#contents = contents;
    this.#now = now;
  }

  files(): StoredFile[] {
    return [...this.#byId.values()].filter((entry) => entry.kind === "file");
  }

  folders(): StoredFolder[] {
    return [...this.#byId.values()].filter((entry) => entry.kind === "folder");
  }

  at(path: string): StoredEntry | undefined {
    return this.#byPath.get(path);
  }

  file(id: string): StoredFile | undefined {
    const entry = this.#byId.get(id);
    return entry?.kind === "file" ? entry : undefined;
  }

  folder(id: string): StoredFolder | undefined {
    const entry = this.#byId.get(id);
    return entry?.kind === "folder" ? entry : undefined;
  }

  /** The entry itself and, for a folder, everything in it. */
  tree(path: string): StoredEntry[] {
    const top = this.at(path);
    if (top?.kind !== "folder") return top ? [top] : [];
    return [...this.#byId.values()].filter(
      (entry) => entry.path === path || isBelow(entry.path, path),
    );
  }

  /** Whether something has this path, in any letter case. */
  isTaken(path: string): boolean {
    return this.#spellings.has(path.toLowerCase());
  }

  /** Whether something new can be made here without a clash, its folders included. */
  isFree(path: string): boolean {
    const parent = parentOf(path);
    const hasRoom = !parent || this.at(parent)?.kind === "folder" || this.isFree(parent);
    return hasRoom && !this.isTaken(path);
  }

  text(path: string): string {
    const entry = this.at(path);
    if (entry?.kind !== "file") throw new Error(`The server has no file "${path}".`);
    return readFileSync(entry.content.file, "utf8");
  }

  /** Saves a file, new or not, and makes the folders around it. */
  save(path: string, source: ContentSource, more: { id?: string; type?: string } = {}): StoredFile {
    return this.saveContent(path, this.#contents.keep(path, source, more.type), more.id);
  }

  saveContent(path: string, content: Content, id = this.#newId()): StoredFile {
    const old = this.at(path);
    if (old?.kind === "folder") throw new Error(`"${path}" is a folder.`);
    this.makeFolder(parentOf(path));
    const revision = (old?.revision ?? 0) + 1;
    return this.#put({
      kind: "file",
      id: old?.id ?? id,
      revision,
      path,
      content,
      changedAt: this.#now(),
    });
  }

  /** Makes the folders around it, too. Nothing for the top. */
  makeFolder(path: string): StoredFolder | undefined {
    if (!path) return undefined;
    const there = this.at(path);
    if (there?.kind === "file") throw new Error(`"${path}" is a file.`);
    const parentId = this.makeFolder(parentOf(path))?.id ?? null;
    return there ?? this.#put({ kind: "folder", id: this.#newId(), path, parentId });
  }

  /** Removes a file, or a folder with everything in it. */
  remove(path: string): void {
    for (const entry of this.#existingTree(path)) this.#take(entry);
  }

  /** Renames or moves a file or a folder. Each file in it gets its next revision. */
  move(path: string, destination: string): void {
    const tree = this.#existingTree(path);
    if (path !== destination && (this.at(destination) || isBelow(destination, path)))
      throw new Error(`"${path}" can't move to "${destination}".`);
    for (const entry of tree) this.#take(entry);
    const parentId = this.makeFolder(parentOf(destination))?.id ?? null;
    for (const entry of tree) {
      const moved = { ...entry, path: destination + entry.path.slice(path.length) };
      if (moved.kind === "file") moved.revision += 1;
      else if (entry.path === path) moved.parentId = parentId;
      this.#put(moved);
    }
  }

  /** Keeps all that is there now, and gives what brings it back in place of all that came later. */
  backup(): () => void {
    const kept = [...this.#byId.values()];
    return () => {
      for (const entry of [...this.#byId.values()]) this.#take(entry);
      for (const entry of kept) this.#put(entry);
    };
  }

  #existingTree(path: string): StoredEntry[] {
    const tree = this.tree(path);
    if (!tree.length) throw new Error(`The server has nothing at "${path}".`);
    return tree;
  }

  #put<Entry extends StoredEntry>(entry: Entry): Entry {
    const old = this.#byId.get(entry.id);
    if (old) this.#take(old);
    this.#byId.set(entry.id, entry);
    this.#byPath.set(entry.path, entry);
    const spelling = entry.path.toLowerCase();
    this.#spellings.set(spelling, (this.#spellings.get(spelling) ?? 0) + 1);
    this.version += 1;
    return entry;
  }

  #take(entry: StoredEntry): void {
    this.#byId.delete(entry.id);
    this.#byPath.delete(entry.path);
    const spelling = entry.path.toLowerCase();
    const left = this.#spellings.get(spelling)! - 1;
    if (left) this.#spellings.set(spelling, left);
    else this.#spellings.delete(spelling);
    this.version += 1;
  }

  /** The same in every run, and in no order that a client could lean on. */
  #newId(): string {
    this.#made += 1;
    return createHash("sha256").update(`entry ${this.#made}`).digest("hex").slice(0, 20);
  }
}
