// A film in its own window. The main process says which one plays, from where and whether;
// what the user does with it here is told there.

import type { TamwickVideo } from "../../core/bridge/tamwick";
import type { QueueRow, VideoWindowState } from "../../core/model/media";
import { failureMessage } from "../failure-message";
import { attachPlaybackSource, placeWithin } from "../library/media/playback-source";

declare global {
  interface Window {
    /** Installed before the page's own scripts run. */
    readonly tamwickVideo: TamwickVideo;
  }
}

const reportEvery = 500; // ms
const smallestJump = 0.25; // seconds

const unplayable =
  "This video cannot be played. Its codec may be unsupported, or its file may have changed. Choose the file again in Tamwick Zezavav.";

type FilmOptions = {
  /** As the main process last told it. */
  latest: () => VideoWindowState;
  say: (message: string) => void;
  /** This element can't go on. */
  onFailure: (message: string) => void;
  /** The server knows by then. */
  onEnd: () => void;
};

/** Binds the element to the film, until what it gives is called. */
export function showFilm(
  element: HTMLVideoElement,
  row: QueueRow,
  { latest, say, onFailure, onEnd }: FilmOptions,
): () => void {
  const life = new AbortController();
  const { signal } = life;
  const on = (event: keyof HTMLMediaElementEventMap, listener: () => void) =>
    element.addEventListener(event, listener, { signal });
  let reported = 0;

  async function report() {
    if (element.readyState === 0) return; // it stands at 0, wherever the film was left
    reported = performance.now();
    const duration = Number.isFinite(element.duration) ? element.duration : 0;
    const playing = !element.paused && !element.ended;
    const status = { id: row.id, time: element.currentTime, duration, playing };
    await window.tamwickVideo.request("status", status).catch((failure: unknown) => {
      if (!signal.aborted) say(failureMessage(failure));
    });
  }

  on("loadedmetadata", () => {
    // Some films only give their sound, and raise no error.
    if (element.videoWidth === 0) onFailure(unplayable);
    else followState(element, latest(), say);
  });
  for (const event of ["play", "pause", "seeked"] as const) on(event, () => void report());
  on("timeupdate", () => {
    if (performance.now() - reported >= reportEvery) void report();
  });
  on("ended", async () => {
    await report();
    onEnd();
  });
  on("error", () => onFailure(unplayable));

  const empty = attachPlaybackSource(element, row, { onError: onFailure });
  return () => {
    life.abort(); // emptying the element says that it is at its beginning
    empty();
  };
}

/** For a film whose length is known by now. */
export function followState(
  element: HTMLVideoElement,
  { time, playing }: VideoWindowState,
  say: (message: string) => void,
): void {
  const place = placeWithin(element, time);
  if (Math.abs(place - element.currentTime) > smallestJump) element.currentTime = place;
  if (!playing) return element.pause();
  element.play().catch((refusal: unknown) => {
    if ((refusal as Error).name === "NotAllowedError") say("Press Play to resume this video.");
  });
}
