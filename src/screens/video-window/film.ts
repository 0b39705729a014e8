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
  const fail = (failure: unknown) => {
    if (!signal.aborted) say(failureMessage(failure));
  };
  let reported = 0;
  let hasFailed = false;

  async function report() {
    reported = performance.now();
    const duration = Number.isFinite(element.duration) ? element.duration : 0;
    const playing = !hasFailed && !element.paused && !element.ended;
    // Before it is loaded, it stands at its beginning.
    const time = element.readyState > 0 ? element.currentTime : latest().time;
    const status = { id: row.id, time, duration, playing };
    await window.tamwickVideo.request("status", status).catch(fail);
  }

  /** The other window must not say that it plays. */
  function giveUp(message: string) {
    hasFailed = true;
    void report();
    onFailure(message);
  }

  on("loadedmetadata", () => {
    // Some films only give their sound, and raise no error.
    if (element.videoWidth === 0) giveUp(unplayable);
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
  on("error", () => giveUp(unplayable));
  // The window closes: the film goes on from here, not from half a second before.
  window.addEventListener("pagehide", () => void report(), { signal });

  const empty = attachPlaybackSource(element, row, { onError: giveUp });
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
