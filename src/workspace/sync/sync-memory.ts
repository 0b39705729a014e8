// The sync state while the application runs, and its way to the disk. Each change is added
// to a log beside the file at once; the file itself, which may hold 100,000 entries, is
// written anew only when the log has grown. What was lost with a cut line of the log is
// found out again by the next comparison of both sides.

import {
  closeSync,
  constants,
  existsSync,
  fsyncSync,
  lstatSync,
  openSync,
  rmSync,
  writeSync,
} from "node:fs";
import path from "node:path";
import { readRegularFile } from "../../core/files/read-regular-file";
import { syncFolder } from "../../core/files/sync-folder";
import type { SyncRule } from "../../core/model/connection-view";
import { isRecord } from "../../core/model/is-record";
import { isAtOrBelow, modeFor, rulesAfterMove, type HoldingRules } from "../sync-rules";
import { readSyncState, syncStateByteLimit, writingSyncState } from "./state-file";
import type {
  Away,
  FileBase,
  FolderHead,
  FolderReceipt,
  FolderState,
  SentFile,
} from "./sync-state";

/** The log may grow to this part of the file before that is written anew. */
const largestLogPart = 1 / 4;
const entriesAtATime = 1_000;

/** A table by workspace path that knows what isn't on the disk yet. */
class NotedTable<Entry> extends Map<string, Entry> {
  readonly unsaved = new Set<string>();

  override set(path: string, entry: Entry): this {
    this.unsaved.add(path);
    return super.set(path, entry);
  }

  override delete(path: string): boolean {
    this.unsaved.add(path);
    return super.delete(path);
  }

  override clear(): void {
    for (const path of this.keys()) this.unsaved.add(path);
    super.clear();
  }

  changes(): Record<string, Entry | null> | undefined {
    if (this.unsaved.size === 0) return undefined;
    return Object.fromEntries([...this.unsaved].map((path) => [path, this.get(path) ?? null]));
  }

  take(changes: Record<string, Entry | null>): void {
    for (const [path, entry] of Object.entries(changes))
      if (entry === null) this.delete(path);
      else this.set(path, entry);
  }
}

export type Places = {
  statePath: string;
  origin: string;
  /** The real path of the workspace. */
  root: string;
};

const tableNames = ["files", "sent", "moved", "folders", "left", "former"] as const;

export class SyncMemory {
  /** What both sides last agreed on. */
  readonly files = new NotedTable<FileBase>();
  /** Uploads that nobody has confirmed. The next cycle looks first what became of them. */
  readonly sent = new NotedTable<SentFile>();
  /** Files that were moved to the server. */
  readonly moved = new NotedTable<FileBase>();
  /** The folders that both sides have. */
  readonly folders = new NotedTable<FolderReceipt>();
  /** Sync rules by places that people have moved their folders from, until the server has followed. */
  readonly left = new NotedTable<SyncRule["mode"]>();
  /** What both sides had under an earlier pairing, until they are compared under this one. */
  readonly former = new NotedTable<FileBase>();

  readonly #places: Places;
  readonly #log: string;
  #head: FolderHead | undefined;
  #isHeadUnsaved = false;
  #fileSize = 0;
  #logSize = 0;
  /** The log can’t go on from the file: it is missing, or says what holds no more. */
  #isFileOutdated = false;
  /** Those of the latest cycle. */
  #rules: readonly SyncRule[] | undefined;
  /** Nothing was saved, or nothing that anybody understands: all is compared by its content. */
  readonly isNew: boolean;

  /** Reads what was saved, and writes nothing. */
  constructor(places: Places) {
    this.#places = places;
    this.#log = `${places.statePath}.log`;
    this.isNew = !existsSync(places.statePath) || !this.#read();
    this.#isFileOutdated ||= this.isNew;
  }

  /** Rules that went along with what people have moved hold at its earlier place, too, for now. */
  #rulesWith(chosen: readonly SyncRule[]): HoldingRules {
    const places = new Set(chosen.map(({ path }) => path));
    const left = [...this.left].flatMap(([path, mode]) => (places.has(path) ? [] : { path, mode }));
    return { chosen, rules: left.length > 0 ? [...left, ...chosen] : chosen };
  }

  /** People have moved something, and all rules below its earlier place with it. */
  moveRules(source: string, destination: string): void {
    for (const { path, mode } of this.#rules ?? [])
      if (path && isAtOrBelow(path, source)) this.left.set(path, mode);
    const head = this.#head;
    if (!head?.pendingMove) return;
    // It goes on under the rules that it began with, wherever they are by now.
    const rules = rulesAfterMove(JSON.parse(head.selectionKey), source, destination);
    this.folderHead = { ...head, selectionKey: JSON.stringify(rules) };
  }

  /** Under other rules than before: what leaves two-way sync, or has just come to it, is forgotten. */
  useRules(chosen: readonly SyncRule[]): HoldingRules {
    // An interrupted folder move needs them all.
    if (this.#head?.pendingMove) return this.#rulesWith(chosen);
    if (this.left.size > 0 && !this.#isAnyLeft()) this.left.clear();
    const holding = this.#rulesWith(chosen);
    const { rules } = holding;
    const before = this.#rules ?? rules;
    if (this.#rules && areEqual(rules, before)) return holding;
    for (const table of [this.files, this.sent, this.former])
      for (const [file, { away }] of [...table]) {
        const isKeptHere = !!away?.to && modeFor(away.to, rules) === "off";
        if (isKeptHere || modeFor(file, rules) !== "two-way" || modeFor(file, before) !== "two-way")
          table.delete(file);
      }
    this.#rules = rules;
    this.#isFileOutdated = true;
    return holding;
  }

  /** Whether the server still has files where people have moved them from. */
  #isAnyLeft(): boolean {
    const places = [...this.left.keys()];
    for (const [file, away] of this.whereabouts())
      if (away && places.some((place) => isAtOrBelow(file, place))) return true;
    return false;
  }

  /** For a state that makes no sense. */
  clear(): void {
    const { files, sent, moved, folders, former } = this;
    for (const table of [files, sent, moved, folders, former]) table.clear();
    this.folderHead = undefined;
  }

  get folderHead(): FolderHead | undefined {
    return this.#head;
  }

  set folderHead(head: FolderHead | undefined) {
    this.#isHeadUnsaved ||= JSON.stringify(head) !== JSON.stringify(this.#head);
    this.#head = head;
  }

  /** Notes what both sides now have. */
  agree(path: string, base: FileBase): void {
    this.files.set(path, base);
    for (const table of [this.former, this.sent]) if (table.has(path)) table.delete(path);
  }

  /** All files that the server has or may have, and where people have taken them. */
  *whereabouts(): Generator<[path: string, away: Away | undefined]> {
    for (const [path, { away }] of this.files) yield [path, away];
    for (const [path, { away }] of this.sent) if (!this.files.has(path)) yield [path, away];
  }

  /** Notes where people have taken a file; nothing where it is back in its place. */
  noteAway(path: string, away: Away | undefined): void {
    const base = this.files.get(path);
    const sent = this.sent.get(path);
    if (base) this.files.set(path, { ...base, away });
    else if (sent) this.sent.set(path, { ...sent, away });
  }

  /** Both sides have a file at another place now. With `revision`, it is still what both agreed on. */
  follow(source: string, destination: string, revision?: number): void {
    const base = this.files.get(source)!;
    this.forget(source);
    this.files.set(destination, {
      ...base,
      away: undefined,
      revision: revision ?? base.revision,
    });
  }

  /** What was known of the file at this place counts no more. */
  forget(path: string): void {
    for (const table of [this.files, this.sent]) if (table.has(path)) table.delete(path);
  }

  /** `mustLast` is for what nobody could find out again after a power cut. */
  save({ mustLast = false } = {}): void {
    if (this.#isFileOutdated) {
      const writing = this.#writing();
      while (!writing.next().done);
      return;
    }
    // A line that names a file says all of it: what it leaves out of `sent` has ended.
    for (const path of this.files.unsaved)
      if (this.sent.has(path)) this.sent.unsaved.add(path);
      else this.sent.unsaved.delete(path);
    const tables = tableNames.map((name) => [name, this[name].changes()] as const);
    const changes = Object.fromEntries(tables.filter(([, changed]) => changed));
    if (this.#isHeadUnsaved) changes.head = (this.#head ?? null) as never;
    if (Object.keys(changes).length === 0) return;

    // A line that was cut by a full disk ends with the one after it, which says it all again.
    const line = Buffer.from(`\n${JSON.stringify(changes)}`);
    const { O_WRONLY, O_APPEND, O_CREAT, O_NOFOLLOW = 0 } = constants;
    const file = openSync(this.#log, O_WRONLY | O_APPEND | O_CREAT | O_NOFOLLOW, 0o600);
    try {
      for (let written = 0; written < line.length;) written += writeSync(file, line, written);
      if (mustLast) fsyncSync(file);
    } finally {
      closeSync(file);
    }
    if (mustLast && this.#logSize === 0) syncFolder(path.dirname(this.#log));
    this.#logSize += line.length;
    this.#forgetUnsaved();
  }

  /** Run at the end of a cycle. `turn` is waited for after each small step. */
  async tidy(turn: () => Promise<void> | undefined): Promise<void> {
    this.save();
    if (this.#logSize <= this.#fileSize * largestLogPart) return;
    const writing = this.#writing();
    try {
      while (!writing.next().done) await turn();
    } finally {
      writing.return(0);
    }
  }

  *#writing(): Generator<void> {
    this.#fileSize = yield* writingSyncState(this.#places.statePath, this.#pieces());
    // Its lines may as well be read once more: they end with what the file says.
    rmSync(this.#log, { force: true });
    this.#logSize = 0;
    this.#isFileOutdated = false;
    this.#forgetUnsaved();
  }

  #forgetUnsaved() {
    for (const name of tableNames) this[name].unsaved.clear();
    this.#isHeadUnsaved = false;
  }

  *#pieces(): Generator<string> {
    const { origin, root } = this.#places;
    yield JSON.stringify({ origin, root, selections: this.#rules }).slice(0, -1);
    for (const name of tableNames) {
      if (name === "folders") continue;
      yield `,"${name}":`;
      yield* tablePieces(this[name]);
    }
    if (this.#head) {
      yield `,"folderState":${JSON.stringify(this.#head).slice(0, -1)},"entries":`;
      yield* tablePieces(this.folders);
      yield "}";
    }
    yield "}";
  }

  /** Answers whether it is a state of these places. */
  #read(): boolean {
    const { statePath, origin, root } = this.#places;
    const saved = readSyncState(statePath);
    if (saved?.origin !== origin || saved.root !== root || !isRecord(saved.files)) return false;
    for (const name of tableNames) if (isRecord(saved[name])) this[name].take(saved[name] as never);
    if (isRecord(saved.folderState)) {
      const { entries, ...head } = saved.folderState as FolderState;
      this.#head = head;
      if (isRecord(entries)) this.folders.take(entries);
    }
    if (existsSync(this.#log)) this.#readLog();
    this.#forgetUnsaved();
    this.#fileSize = lstatSync(statePath).size;
    const mode = (saved.mode ?? "two-way") as SyncRule["mode"];
    this.#rules = (saved.selections as SyncRule[] | undefined) ?? [{ path: "", mode }];
    return true;
  }

  #readLog() {
    const bytes = readRegularFile(this.#log, { maxBytes: syncStateByteLimit });
    this.#logSize = bytes.length;
    for (const line of bytes.toString().split("\n")) {
      const changes = lineOfLog(line);
      if (!changes) continue;
      for (const path of Object.keys(changes.files ?? {})) this.sent.delete(path);
      for (const name of tableNames) this[name].take((changes[name] ?? {}) as never);
      if (changes.head !== undefined) this.#head = (changes.head as FolderHead | null) ?? undefined;
    }
  }
}

function* tablePieces(table: ReadonlyMap<string, unknown>): Generator<string> {
  let piece = "{";
  let count = 0;
  for (const [path, entry] of table) {
    if (count > 0) piece += ",";
    piece += `${JSON.stringify(path)}:${JSON.stringify(entry)}`;
    count += 1;
    if (count % entriesAtATime === 0) {
      yield piece;
      piece = "";
    }
  }
  yield `${piece}}`;
}

function areEqual(one: readonly SyncRule[], other: readonly SyncRule[]): boolean {
  return one === other || JSON.stringify(one) === JSON.stringify(other);
}

/** Nothing for a line that was cut. */
function lineOfLog(line: string): Record<string, unknown> | undefined {
  try {
    return line ? JSON.parse(line) : undefined;
  } catch {
    return undefined;
  }
}
