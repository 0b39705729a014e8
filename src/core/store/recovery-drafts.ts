// The recovery drafts on disk: for each open file with changes its latest model,
// and the Office packages that a save of it needs. A draft that can be read can
// also be recovered, whenever the application is killed.
//
// One draft is up to 9 MiB and there may be many, while the list of them is asked
// for all the time. So the list remembers what it knows about each file for as
// long as the file stays the same, and reads only the ends of those it doesn't know.

import {
  closeSync,
  constants,
  openSync,
  readSync,
  readdirSync,
  renameSync,
  rmSync,
  type Stats,
} from "node:fs";
import path from "node:path";
import { atomicFile, removeUnfinishedFiles } from "../files/atomic-file";
import { entryAt } from "../files/entry-at";
import { makeFolder } from "../files/make-folder";
import { folderIdentity } from "../files/folder-identity";
import { modelJson, type ModelJson } from "../files/model-json";
import {
  defaultMaxBytes,
  hashRegularFile,
  isSameFile,
  readRegularFile,
} from "../files/read-regular-file";
import { sha256 } from "../files/sha256";
import { syncFolder } from "../files/sync-folder";
import { withKindsInCells } from "../model/cell-kinds";
import type { DocumentKind, DocumentModel } from "../model/document-model";
import type { DocumentSession } from "../model/document-session";
import type { RecoveryItem } from "../model/zezavav-status";

const largestDraft = 9 * 1024 * 1024; // bytes

export type RecoveryDraft = {
  version: 1;
  id: string;
  path?: string | undefined;
  sourcePath?: string | undefined;
  copySources?: readonly string[] | undefined;
  name: string;
  hash?: string | undefined;
  /** Tells the folder of `path` from another one that came to the same place. */
  folder?: string | undefined;
  model: DocumentModel;
  sourceArchiveHash?: string | undefined;
  sourceMacroArchiveHash?: string | undefined;
  /** Without its dot. */
  sourceMacroExtension?: string | undefined;
  extension?: string | undefined;
  /** Milliseconds since 1970. */
  updated: number;
};

type DraftFacts = Omit<RecoveryDraft, "model">;

type KnownDraft = {
  status: Stats;
  /** Nothing for a file that is no readable draft. */
  item: RecoveryItem | undefined;
  /** What this process wrote last, to tell when writing it again would change nothing. */
  model?: WeakRef<DocumentModel>;
  facts?: string;
};

const draftName = /^[0-9a-f-]+\.json$/;
const packageName = /^([0-9a-f-]+)\.source\.(docx|xlsx|macro)(\.next)?$/;

export class RecoveryDrafts {
  readonly #folder: string;
  readonly #known = new Map<string, KnownDraft>();
  readonly #packages = new Map<string, { status: Stats; hash: string }>();
  readonly #hashes = new WeakMap<Uint8Array, string>();

  constructor(folder: string) {
    this.#folder = folder;
    makeFolder(folder);
  }

  /** Removes what was left by writes and removals that a crash cut off. */
  tidy(): void {
    removeUnfinishedFiles(this.#folder);
    const names = new Set(readdirSync(this.#folder));
    for (const name of names) {
      const id = packageName.exec(name)?.[1];
      if (id && !names.has(`${id}.json`)) rmSync(this.#at(name), { force: true });
    }
  }

  /**
   * Keeps a file's latest model. The packages that it needs are kept before it names
   * them, and those that the draft before it named until then.
   */
  write(session: DocumentSession, modelJson: () => ModelJson): void {
    const facts = this.#factsOf(session);
    if (this.#stands(session, JSON.stringify(facts))) return;

    const replaced = packagesOf(session).filter(
      ({ name, archive }) => this.#hashOfKept(name) !== this.#hashOf(archive),
    );
    for (const { name, archive } of replaced) atomicFile(this.#at(`${name}.next`), archive);
    const updated = Date.now();
    this.#put({ ...facts, updated }, modelJson());
    for (const { name, archive } of replaced) {
      renameSync(this.#at(`${name}.next`), this.#at(name));
      this.#packages.set(name, { status: entryAt(this.#at(name))!, hash: this.#hashOf(archive) });
    }

    this.#known.set(`${session.id}.json`, {
      status: entryAt(this.#at(`${session.id}.json`))!,
      item: { id: session.id, name: session.name, updated },
      model: new WeakRef(session.model),
      facts: JSON.stringify(facts),
    });
  }

  /** A save reached its file, but the application ended before the draft could say so. */
  continueAt(id: string, target: string, hash: string): void {
    if (!entryAt(this.#at(`${id}.json`))) return;
    const { model, ...facts } = readRecoveryRecord(this.#folder, id);
    const folder = folderIdentity(target);
    const moved = { ...facts, path: target, name: path.basename(target), hash, folder };
    this.#put(moved, modelJson(model));
  }

  /** Newest first. What is no readable draft is left alone and not listed. */
  list(): RecoveryItem[] {
    const names = readdirSync(this.#folder).filter((name) => draftName.test(name));
    const standing = new Set(names);
    for (const name of this.#known.keys()) if (!standing.has(name)) this.#known.delete(name);
    return names
      .map((name) => this.#itemOf(name))
      .filter((item) => item !== undefined)
      .sort((one, other) => other.updated - one.updated);
  }

  /** The package that a draft names by its hash. */
  readPackage(
    id: string,
    kind: PackageKind,
    hash: string,
    sentences: { invalid: string; changed: string },
  ): Buffer {
    const name = `${id}.source.${kind}`;
    const candidates = [this.#at(name), this.#at(`${name}.next`)]
      .map((file) => ({ file, status: entryAt(file) }))
      .filter(({ status }) => status?.isFile() && status.size <= defaultMaxBytes);
    if (candidates.length === 0) throw new Error(sentences.invalid);
    for (const { file, status } of candidates) {
      const bytes = readRegularFile(file, { expected: status! });
      if (sha256(bytes) !== hash) continue;
      // The next draft will write to the other name, and this one is needed until then.
      if (file !== this.#at(name)) renameSync(file, this.#at(name));
      return bytes;
    }
    throw new Error(sentences.changed);
  }

  read(id: string): RecoveryDraft {
    return readRecoveryRecord(this.#folder, id);
  }

  clear(id: string): void {
    // The draft goes first: one without its packages could not be recovered.
    rmSync(this.#at(`${id}.json`), { force: true });
    for (const kind of ["xlsx", "docx", "macro"])
      for (const ending of ["", ".next"])
        rmSync(this.#at(`${id}.source.${kind}${ending}`), { force: true });
  }

  #put(facts: DraftFacts, modelJson: ModelJson): void {
    atomicFile(this.#at(`${facts.id}.json`), draftPieces(facts, modelJson));
    // The names of the draft and of its packages outlast a power cut, as their bytes do.
    syncFolder(this.#folder);
  }

  #at(name: string): string {
    return path.join(this.#folder, name);
  }

  #factsOf(session: DocumentSession): Omit<DraftFacts, "updated"> {
    const { id, path, folder, sourcePath, copySources, name, hash } = session;
    const { source, macros, extension } = session;
    return {
      version: 1,
      id,
      path,
      sourcePath,
      copySources,
      name,
      hash,
      folder,
      sourceArchiveHash: source && this.#hashOf(source.archive),
      sourceMacroArchiveHash: macros && this.#hashOf(macros.archive),
      sourceMacroExtension: macros?.extension,
      extension,
    };
  }

  /** Whether the draft on disk already says all this. */
  #stands(session: DocumentSession, facts: string): boolean {
    const known = this.#known.get(`${session.id}.json`);
    if (known?.facts !== facts || known.model?.deref() !== session.model) return false;
    const status = entryAt(this.#at(`${session.id}.json`));
    return status !== undefined && isSameFile(known.status, status);
  }

  #itemOf(name: string): RecoveryItem | undefined {
    const status = entryAt(this.#at(name));
    if (!status) return undefined;
    const known = this.#known.get(name);
    if (known && isSameFile(known.status, status)) return known.item;
    const item = readItem(this.#folder, path.basename(name, ".json"), status);
    this.#known.set(name, { status, item });
    return item;
  }

  /** Packages never change in memory, so each is hashed once. */
  #hashOf(archive: Uint8Array): string {
    const hash = this.#hashes.get(archive) ?? sha256(archive);
    this.#hashes.set(archive, hash);
    return hash;
  }

  #hashOfKept(name: string): string | undefined {
    const status = entryAt(this.#at(name));
    if (!status?.isFile()) return undefined;
    const known = this.#packages.get(name);
    if (known && isSameFile(known.status, status)) return known.hash;
    const hash = hashRegularFile(this.#at(name), { maxBytes: Infinity });
    this.#packages.set(name, { status, hash });
    return hash;
  }
}

type PackageKind = "docx" | "xlsx" | "macro";

export function sourceKind(kind: DocumentKind): PackageKind {
  return kind === "workbook" ? "xlsx" : "docx";
}

function packagesOf({ id, model, source, macros }: DocumentSession) {
  return [
    { name: `${id}.source.macro`, archive: macros?.archive },
    { name: `${id}.source.${sourceKind(model.kind)}`, archive: source?.archive },
  ].filter((kept): kept is { name: string; archive: Uint8Array } => kept.archive !== undefined);
}

/** The model is large and is JSON already, so the rest is written around it. */
function draftPieces(facts: DraftFacts, modelJson: ModelJson): Uint8Array[] {
  const { version, id, path, sourcePath, copySources, name, hash, updated, ...rest } = facts;
  const before = JSON.stringify({ version, id, path, sourcePath, copySources, name, hash });
  const after = JSON.stringify({ ...rest, updated });
  return [
    Buffer.from(`${before.slice(0, -1)},"model":`),
    ...modelJson,
    Buffer.from(`,${after.slice(1)}`),
  ];
}

function readRecoveryRecord(folder: string, id: string): RecoveryDraft {
  const bytes = readRegularFile(path.join(folder, `${id}.json`), { maxBytes: largestDraft });
  const draft = parseDraft(bytes.toString());
  if (draft?.id !== id) throw new Error("Recovery item does not match the saved draft.");
  return draft;
}

function parseDraft(text: string): RecoveryDraft {
  try {
    const draft = JSON.parse(text) as RecoveryDraft;
    return { ...draft, model: withKindsInCells(draft?.model) };
  } catch (error) {
    throw new Error("This recovery draft is damaged and can’t be opened. It is kept as it is.", {
      cause: error,
    });
  }
}

function readItem(folder: string, id: string, status: Stats): RecoveryItem | undefined {
  if (!status.isFile() || status.size > largestDraft) return undefined;
  try {
    const draft =
      readEnds(path.join(folder, `${id}.json`), status.size) ?? readRecoveryRecord(folder, id);
    const { name, updated } = draft;
    const isItem = draft.id === id && typeof name === "string" && Number.isFinite(updated);
    return isItem ? { id, name, updated } : undefined;
  } catch {
    return undefined;
  }
}

/**
 * What stands before and after the model. Drafts are written in one step, so one
 * with both its ends is whole. Nothing for a file that looks different.
 */
function readEnds(filename: string, size: number): DraftFacts | undefined {
  const file = openSync(filename, constants.O_RDONLY | (constants.O_NOFOLLOW ?? 0));
  try {
    const start = Buffer.alloc(Math.min(size, 4_096));
    const end = Buffer.alloc(Math.min(size, 64));
    readSync(file, start, 0, start.length, 0);
    readSync(file, end, 0, end.length, size - end.length);
    // Inside a text of the draft these quotation marks would be escaped.
    const model = start.indexOf(',"model":{');
    const updated = /,"updated":(\d+)\}$/.exec(end.toString("latin1"))?.[1];
    if (model < 0 || !updated) return undefined;
    const facts = JSON.parse(`${start.toString("utf8", 0, model)}}`) as DraftFacts;
    return { ...facts, updated: Number(updated) };
  } finally {
    closeSync(file);
  }
}
