// The open files as the page knows them: the latest model of each, its recovery
// drafts and its saves. Whatever the user types is in a draft on disk within five
// seconds, and no answer of the main process replaces what was typed meanwhile.

import type { Tamwick } from "../../../core/bridge/tamwick";
import type { DocumentModel } from "../../../core/model/document-model";
import type { DocumentView } from "../../../core/model/document-session";
import type { RecoveryItem } from "../../../core/model/zezavav-status";
import { failureMessage } from "../../failure-message";
import type { Report } from "../../look/window-notice";
import { TypingPause } from "../../typing-pause";
import type { Flush } from "../editor-props";

const unfinishedInput = "Finish or cancel the current edit before closing.";

/** What becomes of unsaved changes when a file closes. */
export type CloseChoice = "keepDraft" | "discard";

type Draft = {
  model: DocumentModel;
  /** Settles when this draft and all before it have been answered. */
  done: Promise<void>;
};

export class OpenFiles {
  /** In the order in which they were first shown. */
  readonly #records = new Map<string, DocumentView>();
  readonly #flushes = new Map<string, Flush>();
  /** Files with input that no model holds yet, and how to get the model as if it had been entered. */
  readonly #unfinished = new Map<string, () => DocumentModel>();
  readonly #pauses = new Map<string, TypingPause>();
  /** The last draft of each file that was sent and not refused. */
  readonly #drafts = new Map<string, Draft>();
  /** Out of reach already: what somebody typed there until the answer comes would be lost. */
  readonly #closing = new Set<string>();
  /** The unsaved files as they were when the window was about to close. */
  readonly #handedOver = new Map<string, DocumentView>();
  readonly #listeners = new Set<() => void>();

  constructor(
    private readonly request: Tamwick["request"],
    /** The message line for the drafts of one file. */
    private readonly reportOn: (id: string) => Report,
  ) {}

  readonly subscribe = (listener: () => void) => {
    this.#listeners.add(listener);
    return () => void this.#listeners.delete(listener);
  };

  get(id: string | null): DocumentView | undefined {
    return id === null ? undefined : this.#records.get(id);
  }

  all(): DocumentView[] {
    return [...this.#records.values()];
  }

  /** A known file keeps its place. */
  store(view: DocumentView) {
    this.#records.set(view.id, view);
    this.#tell();
  }

  /** Forgets a file that the main process doesn't have. */
  drop(id: string) {
    this.#pauses.get(id)?.end();
    this.#pauses.delete(id);
    this.#records.delete(id);
    this.#flushes.delete(id);
    this.#unfinished.delete(id);
    this.#drafts.delete(id);
    this.#closing.delete(id);
    this.#tell();
  }

  /** Takes the model that an editor made. */
  change(id: string, model: DocumentModel) {
    const file = this.#records.get(id);
    if (!file) return;
    this.store({ ...file, model, dirty: true });
    this.#planDraft(id);
  }

  /** Input under way: the next draft holds it. Null when it was entered or given up. */
  setUnfinished(id: string, withInput: (() => DocumentModel) | null) {
    const wasUnfinished = this.#unfinished.has(id);
    if (!this.#records.has(id) || (!withInput && !wasUnfinished)) return;
    if (withInput) this.#unfinished.set(id, withInput);
    else this.#unfinished.delete(id);
    this.#planDraft(id);
    if (wasUnfinished !== (withInput !== null)) this.#tell();
  }

  /** Whether the file on disk has all that the user sees. */
  isSaved(id: string): boolean {
    return !this.#records.get(id)?.dirty && !this.#unfinished.has(id);
  }

  isClosing(id: string): boolean {
    return this.#closing.has(id);
  }

  /** Keeps a function that hands over input which no model holds yet. */
  registerFlush(key: string, flush: Flush | null) {
    if (flush) this.#flushes.set(key, flush);
    else this.#flushes.delete(key);
  }

  /**
   * Brings every edit of the file into a draft and gives the record to send. A draft that can't
   * be written is told of, and stops nothing.
   */
  async prepare(id: string): Promise<DocumentView> {
    await this.#takeInput(id);
    await this.#tryDraft(id);
    return this.#record(id);
  }

  async #takeInput(id: string) {
    this.#handedOver.clear();
    await this.#flushes.get(id)?.();
  }

  #record(id: string): DocumentView {
    const file = this.#records.get(id);
    if (!file) throw new Error("This document is no longer open.");
    return file;
  }

  /** That the latest words have no draft is told until they have one. */
  async #tryDraft(id: string): Promise<void> {
    const report = this.reportOn(id);
    await this.#writeDraft(id).then(
      () => report(""),
      (failure: unknown) => report(failureMessage(failure)),
    );
  }

  async #writeDraft(id: string): Promise<void> {
    this.#pauses.get(id)?.end();
    const file = this.#records.get(id);
    if (!file?.editable) return;
    const last = this.#drafts.get(id);
    const unfinished = this.#withInput(id);
    const model = unfinished ?? file.model;
    // Only input that was given up can have left a draft of a saved file.
    const isGivenUp = !unfinished && !file.dirty;
    if (isGivenUp ? !last : last?.model === model) return last?.done;

    const sent = isGivenUp
      ? this.request("draft", { id })
      : this.request("draft", { id, model, ...(unfinished && { unfinished: true }) });
    const draft = { model, done: inOrder(last?.done, sent) };
    this.#drafts.set(id, draft);
    try {
      await draft.done;
      if (isGivenUp && this.#drafts.get(id) === draft) this.#drafts.delete(id);
    } catch (failure) {
      if (this.#drafts.get(id) === draft) this.#drafts.delete(id);
      throw failure;
    }
  }

  #withInput(id: string): DocumentModel | undefined {
    try {
      return this.#unfinished.get(id)?.();
    } catch {
      return undefined; // What can't be entered says so when somebody tries.
    }
  }

  /** Null when the user cancelled. */
  async save(id: string, saveAs = false): Promise<DocumentView | null> {
    await this.#takeInput(id);
    // Where no draft can be written, a save is needed all the more.
    await this.#writeDraft(id).catch(() => {});
    const before = this.#record(id);
    const saved = await this.#requestSave(before, saveAs);
    const after = this.#records.get(id);
    if (!saved || !after) return saved;
    // A save clears the draft on disk, and nobody misses one any more.
    this.#drafts.delete(id);
    this.reportOn(id)("");
    // Editors know their model by its identity, so the answer's copy stays out.
    this.store({ ...saved, model: after.model, dirty: after !== before || saved.dirty });
    if (after !== before || this.#unfinished.has(id)) await this.#writeDraft(id);
    return saved;
  }

  async #requestSave({ id, model }: DocumentView, saveAs: boolean) {
    try {
      return await this.request("save", { id, model, saveAs });
    } catch (failure) {
      const file = this.#records.get(id);
      const { code = "" } = failure as { code?: string };
      // What was saved once is no longer there, or another program has replaced it.
      if (file && ["FOLDER_GONE", "EXTERNAL_CHANGE"].includes(code))
        this.store({ ...file, dirty: true });
      throw failure;
    }
  }

  /**
   * Closes the file, or tells that the user must choose first: then `problem` is
   * the reason why the latest changes have no draft, or empty.
   */
  async close(id: string, choice?: CloseChoice): Promise<"closed" | { problem: string }> {
    this.#handedOver.clear();
    if (choice === "discard") await this.#stopDrafts(id);
    else {
      const problem = await this.#draftBeforeClosing(id, choice);
      if (!choice && (problem || !this.isSaved(id))) return { problem };
    }
    if (!this.#records.has(id) || this.#closing.has(id)) return "closed"; // asked for twice
    this.#closing.add(id);
    this.#tell();
    try {
      await this.request("closeDocument", {
        id,
        keepRecovery: choice === "keepDraft",
        discardChanges: choice === "discard",
      });
    } catch (failure) {
      this.#closing.delete(id);
      this.#tell();
      if (this.#records.get(id)?.dirty) this.#planDraft(id);
      throw failure;
    }
    this.drop(id);
    return "closed";
  }

  /**
   * Brings every edit of all files into drafts. One that fails holds up none of
   * the others; the first failure is given back, with its file where it has one.
   * What only the disk refuses is no failure: the main process has it, and asks about it.
   */
  async flushAll(): Promise<{ id: string | undefined; failure: unknown } | undefined> {
    const failures: { id: string | undefined; failure: unknown }[] = [];
    for (const [key, flush] of [...this.#flushes]) {
      const id = this.#records.has(key) ? key : undefined;
      await flush().catch((failure: unknown) => failures.push({ id, failure }));
    }
    const drafts = [...this.#records.keys()].map((id) =>
      this.#writeDraft(id).catch((failure: unknown) => {
        if ((failure as { code?: string }).code !== "NO_DRAFT") failures.push({ id, failure });
      }),
    );
    await Promise.all(drafts);
    for (const id of this.#unfinished.keys())
      failures.push({ id, failure: new Error(unfinishedInput) });
    // After a failure the window stays open, and nobody but the page saves its files.
    if (failures.length > 0) return failures[0];
    for (const file of this.all()) if (file.dirty) this.#handedOver.set(file.id, file);
    return undefined;
  }

  /**
   * The main process saves files itself while the window closes. When the window stays open
   * after all, those are the ones whose drafts are gone.
   */
  async followSaves(recovery: readonly RecoveryItem[]): Promise<void> {
    for (const [id, handedOver] of [...this.#handedOver]) {
      if (!handedOver.editable || recovery.some((item) => item.id === id)) continue;
      this.#handedOver.delete(id);
      const saved = await this.request("recover", { id }); // gives an open file as it is
      const now = this.#records.get(id);
      if (!now) continue;
      this.#drafts.delete(id);
      this.store({ ...saved, model: now.model, dirty: now !== handedOver || saved.dirty });
    }
  }

  /** Ends the page's own timers. */
  stop() {
    for (const pause of this.#pauses.values()) pause.end();
  }

  async #draftBeforeClosing(id: string, choice: CloseChoice | undefined) {
    try {
      await this.#flushes.get(id)?.();
      await this.#writeDraft(id);
      return "";
    } catch (failure) {
      if (choice) throw failure;
      return failureMessage(failure);
    }
  }

  /** A draft still on its way would bring a discarded text back. */
  async #stopDrafts(id: string) {
    this.#unfinished.delete(id);
    this.#pauses.get(id)?.end();
    await this.#drafts.get(id)?.done.catch(() => {});
    this.#drafts.delete(id);
  }

  #planDraft(id: string) {
    const pause = this.#pauses.get(id) ?? new TypingPause(() => void this.#tryDraft(id));
    this.#pauses.set(id, pause);
    pause.typed();
  }

  #tell() {
    for (const listener of this.#listeners) listener();
  }
}

/** Settles as `later` does, but not before `earlier` is over. */
async function inOrder(earlier: Promise<void> | undefined, later: Promise<unknown>) {
  const [, outcome] = await Promise.allSettled([earlier, later]);
  if (outcome.status === "rejected") throw outcome.reason;
}
