// Makes a title of the queue what a page's audio or video element plays: a file, or a stream
// that comes in pieces of the quality that the way to the server allows.

import type Hls from "hls.js";
import { loadableAddress } from "../../../core/bridge/page/loadable-address";
import type { QueueRow } from "../../../core/model/media";
import { failureMessage } from "../../failure-message";
import { keepLoudness } from "./loudness";

type Playable = Pick<QueueRow, "id" | "url" | "format">;

type SourceOptions = {
  /** Gives the title as it can be played by now. Without it, it is played as it stands. */
  prepare?: (id: string) => Promise<Playable | undefined>;
  onError: (message: string) => void;
};

const buffered = 30; // seconds, ahead and behind
const stopped = "The stream stopped. Check the server connection and open the item again.";

/** Gives what empties the element again. Nothing that comes later reaches it. */
export function attachPlaybackSource(
  element: HTMLMediaElement,
  item: Playable,
  { prepare, onError }: SourceOptions,
): () => void {
  let isUndone = false;
  let stream: Hls | undefined;
  keepLoudness(element);

  async function attach() {
    const playable = prepare ? await prepare(item.id) : item;
    const StreamPlayer = playable?.format === "hls" ? await streamPlayer() : undefined;
    if (isUndone || !playable) return;
    if (!StreamPlayer) {
      element.src = loadableAddress(playable.url);
      element.load();
      return;
    }
    stream = new StreamPlayer({
      enableWorker: false,
      maxBufferLength: buffered,
      maxMaxBufferLength: buffered,
      backBufferLength: buffered,
      // The playlists name private addresses.
      xhrSetup: (request, url) => request.open("GET", loadableAddress(url), true),
    });
    stream.on(StreamPlayer.Events.ERROR, (_, { fatal }) => {
      if (fatal && !isUndone) onError(stopped);
    });
    stream.loadSource(playable.url);
    stream.attachMedia(element);
  }

  attach().catch((failure: unknown) => {
    if (!isUndone) onError(failureMessage(failure));
  });

  return () => {
    isUndone = true;
    stream?.destroy();
    element.pause();
    element.removeAttribute("src");
    element.load();
  };
}

/** Nothing where the browser can't run it. Its code loads with the first stream. */
async function streamPlayer(): Promise<typeof Hls | undefined> {
  const { default: StreamPlayer } = await import("hls.js");
  return StreamPlayer.isSupported() ? StreamPlayer : undefined;
}

/** Where to begin, so that a title that was watched to its end doesn't end at once. */
export function placeWithin(element: HTMLMediaElement, time: number): number {
  return Number.isFinite(element.duration)
    ? Math.max(0, Math.min(time, element.duration - 0.05))
    : time;
}
