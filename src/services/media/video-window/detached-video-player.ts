// The film's own window, beside the application's. What plays there, and how far it is, is
// kept here: both windows follow it, so that a film goes on in the other one.

import { readFileSync } from "node:fs";
import path from "node:path";
import { windowIcon } from "../../../core/app/open-window";
import type { VideoReport } from "../../../core/bridge/tamwick";
import type { VideoPlayback, VideoWindowState } from "../../../core/model/media";
import type {
  DetachedVideoPlayer as VideoPlayer,
  PlaybackLibrary,
} from "../../../core/services/media";
import type { AppWindow, Messages, Sender, Shell } from "../../../shell/shell";

/** The only page that the window shows, and the only one that has a say here. */
const videoWindowAddress = "tamwick://zezavav/video-window.html";

const latestTime = 1e10; // seconds

type Playback = Omit<VideoWindowState, "open" | "rows">;

type PlayerOptions = {
  shell: Pick<Shell, "openWindow"> & { messages: Pick<Messages, "onRequest"> };
  /** The local or the server's queue, whichever is in use. */
  library: PlaybackLibrary;
  /** Of the built application. */
  folder: string;
  onChange: (state: VideoWindowState) => void;
};

export class DetachedVideoPlayer implements VideoPlayer {
  readonly #options: PlayerOptions;
  #window: AppWindow | undefined;
  /** The film that was chosen last, until it can be played. That may take a minute. */
  #awaited: VideoPlayback | undefined;
  #playback: Playback = { time: 0, playing: false, advance: true, repeat: false };

  constructor(options: PlayerOptions) {
    this.#options = options;
    options.shell.messages.onRequest("zezavav:video-window", async (message, sender) => {
      try {
        if (!this.#isOurs(sender)) throw new Error("Video control rejected.");
        return { ok: true, value: await this.#control(message as ControlMessage) };
      } catch (error) {
        return { ok: false, error: (error as Error).message };
      }
    });
  }

  state(): VideoWindowState {
    const rows = this.#options.library.list("video");
    return { open: this.#window?.isOpen ?? false, ...this.#playback, rows };
  }

  /** Opens the window, or shows another film in it. */
  async open(playback: VideoPlayback): Promise<VideoWindowState> {
    const { id, time, playing, advance, repeat, activate } = playback;
    const { library } = this.#options;
    this.#awaited = playback;
    let failure: unknown;
    await library.prepare(id).catch((error: unknown) => (failure = error));
    // Meanwhile the user has chosen another film, or closed the window.
    if (this.#awaited !== playback) return this.state();
    this.#awaited = undefined;
    if (failure) throw failure;
    const film = library.list("video").find((row) => row.id === id);
    if (!film) throw new Error("Choose a video from the play queue first.");
    this.#playback = {
      id,
      time: isTime(time) ? time : 0,
      playing: playing === true,
      advance: advance !== false,
      repeat: repeat === true,
    };
    const title = `Tamwick Video — ${film.name}`;
    const window = this.#window;
    if (window?.isOpen) {
      window.send("zezavav:video-state", this.state());
      await window.setTitle(title);
      if (activate !== false) await window.focus();
    } else {
      await this.#openWindow(title);
    }
    return this.#changed();
  }

  configure({ advance, repeat }: { advance?: boolean; repeat?: boolean }): VideoWindowState {
    if (typeof advance === "boolean") this.#playback.advance = advance;
    if (typeof repeat === "boolean") this.#playback.repeat = repeat;
    return this.#changed();
  }

  async focus(): Promise<VideoWindowState> {
    if (this.#window?.isOpen) await this.#window.focus();
    return this.state();
  }

  async close(): Promise<void> {
    const window = this.#window;
    if (!window) return;
    this.#leave(window);
    await window.close();
  }

  async #openWindow(title: string) {
    const { folder, shell } = this.#options;
    const window = shell.openWindow({
      title,
      width: 1000,
      height: 680,
      smallestWidth: 480,
      smallestHeight: 320,
      colour: "#edf1f6",
      icon: windowIcon(folder),
      script: readFileSync(path.join(folder, "bridges/video-bridge.js"), "utf8"),
    });
    this.#window = window;
    window.onClosed(() => this.#leave(window));
    // The film goes on in the application's window.
    window.onCrashed(() => void window.close());
    await window.load(videoWindowAddress).catch((error: unknown) => {
      if (this.#window === window) throw error; // else it was closed meanwhile
    });
  }

  #leave(window: AppWindow) {
    if (this.#window !== window) return;
    this.#window = this.#awaited = undefined;
    this.#playback.playing = false;
    this.#report();
    this.#changed();
  }

  #isOurs({ window, isTopFrame, address }: Sender): boolean {
    return window === this.#window && isTopFrame && address === videoWindowAddress;
  }

  async #control({ command, payload }: ControlMessage): Promise<unknown> {
    switch (command) {
      case "state":
        return this.state();
      case "step":
        return this.#step(payload.direction === -1 ? -1 : 1, !!payload.ended);
      case "status":
        this.#follow(payload);
        return true;
      case "pin":
        await this.#window?.setOnTop(payload.enabled === true);
        return true;
      default:
        throw new Error("Unsupported video control.");
    }
  }

  async #step(direction: 1 | -1, ended: boolean): Promise<boolean> {
    const { id: current, advance, repeat } = this.#playback;
    if (ended && (!advance || this.#awaited)) return false;
    const rows = this.#options.library.list("video");
    const target = rows.findIndex(({ id }) => id === current) + direction;
    const next = repeat ? rows.at(target % rows.length) : rows[target];
    if (!next) return false;
    await this.open({ id: next.id, playing: true, advance, repeat, activate: false });
    return true;
  }

  #follow({ id, time, duration, playing }: Partial<VideoReport>) {
    if (id !== this.#playback.id) return; // the film before
    if (isTime(time)) this.#playback.time = time;
    this.#playback.playing = playing === true;
    this.#report(duration);
    this.#changed();
  }

  #report(duration = 0) {
    const { id, time, playing } = this.#playback;
    // The window plays on without it, and tells of what fails there.
    if (id) this.#options.library.progress(id, { time, playing, duration }).catch(() => {});
  }

  #changed(): VideoWindowState {
    const state = this.state();
    this.#options.onChange(state);
    return state;
  }
}

type ControlMessage = {
  command: string;
  payload: Partial<VideoReport> & { direction?: number; ended?: boolean; enabled?: boolean };
};

const isTime = (time: unknown): time is number =>
  typeof time === "number" && time >= 0 && time < latestTime;
