// One title in a play queue, and its right to be played.

import type { MediaRow, QueueRow } from "../../../core/model/media";
import { StreamAssets } from "./stream-assets";

export type PlaybackGrant = {
  readonly key: string;
  /** Of the connection that it belongs to. */
  readonly generation: number;
  /** As the queue shows it. It learns how it plays when that is prepared. */
  readonly row: QueueRow & MediaRow;
  readonly assets: StreamAssets;
  /** The way to its bytes, once it was prepared. */
  stream?: {
    /** On the server. */
    path: string;
    /** When the path ends, in milliseconds since the epoch. */
    expires: number;
  };
  /** Under way. */
  preparation?: Promise<void> | undefined;
  /** The server has been asked what it could play. */
  checkedOffer: boolean;
  lastProgress?: {
    /** When it was sent, in milliseconds since the epoch. */
    at: number;
    /** In seconds. */
    duration: number;
    active: boolean;
  };
};

export function newGrant(row: MediaRow, generation: number): PlaybackGrant {
  const key = crypto.randomUUID();
  const url = `tamwick://zezavav/server-media/${key}/main`;
  return {
    key,
    generation,
    // No queue shows the description, and a film's window tells of all its rows all the time.
    row: { ...row, description: "", id: `server-${key}`, url },
    assets: new StreamAssets(),
    checkedOffer: false,
  };
}

const renewal = 15_000; // ms before the end

/** For a while yet. */
export function hasStream({ stream }: PlaybackGrant): boolean {
  return stream !== undefined && stream.expires - Date.now() > renewal;
}
