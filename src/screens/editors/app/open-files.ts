// The open files as the page knows them: the latest model of each, its recovery
// drafts and its saves. Whatever the user types is in a draft on disk within five
// seconds, and no answer of the main process replaces what was typed meanwhile.

import type { Tamwick } from "../../../core/bridge/tamwick";
import type { DocumentModel } from "../../../core/model/document-model";
import type { DocumentView } from "../../../core/model/document-session";
import type { RecoveryItem } from "../../../core/model/zezavav-status";
import { failureMessage } from "../../failure-message";
import type { Flush } from "../editor-props";

// Milliseconds. A draft leaves when the user pauses, or while they go on typing.
const pause = 450;
const longestWait = 5000;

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
  readonly #timers = new Map<string, { timer: ReturnType<typeof setTimeout>; latest: number }>();
  /** The last draft of each file that was sent and not refused. */
  readonly #drafts = new Map<string, Draft>();
  /** The unsaved files as they were when the window was about to close. */
  readonly #handedOver = new Map<string, DocumentView>();
  readonly #listeners = new Set<() => void>();

  constructor(
    private readonly request: Tamwick["request"],
    private readonly report: (message: string) => void,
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

  /** Takes the model that an editor made. */
  change(id: string, model: DocumentModel) {
    const file = this.#records.get(id);
    if (!file) return;
    this.store({ ...file, model, dirty: true });
    this.#planDraft(id);
  }

  /** Keeps a function that hands over input which no model holds yet. */
  registerFlush(key: string, flush: Flush | null) {
    if (flush) this.#flushes.set(key, flush);
    else this.#flushes.delete(key);
  }

  /** Brings every edit of the file into a draft and gives the record to send. */
  async prepare(id: string): Promise<DocumentView> {
    this.#handedOver.clear();
    await this.#flushes.get(id)?.();
    await this.#writeDraft(id);
    const file = this.#records.get(id);
    if (!file) throw new Error("This document is no longer open.");
    return file;
  }

  async #writeDraft(id: string): Promise<void> {
    this.#forgetTimer(id);
    const file = this.#records.get(id);
    if (!file?.dirty || !file.editable) return;
    const last = this.#drafts.get(id);
    if (last?.model === file.model) return last.done;

    const { model } = file;
    const sent = this.request("draft", { id, model });
    const draft = { model, done: inOrder(last?.done, sent) };
    this.#drafts.set(id, draft);
    try {
      await draft.done;
    } catch (failure) {
      if (this.#drafts.get(id) === draft) this.#drafts.delete(id);
      throw failure;
    }
  }

  /** Null when the user cancelled. */
  async save(id: string, saveAs = false): Promise<DocumentView | null> {
    const before = await this.prepare(id);
    const saved = await this.request("save", { id, model: before.model, saveAs });
    const after = this.#records.get(id);
    if (!saved || !after) return saved;
    // A save clears the draft on disk.
    this.#drafts.delete(id);
    // Editors know their model by its identity, so the answer's copy stays out.
    this.store({ ...saved, model: after.model, dirty: after !== before || saved.dirty });
    if (after !== before) await this.#writeDraft(id);
    return saved;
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
      if (!choice && (problem || this.#records.get(id)?.dirty)) return { problem };
    }
    try {
      await this.request("closeDocument", {
        id,
        keepRecovery: choice === "keepDraft",
        discardChanges: choice === "discard",
      });
    } catch (failure) {
      if (this.#records.get(id)?.dirty) this.#planDraft(id);
      throw failure;
    }
    this.#forgetTimer(id);
    this.#records.delete(id);
    this.#flushes.delete(id);
    this.#drafts.delete(id);
    this.#tell();
    return "closed";
  }

  /**
   * Brings every edit of all files into drafts. One that fails holds up none of
   * the others; the first failure is given back, with its file where it has one.
   */
  async flushAll(): Promise<{ id: string | undefined; failure: unknown } | undefined> {
    const failures: { id: string | undefined; failure: unknown }[] = [];
    for (const [key, flush] of [...this.#flushes]) {
      const id = this.#records.has(key) ? key : undefined;
      await flush().catch((failure: unknown) => failures.push({ id, failure }));
    }
    const drafts = [...this.#records.keys()].map((id) =>
      this.#writeDraft(id).catch((failure: unknown) => void failures.push({ id, failure })),
    );
    await Promise.all(drafts);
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
    for (const id of [...this.#timers.keys()]) this.#forgetTimer(id);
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
    this.#forgetTimer(id);
    await this.#drafts.get(id)?.done.catch(() => {});
    this.#drafts.delete(id);
  }

  #planDraft(id: string) {
    const now = performance.now();
    const latest = this.#timers.get(id)?.latest ?? now + longestWait;
    clearTimeout(this.#timers.get(id)?.timer);
    const write = () =>
      void this.#writeDraft(id).catch((failure: unknown) => this.report(failureMessage(failure)));
    const timer = setTimeout(write, Math.max(0, Math.min(pause, latest - now)));
    this.#timers.set(id, { timer, latest });
  }

  #forgetTimer(id: string) {
    clearTimeout(this.#timers.get(id)?.timer);
    this.#timers.delete(id);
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
