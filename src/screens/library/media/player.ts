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
import type { MessagePlace } from "../../look/window-notice";
import { zezavavRequest } from "../../zezavav-request";
import { decodingCapabilities } from "./decoding-capabilities";
import { attachPlaybackSource, placeWithin } from "./playback-source";

type PlayerState = {
  queue: readonly QueueRow[];
  selected: string | null;
  /** Raised when the selected title is to be tried anew. */
  attempt: number;
  isPlaying: boolean;
  /** The title was chosen, and can't be played yet. A film may take a minute. */
  isPreparing: boolean;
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

/** Nobody wants to hear a film and a song at once: the one that begins silences the other. */
let heard: Player | undefined;

const reportEvery = 5_000; // ms
const longestGoodbye = 1_000; // ms

export class Player {
  readonly kind: MediaKind;
  readonly #messages: MessagePlace;
  readonly #listeners = new Set<() => void>();
  #element: HTMLMediaElement | undefined;
  /** Tells the server how far the title is, and that nobody watches it any more. */
  #leave: (() => Promise<void>) | undefined;
  /** The title that is about to come begins to play by itself. */
  #autoplay = false;
  /** Where a title begins, in seconds. */
  #resumeAt: { id: string; time: number } | undefined;
  /** The element can't go on. */
  #hasFailed = false;
  /** Titles that can't be played, since the last one that could. */
  readonly #passedOver = new Set<string>();
  /** In seconds, as the window last told it. */
  #timeInWindow = 0;
  /** The latest film on its way to the window. */
  #move: object | undefined;
  #state: PlayerState = {
    queue: [],
    selected: null,
    attempt: 0,
    isPlaying: false,
    isPreparing: false,
    isInWindow: false,
    advance: true,
    repeat: false,
    isBusy: false,
    error: "",
    saved: { playlists: [], warning: "" },
  };

  constructor(kind: MediaKind, messages: MessagePlace) {
    this.kind = kind;
    this.#messages = messages;
  }

  get state(): PlayerState {
    return this.#state;
  }

  readonly subscribe = (listener: () => void) => {
    this.#listeners.add(listener);
    return () => void this.#listeners.delete(listener);
  };

  /** Until what it gives is called. */
  start(): () => void {
    const stopFollowing = this.kind === "video" ? this.#startFollowing() : () => {};
    return () => {
      stopFollowing();
      if (heard === this) heard = undefined;
    };
  }

  /** What happens in the film's own window. */
  #startFollowing(): () => void {
    void this.#try(async () => this.#followWindow(await zezavavRequest("videoWindowState")));
    return window.tamwick.onVideoWindowChange((state) => this.#followWindow(state));
  }

  /** Takes over the queue as it stands. */
  async reload(): Promise<void> {
    const { kind } = this;
    const { queue: before } = this.#state;
    await this.#try(async () => {
      const queue = await zezavavRequest("mediaList", { kind });
      if (this.#state.queue !== before) return; // there is a newer one
      this.#set({ queue });
      if (!this.#selectedRow()) this.#choose(null);
    });
    await this.#try(async () =>
      this.#set({ saved: await zezavavRequest("mediaPlaylists", { kind }) }),
    );
  }

  select(id: string, plays: boolean): void {
    this.#messages.report("");
    const { isInWindow, selected } = this.#state;
    // One that broke off there goes on, too.
    const time = id === selected && !this.#move ? this.#timeInWindow : 0;
    if (isInWindow) void this.#moveToWindow({ id, time, playing: plays });
    else if (id !== selected) this.#choose(id, plays);
    else if (this.#hasFailed) this.#tryAgain(plays);
    else if (plays) this.#play();
  }

  /** Whether there is a title before (-1) or after (1) the selected one. */
  canStep(step: -1 | 1): boolean {
    return this.#state.selected !== null && this.#neighbour(step) !== undefined;
  }

  step(step: -1 | 1): void {
    const target = this.#neighbour(step);
    if (target) this.select(target.id, this.#state.isPlaying);
  }

  configure(option: { advance: boolean } | { repeat: boolean }): void {
    this.#set(option);
    if (this.#state.isInWindow) void this.#try(() => zezavavRequest("videoOptions", option));
  }

  openFiles(): Promise<void> {
    return this.#work(async () => {
      const before = this.#state.queue;
      const lost = this.#selectedRow();
      const queue = await zezavavRequest("mediaOpen", { kind: this.kind });
      if (!queue) return;
      this.#set({ queue });
      if (this.#selectedRow()) {
        if (this.#hasFailed) this.#tryAgain(false); // its file may have been chosen again
        return;
      }
      // A file that has changed is another title when it is chosen again.
      const added = queue.filter(({ id }) => !before.some((row) => row.id === id));
      const chosen = added.find(({ name }) => name === lost?.name) ?? added[0] ?? queue[0];
      this.#choose(chosen?.id ?? null);
    });
  }

  clear(): Promise<void> {
    void this.keepPlace();
    this.#element?.pause();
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
    void this.keepPlace();
    this.#element?.pause();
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

  /** A file from the system. */
  playShellFile({ kind, rows, id, isLate }: ShellMedia): void {
    if (kind !== this.kind) return;
    this.#set({ queue: rows });
    if (!isLate || !this.#selectedRow()) this.select(id, true);
  }

  async popOut(): Promise<void> {
    const { selected: id } = this.#state;
    const element = this.#element;
    if (!id || !element) return;
    const hasBegun = element.readyState > 0;
    const planned = this.#resumeAt?.id === id ? this.#resumeAt.time : 0;
    const playing = hasBegun ? !element.paused : this.#autoplay;
    element.pause();
    const time = hasBegun ? element.currentTime : planned;
    const isMoved = await this.#moveToWindow({ id, time, playing });
    if (!isMoved && playing && this.#element === element) this.#play();
  }

  /**
   * For a title that is about to leave its queue: after that, the server hears no more of it.
   * The application waits for this before it closes, but for no server that doesn't answer.
   */
  readonly keepPlace = async (): Promise<void> => {
    const patience = new Promise((resolve) => setTimeout(resolve, longestGoodbye));
    await Promise.race([this.#leave?.(), patience]);
  };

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
      this.#set({ error, isPreparing: false, isPlaying: false });
    };
    const giveUp = () => {
      const wasToPlay = this.#autoplay || this.#state.isPlaying;
      fail(unplayable(row));
      if (wasToPlay && !hasLostConnection(element)) this.#passOver(row);
    };
    let hasPlayed = false; // before that, an element knows no place worth keeping
    let reported = 0;

    const report = async ({ isDue = false, active = !element.paused && !element.ended } = {}) => {
      if (!row.remote || !hasPlayed || (!isDue && performance.now() - reported < reportEvery))
        return;
      reported = performance.now();
      const duration = Number.isFinite(element.duration) ? element.duration : 0;
      const progress = { id, time: element.currentTime, duration, active };
      await zezavavRequest("mediaProgress", progress).catch((failure: unknown) => {
        if (!signal.aborted) this.#set({ error: failureMessage(failure) });
      });
    };

    on("loadedmetadata", () => {
      this.#set({ isPreparing: false });
      if (this.#resumeAt?.id === id) {
        element.currentTime = placeWithin(element, this.#resumeAt.time);
        this.#resumeAt = undefined;
      }
      if (hasNoPicture(element)) return giveUp();
      if (this.#autoplay) this.#play();
      this.#autoplay = false;
    });
    on("play", () => {
      hasPlayed = true;
      this.#passedOver.clear();
      this.#set({ isPlaying: true, error: hasNoPicture(element) ? unplayable(row) : "" });
      void report({ isDue: true });
    });
    on("pause", () => {
      this.#set({ isPlaying: false });
      void report({ isDue: true });
    });
    on("seeked", () => void report({ isDue: true }));
    on("timeupdate", () => void report());
    on("ended", () => this.#goOn());
    on("error", giveUp);

    const leave = () => report({ isDue: true, active: false });
    this.#element = element;
    this.#leave = leave;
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
      // Emptying sets it to its beginning, which is not how far anybody watched.
      void leave();
      life.abort();
      empty();
      if (this.#element === element) this.#element = this.#leave = undefined;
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
    this.#set({ selected, isPlaying: false, isPreparing: selected !== null, error: "" });
  }

  /** With a new element, from where the old one broke off. */
  #tryAgain(plays: boolean) {
    const { attempt, selected } = this.#state;
    const time = this.#element?.currentTime || this.#resumeAt?.time;
    if (selected && time) this.#resumeAt = { id: selected, time };
    this.#choose(selected, plays);
    this.#set({ attempt: attempt + 1 });
  }

  #beHeard() {
    if (heard && heard !== this) heard.#pause();
    heard = this;
  }

  #pause() {
    const { isInWindow, isPlaying, selected: id } = this.#state;
    if (!isInWindow) this.#element?.pause();
    else if (isPlaying && id)
      void this.#moveToWindow({ id, time: this.#timeInWindow, playing: false, activate: false });
  }

  #play() {
    const element = this.#element;
    element?.play().catch((refusal: unknown) => {
      // Everything else has an event of its own, or is for a title that was left.
      if (element === this.#element && (refusal as Error).name === "NotAllowedError")
        this.#set({ error: "Press Play to start this file." });
    });
  }

  /** One title that can't be played doesn't end the music. */
  #passOver(row: QueueRow) {
    this.#passedOver.add(row.id);
    const next = this.#following();
    if (!next || this.#passedOver.has(next.id)) return; // its place says why
    this.#choose(next.id, true);
    this.#messages.report(`${row.name}: ${unplayable(row)}`);
  }

  #following(): QueueRow | undefined {
    return this.#state.advance ? this.#neighbour(1) : undefined;
  }

  /** The title has ended. */
  #goOn() {
    const next = this.#following();
    if (!next) return this.#set({ isPlaying: false });
    if (next.id !== this.#state.selected) return this.#choose(next.id, true);
    this.#element!.currentTime = 0;
    this.#play();
  }

  /** True when it plays there. The newest film counts, however long the others take. */
  async #moveToWindow(playback: VideoPlayback): Promise<boolean> {
    const { advance, repeat, selected: before } = this.#state;
    const move = (this.#move = {});
    this.#set({ selected: playback.id, isPreparing: true, error: "" });
    try {
      const state = await zezavavRequest("videoPopout", { ...playback, advance, repeat });
      if (move !== this.#move) return true;
      this.#move = undefined;
      this.#set({ isPreparing: false });
      this.#followWindow(state);
      return true;
    } catch (failure) {
      if (move !== this.#move) return true;
      this.#move = undefined;
      this.#set({ selected: before, isPreparing: false });
      this.#messages.report(failureMessage(failure));
      return false;
    }
  }

  #followWindow({ open, id = null, time, playing, rows }: VideoWindowState) {
    const { isInWindow, selected } = this.#state;
    this.#timeInWindow = time;
    if (open || isInWindow) this.#set({ isInWindow: open, isPlaying: playing });
    if (open) {
      if (!this.#move && id !== selected) this.#set({ selected: id });
    } else if (isInWindow) {
      const isQueued = id !== null && rows.some((row) => row.id === id);
      this.#resumeAt = isQueued ? { id, time } : undefined;
      this.#choose(isQueued ? id : selected);
    }
  }

  async #work(work: () => Promise<unknown>) {
    this.#set({ isBusy: true });
    await attempt(this.#messages.report, work);
    this.#set({ isBusy: false });
  }

  async #try(work: () => Promise<unknown>) {
    try {
      await work();
    } catch (failure) {
      this.#messages.report(failureMessage(failure));
    }
  }

  #set(change: Partial<PlayerState>) {
    const isNew = Object.entries(change).some(
      ([name, value]) => this.#state[name as keyof PlayerState] !== value,
    );
    if (!isNew) return;
    if (change.isPlaying) {
      this.#messages.works();
      this.#beHeard();
    }
    this.#state = { ...this.#state, ...change };
    for (const listener of this.#listeners) listener();
  }
}

/** Some films only give their sound, and raise no error. */
const hasNoPicture = (element: HTMLMediaElement) =>
  element instanceof HTMLVideoElement && element.videoWidth === 0;

/** Then the title isn't at fault, and goes on when it is chosen again. */
const hasLostConnection = ({ error }: HTMLMediaElement) =>
  !!error && error.code === error.MEDIA_ERR_NETWORK;

const unplayable = ({ remote }: QueueRow) =>
  remote
    ? "The server stream could not play. Open the item again or select another title."
    : "This file could not be played. Its codec may be unsupported, or the file may have moved or changed. Choose the file again to reload it.";
