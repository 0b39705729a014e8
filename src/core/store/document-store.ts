// The owner of every open file. Pages and macros send whole models; the store
// checks them, keeps the latest one, drafts it on disk and saves it without ever
// losing what stood there before. Models are kept as they come and not copied:
// nobody changes one in place.
//
// All of this runs on the main process's one thread. Only reading a file and making the bytes
// of a save may wait; a draft that arrives meanwhile is newer than what is saved.

import { randomUUID } from "node:crypto";
import { lstatSync, realpathSync } from "node:fs";
import path from "node:path";
import {
  assertCopyDestination,
  mostOriginals,
  snapshotCopySources,
} from "../files/copy-destination";
import { entryAt } from "../files/entry-at";
import { explained } from "../files/explained";
import { fileError } from "../files/file-error";
import { folderIdentity } from "../files/folder-identity";
import { makeFolder } from "../files/make-folder";
import { modelJson, type ModelJson } from "../files/model-json";
import {
  defaultMaxBytes,
  hashRegularFile,
  isSameFile,
  readRegularFile,
} from "../files/read-regular-file";
import { sha256 } from "../files/sha256";
import { syncFolder } from "../files/sync-folder";
import { kindSuffix, type DocumentKind, type DocumentModel } from "../model/document-model";
import type { DocumentSession, DocumentView, FileVersion } from "../model/document-session";
import type { FirstLook } from "../model/first-look";
import { safeName } from "../model/text/safe-name";
import type { RecoveryItem } from "../model/zezavav-status";
import { checkedJson } from "./checked-json";
import type { StoreFormats } from "./contract";
import { kindFormat } from "./kind-format";
import { SpareRoom } from "./spare-room";
import { publishFile, standingFile, stillStands, type StandingFile } from "./publish-file";
import { readDocument, shownName, type LookAhead, type OpenOptions } from "./read-document";
import { recoveredSession } from "./recovered-session";
import { RecoveryDrafts } from "./recovery-drafts";
import { finishSaves, forgetSave, type SaveNote } from "./unfinished-saves";
import { readVersionEntries, shownVersions, type VersionEntry } from "./version-history";

const largeWorkbook = 100 * 1024; // bytes; smaller ones open in a moment

const newFileName = { replacement: "", longest: 100, otherwise: "Untitled" };

type CopyOptions = { sourcePath?: string | undefined; copySources?: readonly string[] };

type CommitCopyOptions = {
  /** What must stand at the target: this SHA-256, or with null nothing. Without it, what stands there now. */
  expectedHash?: string | null | undefined;
  /** The largest file that may be replaced. */
  maxPreviousBytes?: number;
};

export class DocumentStore {
  readonly dataDirectory: string;
  readonly workspace: string;
  readonly recoveryDirectory: string;
  readonly spareRoom: SpareRoom;
  /** Is given large workbooks before they have opened. */
  firstLook: FirstLook | undefined;
  /** In the order in which they were opened. */
  readonly sessions = new Map<string, DocumentSession>();

  readonly #formats: StoreFormats;
  readonly #drafts: RecoveryDrafts;
  #isEnding = false;
  /** Models never change, so each is checked once. */
  readonly #checked = new WeakSet<DocumentModel>();

  /**
   * Brings the saves to their end that a crash cut off, so it must come before
   * anything that reads the workspace, and only in the one running application.
   */
  constructor(dataDirectory: string, workspace: string, formats: StoreFormats) {
    this.dataDirectory = realFolder(dataDirectory);
    this.workspace = workspaceFolder(workspace);
    this.recoveryDirectory = path.join(this.dataDirectory, "recovery");
    this.#formats = formats;
    this.#drafts = new RecoveryDrafts(this.recoveryDirectory);
    this.spareRoom = new SpareRoom(this.recoveryDirectory);
    this.#drafts.tidy();
    finishSaves(this.recoveryDirectory, ({ session, target, sha256 }) => {
      if (session) this.#drafts.continueAt(session, target, sha256);
    });
  }

  // Open files

  session(id: string): DocumentSession {
    const session = this.sessions.get(id);
    if (!session) throw new Error("This document is no longer open.");
    return session;
  }

  view(session: DocumentSession): DocumentView {
    return {
      id: session.id,
      path: session.path ?? "",
      name: session.name,
      model: session.model,
      editable: session.editable,
      reason: [session.reason, session.unsavedNotice].filter(Boolean).join(" "),
      imported: session.source !== undefined,
      dirty: session.dirty,
      savedAt: session.savedAt,
      extension: extensionOf(session),
      macrosPreserved: session.macros !== undefined,
      macrosExecuted: session.macrosExecuted ?? false,
    };
  }

  create(kind: DocumentKind): DocumentView {
    const model = this.#blank(kind);
    return this.#add({ name: `Untitled${kindSuffix(kind)}`, model, editable: true, dirty: false });
  }

  /** Opens a ready model as a new, clean file. The files that it came from are never overwritten. */
  createFromModel(
    model: DocumentModel,
    name: string,
    { sourcePath, copySources }: CopyOptions = {},
  ): DocumentView {
    this.validateModel(model);
    const sources = snapshotCopySources(copySources);
    const originals = protectedOriginals(sourcePath ? [sourcePath, ...sources] : sources);
    const others = originals.filter((original) => original !== sourcePath);
    return this.#add({
      name: safeName(name, newFileName) + kindSuffix(model.kind),
      model,
      editable: true,
      dirty: false,
      ...(sourcePath && { sourcePath }),
      ...(others.length > 0 && { copySources: snapshotCopySources(others) }),
    });
  }

  /**
   * Others are answered while a file is read, and a large workbook can be looked at long before
   * it is open.
   */
  async open(filename: string, options: OpenOptions = {}): Promise<DocumentView> {
    const file = path.resolve(filename);
    const id = randomUUID();
    try {
      const lookAhead = this.firstLook && this.#lookingAhead(this.firstLook, id, file);
      return this.#add({ id, ...(await this.#read(file, options, lookAhead)) });
    } catch (error) {
      this.firstLook?.end(id);
      throw error;
    }
  }

  #lookingAhead(firstLook: FirstLook, id: string, file: string): LookAhead {
    return (place) => ({
      cells: firstLook.cells,
      model: (model) => {
        const view = this.view({
          id,
          path: place.isCopy ? undefined : file,
          name: shownName(file, place, model.kind),
          extension: place.macroExtension,
          model,
          editable: false,
          dirty: false,
        });
        firstLook.view({ ...view, isOpening: true });
      },
    });
  }

  async #read(
    file: string,
    options: OpenOptions = {},
    lookAhead?: LookAhead,
  ): Promise<Omit<DocumentSession, "id">> {
    const status = entryAt(file);
    if (status && (!status.isFile() || status.size > defaultMaxBytes))
      throw new Error("Choose a regular supported document or spreadsheet up to 10 MiB.");
    const bytes = readRegularFile(file, { expected: status });
    const read = await readDocument(file, {
      bytes,
      options,
      formats: this.#formats,
      lookAhead: bytes.length < largeWorkbook ? undefined : lookAhead,
    });
    const { result, isCopy, macroExtension } = read;
    const hash = sha256(bytes);
    // It opens as it is by now, and not at all where it was moved away.
    if (!isSameFile(status!, lstatSync(file)) && hashRegularFile(file) !== hash)
      return this.#read(file, options, lookAhead);
    return {
      ...(isCopy ? { sourcePath: file } : { path: file, hash, folder: folderIdentity(file) }),
      name: shownName(file, read, result.model.kind),
      model: result.model,
      editable: result.editable,
      reason: read.reason,
      dirty: false,
      ...(macroExtension && {
        extension: macroExtension,
        macros: { archive: bytes, extension: path.extname(file).slice(1).toLowerCase() },
      }),
      ...(result.preserveArchive && { source: { archive: read.archive, model: result.model } }),
    };
  }

  close(
    id: string,
    {
      discard = false,
      discardChanges = false,
    }: { discard?: boolean; discardChanges?: boolean } = {},
  ): true {
    const session = this.session(id);
    if (discardChanges) this.clearDraft(id);
    else if (session.dirty && !discard)
      throw new Error("Save this document or keep its recovery draft before closing.");
    this.sessions.delete(id);
    return true;
  }

  // Checks

  validateModel<Model extends DocumentModel>(model: Model): Model {
    this.#check(model);
    return model;
  }

  /** Whether a model may become the content of an open file. */
  validate(id: string, model: DocumentModel): true {
    this.#accept(id, model);
    return true;
  }

  /** The same, but others are answered meanwhile. A draft of this model then takes little time. */
  async validateInSteps(id: string, model: DocumentModel): Promise<true> {
    if (model?.kind === "workbook" && !this.#checked.has(model))
      await this.#formats.workbook.checkInSteps?.(model);
    return this.validate(id, model);
  }

  // Recovery drafts

  draft(id: string, model: DocumentModel): { dirty: true } {
    const json = this.#accept(id, model);
    this.#keepDraft(this.session(id), model, json);
    return { dirty: true };
  }

  /**
   * Drafts a model with input that isn't entered yet, such as half a comment. The open file
   * stays as it is. Without a model the input was given up, and leaves the draft again.
   */
  draftUnfinished(id: string, model: DocumentModel | undefined): { dirty: boolean } {
    const session = this.session(id);
    if (model) this.#writeDraft({ ...session, model }, this.#accept(id, model));
    else if (session.dirty) this.#writeDraft(session, undefined);
    else this.clearDraft(id);
    return { dirty: session.dirty };
  }

  recovery(): RecoveryItem[] {
    return this.#drafts.list();
  }

  /** Opens a draft as the file that it was. A file that is still open is newer than its draft. */
  recover(id: string): DocumentView {
    if (!/^[0-9a-f-]+$/.test(id)) throw new Error("Invalid recovery item.");
    const open = this.sessions.get(id);
    if (open) return this.view(open);
    const session = recoveredSession(this.#drafts.read(id), this.#drafts, this.#formats);
    this.sessions.set(id, session);
    return this.view(session);
  }

  /**
   * From now on drafts may use up the spare room: there is no later to keep it for. Fails if some
   * don't fit all the same.
   */
  beginLastDrafts(): void {
    this.#isEnding = true;
    const failures = [...this.sessions.values()].flatMap((session) => {
      try {
        if (session.dirty) this.#writeDraft(session, undefined);
        return [];
      } catch (error) {
        return [error];
      }
    });
    if (failures.length > 0) throw failures[0];
  }

  /** The same for one file: what the user leaves to Recovery has to be there. */
  writeLastDraft(id: string): void {
    this.#writeDraft(this.session(id), undefined, { isLast: true });
  }

  clearDraft(id: string): void {
    this.#drafts.clear(id);
  }

  // Saves and copies

  /** The bytes of the file that a model becomes. */
  async serialize(
    id: string,
    model: DocumentModel,
    {
      macroTemplate = false,
      macroArchive,
    }: { macroTemplate?: boolean; macroArchive?: Uint8Array | undefined } = {},
  ): Promise<Uint8Array> {
    this.validate(id, model);
    const { source, macros } = this.session(id);
    if (macroArchive !== undefined && !(macros && isMacroArchive(macroArchive)))
      throw new Error("Invalid edited macro archive.");
    if (model.kind === "text") return Buffer.from(model.text);

    const format = kindFormat(this.#formats, model.kind);
    if (source && !macros && format.isUnchanged(source.model, model)) return source.archive;
    const bytes = await format.write(model, source);
    if (!macros) return bytes;
    const original = macroArchive ?? macros.archive;
    const { restoreMacroOffice } = this.#formats.packages;
    return restoreMacroOffice(bytes, original, macros.extension, { asTemplate: macroTemplate });
  }

  /** Saves to the file's own place, or to a new one that becomes its own. */
  async save(
    id: string,
    model: DocumentModel,
    filename = "",
    { allowReplace = false }: { allowReplace?: boolean } = {},
  ): Promise<DocumentView> {
    const json = this.#accept(id, model);
    const session = this.session(id);
    const { target, standing, folder } = this.#placeOfSave(session, filename, allowReplace);
    const draftFailure = this.#failureOfDraft(session, model, json);
    const { editVersion } = session;
    try {
      if (target === session.path && !standing && this.hasLostFolder(session)) throw folderGone();
      const bytes = await this.serialize(id, model);
      const isInPlace = standing !== undefined || folderIdentity(target) === folder;
      if (!isInPlace || !stillStands(target, standing))
        throw fileError(
          "EXTERNAL_CHANGE",
          "The file changed while saving. Your draft is safe in Recovery. Save a separate copy.",
        );
      const source = this.#sourceAfterSave(session, model, bytes);
      const note = publishFile(this, target, bytes, {
        expectedHash: standing?.hash,
        session: id,
      });
      Object.assign(session, source, {
        path: target,
        folder: folderIdentity(target),
        name: path.basename(target),
        hash: note.sha256,
        savedAt: Date.now(),
        unsavedNotice: undefined,
      });
      this.#settleDraft(session, editVersion === session.editVersion ? model : undefined, note);
      return this.view(session);
    } catch (error) {
      if (draftFailure) throw notSaved(error, draftFailure);
      throw explained(
        error,
        "Your original and your Recovery draft are safe. Save to another place, or try again.",
      );
    } finally {
      this.spareRoom.renew();
    }
  }

  /** Whether nothing, or another folder, is now where the file stood: its drive may be unplugged. */
  hasLostFolder({ path: file, folder }: DocumentSession): boolean {
    if (!file) return false;
    const now = folderIdentity(file);
    return now === undefined || (folder !== undefined && now !== folder);
  }

  /** Writes a copy or an export. A file that it replaces becomes an earlier version. */
  commitCopy(
    target: string,
    bytes: Uint8Array,
    { expectedHash, maxPreviousBytes = defaultMaxBytes }: CommitCopyOptions = {},
  ): { path: string } {
    try {
      const expected =
        expectedHash === undefined ? standingFile(target, maxPreviousBytes)?.hash : expectedHash;
      const note = publishFile(this, target, bytes, {
        expectedHash: expected ?? undefined,
        maxPreviousBytes,
      });
      syncFolder(path.dirname(target));
      forgetSave(this.recoveryDirectory, note);
      return { path: target };
    } catch (error) {
      throw explained(error, "Your files are kept as they were.");
    } finally {
      this.spareRoom.renew();
    }
  }

  /** The files that a copy of this one must never overwrite. */
  copySources(
    id: string,
    { protectCurrent = true }: { protectCurrent?: boolean } = {},
  ): readonly string[] {
    const { path: current, sourcePath, copySources = [] } = this.session(id);
    const originals = [protectCurrent ? current : undefined, sourcePath, ...copySources];
    return snapshotCopySources([
      ...new Set(originals.filter((original) => original !== undefined)),
    ]);
  }

  assertSeparateCopy(id: string, target: string, options?: { protectCurrent?: boolean }): void {
    assertCopyDestination(path.resolve(target), this.copySources(id, options));
  }

  // Earlier versions

  versionEntries(id: string): VersionEntry[] {
    const { path: target } = this.session(id);
    return target ? readVersionEntries(this, target) : [];
  }

  versions(id: string): FileVersion[] {
    return shownVersions(this.versionEntries(id));
  }

  /** Opens an earlier version as a file of its own, which can't overwrite the current one. */
  async openVersion(id: string, versionId: string): Promise<DocumentView> {
    if (!/^[0-9a-f-]{36}$/.test(versionId))
      throw new Error("Choose an earlier version from this file.");
    const entry = this.versionEntries(id).find((version) => version.id === versionId);
    if (!entry)
      throw new Error("This earlier version is unavailable. The current file is unchanged.");
    const originals = protectedOriginals([...this.copySources(id), entry.previous]);
    const status = entryAt(entry.previous);
    if ("sha256" in entry && hashRegularFile(entry.previous) !== entry.sha256)
      throw new Error("This earlier version changed. The current file is unchanged.");

    const { name, ext } = path.parse(this.session(id).name);
    const version = await this.#read(entry.previous);
    const now = entryAt(entry.previous);
    if (!status || !now || !isSameFile(status, now))
      throw new Error("This earlier version is still changing. Wait and try again.");
    const view = this.#add({
      ...version,
      path: undefined,
      folder: undefined,
      sourcePath: undefined,
      hash: undefined,
      copySources: snapshotCopySources(originals),
      name: `${name} - recovered version${ext}`,
      unsavedNotice: version.editable
        ? "Earlier version opened as a separate file. Save a copy to keep it."
        : "Earlier version opened read-only. The original version and current file are unchanged.",
    });
    if (!version.editable) return view;
    try {
      this.draft(view.id, view.model);
    } catch (error) {
      this.sessions.delete(view.id);
      throw error;
    }
    return this.view(this.session(view.id));
  }

  #add(session: Omit<DocumentSession, "id"> & { id?: string }): DocumentView {
    const added = { id: randomUUID(), ...session };
    this.sessions.set(added.id, added);
    return this.view(added);
  }

  #blank(kind: DocumentKind): DocumentModel {
    if (kind === "text") return { kind, text: "" };
    if (kind !== "document" && kind !== "workbook") throw new Error("Unsupported document type.");
    return this.validateModel(kindFormat(this.#formats, kind).blank());
  }

  /** The model as JSON, where the check had to make it. */
  #check(model: DocumentModel): ModelJson | undefined {
    if (this.#checked.has(model)) return undefined;
    const json = checkedJson(model, this.#formats);
    this.#checked.add(model);
    return json;
  }

  #accept(id: string, model: DocumentModel): ModelJson | undefined {
    const { editable, source, model: current } = this.session(id);
    if (!editable) throw new Error("This imported file is read-only.");
    const json = this.#check(model);
    if (model.kind !== current.kind) throw new Error("Document type changed.");
    if (model.kind !== "text") {
      const format = kindFormat(this.#formats, model.kind);
      if (source) format.checkEdit?.(source.model, model, source.archive);
      format.checkGrowth?.(current, model);
    }
    return json;
  }

  #keepDraft(session: DocumentSession, model: DocumentModel, json: ModelJson | undefined): void {
    session.model = model;
    session.editVersion = (session.editVersion ?? 0) + 1;
    // Before the disk can refuse: what has no draft must at least be asked about.
    session.dirty = true;
    this.#writeDraft(session, json);
  }

  #writeDraft(
    session: DocumentSession,
    json: ModelJson | undefined,
    { isLast = this.#isEnding } = {},
  ): void {
    const write = () => this.#drafts.write(session, () => json ?? modelJson(session.model));
    try {
      if (isLast) this.spareRoom.lend(write);
      else write();
    } catch (error) {
      const { message } = explained(
        error,
        "Your latest edits are still open here, but they are not in Recovery yet.",
      ) as Error;
      throw fileError("NO_DRAFT", message, { cause: error });
    }
  }

  /** A draft that can't be written is no reason to save nothing. */
  #failureOfDraft(
    session: DocumentSession,
    model: DocumentModel,
    json: ModelJson | undefined,
  ): Error | undefined {
    try {
      this.#keepDraft(session, model, json);
      return undefined;
    } catch (error) {
      return error as Error;
    }
  }

  /** Where a save goes, and the file that it may replace there. */
  #placeOfSave(
    session: DocumentSession,
    filename: string,
    allowReplace: boolean,
  ): { target: string; standing: StandingFile | undefined; folder: string | undefined } {
    const place = filename || session.path;
    if (!place) throw new Error("Choose a save location.");
    const target = path.resolve(place);
    this.assertSeparateCopy(session.id, target, { protectCurrent: false });
    const extension = extensionOf(session);
    if (path.extname(target).toLowerCase() !== extension)
      throw new Error(`Use ${extension} for this document.`);
    const isOwn = target === session.path;
    // No file that opens is larger, so another program wrote this one.
    const hasGrown = isOwn && (entryAt(target)?.size ?? 0) > defaultMaxBytes;
    const standing = hasGrown ? undefined : standingFile(target);
    const isExpected = isOwn ? standing?.hash === session.hash : allowReplace;
    if (hasGrown || (standing && !isExpected))
      throw fileError(
        "EXTERNAL_CHANGE",
        "This file changed outside Tamwick. Save a separate copy to keep both versions.",
      );
    return { target, standing, folder: folderIdentity(target) };
  }

  /** What the next save patches. */
  #sourceAfterSave(
    session: DocumentSession,
    model: DocumentModel,
    bytes: Uint8Array,
  ): Partial<DocumentSession> {
    if (model.kind === "text") return {};
    const extension = extensionOf(session).slice(1);
    const macros = session.macros && { archive: bytes, extension };
    if (!session.source || !kindFormat(this.#formats, model.kind).renewsSource) return { macros };
    const archive = macros
      ? this.#formats.packages.normalizeMacroOffice(bytes, extension).bytes
      : bytes;
    return { macros, source: { archive, model } };
  }

  /** `saved` is missing where edits arrived during the save: then those are the draft. */
  #settleDraft(session: DocumentSession, saved: DocumentModel | undefined, note: SaveNote): void {
    if (saved) {
      session.model = saved;
      session.dirty = false;
    }
    try {
      // Only a file that outlasts a power cut makes its draft needless.
      syncFolder(path.dirname(note.target));
      if (saved) this.#drafts.clear(session.id);
      else this.#drafts.write(session, () => modelJson(session.model));
      forgetSave(this.recoveryDirectory, note);
    } catch {
      // The file is saved. With its note still there, the next start mends the
      // draft; until then the next edit writes it anew and reports what is wrong.
    }
  }
}

function folderGone() {
  return fileError(
    "FOLDER_GONE",
    "This folder is no longer there. Your work is kept in Recovery: save a separate copy.",
  );
}

/** Nothing may be called safe here that isn't. */
function notSaved(error: unknown, draftFailure: Error): Error {
  const { code } = error as NodeJS.ErrnoException;
  const sentence = `This file was not saved. ${draftFailure.message} Save to another disk.`;
  return Object.assign(new Error(sentence, { cause: error }), { code });
}

function extensionOf({ extension, model }: DocumentSession): string {
  return extension ?? kindSuffix(model.kind);
}

/** Distinct, and not too many. */
function protectedOriginals(paths: readonly string[]): string[] {
  const originals = [...new Set(paths)];
  if (originals.length > mostOriginals)
    throw new Error("This copy has too many source files. Open a saved local copy first.");
  return originals;
}

function isMacroArchive(value: unknown): value is Uint8Array {
  return value instanceof Uint8Array && value.length <= defaultMaxBytes;
}

/** With the folders in it that users find there from the first day. */
function workspaceFolder(wanted: string): string {
  try {
    const folder = realFolder(wanted);
    for (const name of ["Documents", "Spreadsheets", "Tasks"]) makeFolder(path.join(folder, name));
    return folder;
  } catch (error) {
    throw explained(
      error,
      `Your files are kept in “${wanted}”. Make sure that you may write there, then start again.`,
    );
  }
}

/**
 * Creates the folder where it is missing. Users may keep either folder elsewhere and link to
 * it; below its real path, no link is followed.
 */
function realFolder(folder: string): string {
  makeFolder(folder);
  return realpathSync.native(folder);
}
