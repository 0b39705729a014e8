// A letter while it is written. It is saved as a draft whenever the user pauses, and before the
// window closes. One save follows the other, so that the last words are the ones that stay.

import type { AttachmentView, MailDraftEdit, MailDraftView } from "../../../core/model/mail";
import { failureMessage } from "../../failure-message";
import { TypingPause } from "../../typing-pause";
import { zezavavRequest } from "../../zezavav-request";

const mostAttachments = 5;
const largestAttachments = 10 * 1024 * 1024; // bytes, all together

type LetterState = {
  draft: MailDraftView;
  /** Why its latest words are not saved. */
  problem: string;
};

export type SaveLetter = (letter: MailDraftEdit, queue: boolean) => Promise<MailDraftView>;

export class LetterInWork {
  /** The key of the account under which it was begun. Its draft stays there. */
  readonly account: string;
  readonly #listeners = new Set<() => void>();
  #state: LetterState;
  #savedText: string;
  /** The latest save. The next one begins when it has ended, either way. */
  #last: Promise<void> = Promise.resolve();
  /** The user has asked for something, and nothing else begins meanwhile. */
  #isBusy = false;
  #hasEnded = false;
  readonly #pause = new TypingPause(() => void this.keep().catch(() => {})); // `problem` tells

  constructor(initial: MailDraftView, account: string) {
    this.account = account;
    this.#state = { draft: initial, problem: "" };
    this.#savedText = textOf(initial);
  }

  get state(): LetterState {
    return this.#state;
  }

  readonly subscribe = (listener: () => void) => {
    this.#listeners.add(listener);
    return () => void this.#listeners.delete(listener);
  };

  change(changes: Partial<MailDraftView>): void {
    this.#set({ draft: { ...this.#state.draft, ...changes } });
    this.#pause.typed();
  }

  /** Saves the words as they are. Ends when they are safe. */
  readonly keep = (): Promise<void> => (this.#isBusy ? this.#last : this.#keep());

  #keep(): Promise<void> {
    const { draft } = this.#state;
    const text = textOf(draft);
    return this.#next(async () => {
      if (draft.queued || text === this.#savedText) return;
      await zezavavRequest("mailDraft", { value: this.#edit(draft) });
      this.#savedText = text;
      this.#isSafe(draft);
    });
  }

  #next(save: () => Promise<void>): Promise<void> {
    const saveOrTell = () =>
      save().catch((failure: unknown) => {
        this.#set({ problem: failureMessage(failure) });
        throw failure;
      });
    this.#last = this.#last.then(saveOrTell, saveOrTell);
    return this.#last;
  }

  #isSafe(draft: MailDraftView) {
    if (this.#state.draft === draft) this.#set({ problem: "" });
  }

  /** As the user asks for it. With `queue`, the letter is sent as soon as there is a way. */
  save(store: SaveLetter, { queue = false } = {}): Promise<void> {
    const { draft } = this.#state;
    return this.#alone(() =>
      this.#next(async () => {
        const saved = await store(this.#edit(draft), queue);
        const isLatest = this.#state.draft === draft;
        this.#isSafe(draft);
        this.#savedText = textOf(saved);
        if (isLatest) this.#set({ draft: saved });
        else this.#pause.typed(); // more was typed meanwhile
      }),
    );
  }

  attach(): Promise<void> {
    this.keep().catch(() => {}); // nothing else saves them while the user looks for files
    return this.#alone(async () => {
      const chosen = await zezavavRequest("mailAttachments");
      const ids = chosen.map(({ id }) => id);
      if (this.#hasEnded) return this.#release(ids);
      const attachments = [...this.#state.draft.attachments, ...chosen];
      if (attachments.length > mostAttachments || sizeOf(attachments) > largestAttachments) {
        await this.#release(ids);
        throw new Error("Choose up to five attachments, totaling 10 MiB.");
      }
      if (chosen.length === 0) return;
      this.change({ attachments });
      await this.#keep(); // the next change of the connection takes what no draft holds
    });
  }

  async detach(id: string): Promise<void> {
    const { attachments } = this.#state.draft;
    this.change({ attachments: attachments.filter((each) => each.id !== id) });
    await this.#release([id]);
  }

  async #release(ids: string[]) {
    await zezavavRequest("mailAttachmentRelease", { ids });
  }

  #edit(draft: MailDraftView): MailDraftEdit {
    return { ...editOf(draft), account: this.account };
  }

  /** Lets go of everything that no draft will use. */
  end(): void {
    this.#hasEnded = true;
    this.#pause.end();
    const ids = this.#state.draft.attachments.map(({ id }) => id);
    // Where that fails, they are gone with the next account or restart.
    const release = () => this.#release(ids).catch(() => {});
    if (ids.length > 0) void this.#last.then(release, release);
  }

  async #alone(work: () => Promise<void>): Promise<void> {
    if (this.#isBusy) return;
    this.#isBusy = true;
    try {
      await work();
    } finally {
      this.#isBusy = false;
    }
  }

  #set(changes: Partial<LetterState>) {
    if (this.#hasEnded) return;
    this.#state = { ...this.#state, ...changes };
    for (const listener of this.#listeners) listener();
  }
}

function editOf({ id, to, cc, bcc, subject, body, attachments }: MailDraftView): MailDraftEdit {
  const ids = attachments.map(({ id }) => ({ id }));
  return { id, to, cc, bcc, subject, body, attachments: ids };
}

function textOf(draft: MailDraftView): string {
  return JSON.stringify({ ...editOf(draft), id: undefined });
}

function sizeOf(attachments: AttachmentView[]): number {
  return attachments.reduce((sum, { size }) => sum + size, 0);
}
