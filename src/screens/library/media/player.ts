// Plays the songs, or the films, of one queue: in an element of the page or, films only, in a
// window of their own. The queue itself is the main process's; here it is shown and walked
// through.
//
// Each title has an element of its own, which reports for that title alone. What comes late,
// for a title that was left, changes nothing.

import type {
  MediaKind,
  QueueRow,
  SavedPlaylists,
  VideoPlayback,
  VideoWindowState,
} from "../../../core/model/media";
import type { ShellMedia } from "../../editors/app/app-window";
import { attempt } from "../../attempt";
import { failureMessage } from "../../failure-message";
import type { Report } from "../../look/window-notice";
import { zezavavRequest } from "../../zezavav-request";
import { decodingCapabilities } from "./decoding-capabilities";
import { attachPlaybackSource, placeWithin } from "./playback-source";

type PlayerState = {
  queue: readonly QueueRow[];
  selected: string | null;
  /** Raised with each choice: also a title that is tried again has a new element. */
  choice: number;
  isPlaying: boolean;
  /** The film plays in its own window. */
  isInWindow: boolean;
  /** Go on with the next title when one ends. */
  advance: boolean;
  /** Begin again after the last one. */
  repeat: boolean;
  /** The queue or the playlists are about to change. */
  isBusy: boolean;
  /** Why the title doesn't play. */
  error: string;
  saved: SavedPlaylists;
};

const reportEvery = 5_000; // ms

export class Player {
  readonly kind: MediaKind;
  readonly #report: Report;
  readonly #listeners = new Set<() => void>();
  #element: HTMLMediaElement | undefined;
  /** The title that is about to come begins to play by itself. */
  #autoplay = false;
  /** Where a title begins, in seconds. */
  #resumeAt: { id: string; time: number } | undefined;
  /** The element can't go on. */
  #hasFailed = false;
  #state: PlayerState = {
    queue: [],
    selected: null,
    choice: 0,
    isPlaying: false,
    isInWindow: false,
    advance: true,
    repeat: false,
    isBusy: false,
    error: "",
    saved: { playlists: [], warning: "" },
  };

  constructor(kind: MediaKind, report: Report) {
    this.kind = kind;
    this.#report = report;
  }

  get state(): PlayerState {
    return this.#state;
  }

  readonly subscribe = (listener: () => void) => {
    this.#listeners.add(listener);
    return () => void this.#listeners.delete(listener);
  };

  /** Follows what happens in the film's own window, until what it gives is called. */
  followWindow(): () => void {
    void this.#try(async () => this.#takeWindow(await zezavavRequest("videoWindowState")));
    return window.tamwick.onVideoWindowChange((state) => this.#takeWindow(state));
  }

  /** Takes over the queue as it stands. */
  async reload(): Promise<void> {
    const { kind } = this;
    await this.#try(async () => {
      this.#set({ queue: await zezavavRequest("mediaList", { kind }) });
      if (!this.#selectedRow()) this.#choose(null);
    });
    await this.#try(async () =>
      this.#set({ saved: await zezavavRequest("mediaPlaylists", { kind }) }),
    );
  }

  select(id: string, plays: boolean): void {
    const { isInWindow, selected } = this.#state;
    if (isInWindow) {
      this.#set({ selected: id });
      void this.#showInWindow({ id, time: 0, playing: plays });
    } else if (id !== selected) {
      this.#choose(id, plays);
    } else if (this.#hasFailed) {
      const time = this.#element?.currentTime;
      if (time) this.#resumeAt = { id, time };
      this.#choose(id, plays);
    } else if (plays) {
      this.#play();
    }
  }

  /** Whether there is a title before (-1) or after (1) the selected one. */
  canStep(step: -1 | 1): boolean {
    return this.#state.selected !== null && this.#neighbour(step) !== undefined;
  }

  step(step: -1 | 1): void {
    const target = this.#neighbour(step);
    if (target) this.select(target.id, this.#autoplay || this.#state.isPlaying);
  }

  configure(option: { advance: boolean } | { repeat: boolean }): void {
    this.#set(option);
    if (this.#state.isInWindow) void this.#try(() => zezavavRequest("videoOptions", option));
  }

  openFiles(): Promise<void> {
    return this.#work(async () => {
      const queue = await zezavavRequest("mediaOpen", { kind: this.kind });
      if (!queue) return;
      this.#set({ queue });
      if (!this.#selectedRow()) this.#choose(queue[0]?.id ?? null);
    });
  }

  clear(): Promise<void> {
    this.#pause();
    return this.#work(async () => {
      await zezavavRequest("mediaClear", { kind: this.kind });
      this.#set({ queue: [] });
      this.#choose(null);
    });
  }

  /** Throws why it was not saved. */
  async savePlaylist(name: string): Promise<void> {
    const { kind } = this;
    this.#set({ saved: await zezavavRequest("mediaPlaylistSave", { kind, name: name.trim() }) });
  }

  /** Throws why it was not loaded. */
  async loadPlaylist(id: string): Promise<void> {
    this.#pause();
    const queue = await zezavavRequest("mediaPlaylistLoad", { kind: this.kind, id });
    this.#set({ queue });
    this.#choose(queue[0]?.id ?? null);
  }

  /** Of the server. The first title goes on where it was left. */
  playQueue(queue: QueueRow[]): void {
    const [first] = queue;
    this.#resumeAt = first?.position ? { id: first.id, time: first.position } : undefined;
    this.#set({ queue });
    this.#choose(first?.id ?? null, true);
  }

  /** A file from the system. One for the other player silences this one. */
  playShellFile({ kind, rows, id }: ShellMedia): void {
    if (kind !== this.kind) return this.#pause();
    this.#set({ queue: rows });
    this.select(id, true);
  }

  async popOut(): Promise<void> {
    const { selected: id } = this.#state;
    const element = this.#element;
    if (!id || !element) return;
    // It may still have to load, and to begin.
    const time = this.#resumeAt?.id === id ? this.#resumeAt.time : element.currentTime;
    const playing = this.#autoplay || !element.paused;
    this.#pause();
    if (!(await this.#showInWindow({ id, time, playing })) && playing) this.#play();
  }

  focusWindow(): Promise<void> {
    return this.#try(() => zezavavRequest("videoFocus"));
  }

  /** Binds an element to a title of the queue, until what it gives is called. */
  readonly attach = (element: HTMLMediaElement, id: string): (() => void) => {
    const row = this.#state.queue.find((queued) => queued.id === id)!;
    const life = new AbortController();
    const { signal } = life;
    const on = (event: keyof HTMLMediaElementEventMap, listener: () => void) =>
      element.addEventListener(event, listener, { signal });
    const fail = (error: string) => {
      this.#hasFailed = true;
      this.#set({ error, isPlaying: false });
    };
    let reported = 0;

    const report = async (active = !element.paused && !element.ended) => {
      // Until it has loaded, the element stands at 0, wherever the film was left.
      if (!row.remote || element.readyState === 0) return;
      reported = performance.now();
      const duration = Number.isFinite(element.duration) ? element.duration : 0;
      const progress = { id, time: element.currentTime, duration, active };
      await zezavavRequest("mediaProgress", progress).catch((failure: unknown) => {
        if (!signal.aborted) this.#set({ error: failureMessage(failure) });
      });
    };

    on("loadedmetadata", () => {
      if (this.#resumeAt?.id === id) {
        element.currentTime = placeWithin(element, this.#resumeAt.time);
        this.#resumeAt = undefined;
      }
      if (hasNoPicture(element)) return fail(unplayable(row));
      if (this.#autoplay) this.#play();
      this.#autoplay = false;
    });
    on("play", () => {
      this.#set({ isPlaying: true, error: "" });
      void report();
    });
    on("pause", () => {
      this.#set({ isPlaying: false });
      void report();
    });
    on("timeupdate", () => {
      if (performance.now() - reported >= reportEvery) void report();
    });
    on("ended", () => this.#goOn());
    on("error", () => fail(unplayable(row)));

    this.#element = element;
    const empty = attachPlaybackSource(element, row, {
      prepare: async () => {
        const capabilities =
          this.kind === "video" && row.remote
            ? await decodingCapabilities(await zezavavRequest("serverVideoOffer", { id }))
            : undefined;
        // Else the server would take it for the title that plays.
        if (signal.aborted) return undefined;
        const playable = await zezavavRequest("mediaPrepare", { id, capabilities });
        if (!playable) throw new Error(unplayable(row)); // it has left the queue
        return playable;
      },
      onError: fail,
    });
    return () => {
      // Emptying pauses it at its beginning, which is not how far anybody watched.
      if (!element.paused) void report(false);
      life.abort();
      empty();
      if (this.#element === element) this.#element = undefined;
    };
  };

  #selectedRow(): QueueRow | undefined {
    return this.#state.queue.find(({ id }) => id === this.#state.selected);
  }

  #neighbour(step: -1 | 1): QueueRow | undefined {
    const { queue, repeat, selected } = this.#state;
    const target = queue.findIndex(({ id }) => id === selected) + step;
    return repeat ? queue.at(target % queue.length) : queue[target];
  }

  #choose(selected: string | null, autoplay = false) {
    this.#autoplay = autoplay;
    this.#hasFailed = false;
    this.#set({ selected, choice: this.#state.choice + 1, isPlaying: false, error: "" });
  }

  /** A title that is still on its way begins once it is here. */
  #play() {
    const element = this.#element;
    if (element?.readyState === 0) {
      this.#autoplay = true;
      return;
    }
    element?.play().catch((refusal: unknown) => {
      // Everything else has an event of its own, or is for a title that was left.
      if (element === this.#element && (refusal as Error).name === "NotAllowedError")
        this.#set({ error: "Press Play to start this file." });
    });
  }

  /** A title that is still on its way doesn't begin by itself any more. */
  #pause() {
    this.#autoplay = false;
    this.#element?.pause();
  }

  /** The title has ended. */
  #goOn() {
    const next = this.#state.advance ? this.#neighbour(1) : undefined;
    if (!next) return this.#set({ isPlaying: false });
    if (next.id !== this.#state.selected) return this.#choose(next.id, true);
    this.#element!.currentTime = 0;
    this.#play();
  }

  /** True when the film is there. */
  async #showInWindow(playback: VideoPlayback): Promise<boolean> {
    const { advance, repeat } = this.#state;
    const state = await attempt(this.#report, () =>
      zezavavRequest("videoPopout", { ...playback, advance, repeat }),
    );
    if (state) this.#takeWindow(state);
    return state !== null;
  }

  #takeWindow({ open, id = null, time, rows }: VideoWindowState) {
    const { isInWindow, selected } = this.#state;
    if (open) return this.#set({ isInWindow: true, isPlaying: false, selected: id, error: "" });
    if (!isInWindow) return;
    const isQueued = rows.some((row) => row.id === id);
    this.#resumeAt = id !== null && isQueued ? { id, time } : undefined;
    this.#set({ isInWindow: false });
    this.#choose(isQueued ? id : selected);
  }

  async #work(work: () => Promise<unknown>) {
    this.#set({ isBusy: true });
    await attempt(this.#report, work);
    this.#set({ isBusy: false });
  }

  async #try(work: () => Promise<unknown>) {
    try {
      await work();
    } catch (failure) {
      this.#report(failureMessage(failure));
    }
  }

  #set(change: Partial<PlayerState>) {
    const isNew = Object.entries(change).some(
      ([name, value]) => this.#state[name as keyof PlayerState] !== value,
    );
    if (!isNew) return;
    this.#state = { ...this.#state, ...change };
    for (const listener of this.#listeners) listener();
  }
}

/** Some films only give their sound, and raise no error. */
const hasNoPicture = (element: HTMLMediaElement) =>
  element instanceof HTMLVideoElement && element.videoWidth === 0;

const unplayable = ({ remote }: QueueRow) =>
  remote
    ? "The server stream could not play. Open the item again or select another title."
    : "This file could not be played. Its codec may be unsupported, or the file may have moved or changed. Choose the file again to reload it.";
