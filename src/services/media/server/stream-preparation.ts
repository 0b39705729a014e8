// Makes titles of the server playable: it is asked for a ticket, and told which title plays.
// The titles of a kind have their turns, so that the end of one and the start of the next
// never cross.

import { setTimeout as pause } from "node:timers/promises";
import type { MediaKind } from "../../../core/model/media";
import type { LibraryRequest } from "../../../core/services/workspace";
import { permittedMediaPath } from "../../transport/permitted-path";
import { askLibrary, field, libraries, refusal, type MediaConnection } from "./library-requests";
import { hasStream, type PlaybackGrant } from "./playback-grant";

const longestTicket = 12 * 60 * 60_000; // ms, as all times here
const usualTicket = 10 * 60_000;
const longestWait = 60_000;
const firstPause = 250;
const longestPause = 2_500;

const musicTypes = ["mpeg", "mp4", "aac", "flac", "ogg", "wav"].map((type) => `audio%2F${type}`);

export class StreamPreparation {
  readonly #connection: MediaConnection;
  readonly #isQueued: (grant: PlaybackGrant) => boolean;
  /** The title of each kind that plays, and the one that was asked for last. */
  readonly #current = new Map<MediaKind, PlaybackGrant>();
  readonly #latest = new Map<MediaKind, PlaybackGrant>();
  readonly #turns = new Map<MediaKind, Promise<void>>();

  /** A title that has left its queue is not prepared any further. */
  constructor(connection: MediaConnection, isQueued: (grant: PlaybackGrant) => boolean) {
    this.#connection = connection;
    this.#isQueued = isQueued;
  }

  forget(): void {
    for (const map of [this.#current, this.#latest, this.#turns]) map.clear();
  }

  /** What the server could play of a film. A film that needs it is prepared for up to a minute. */
  async offer(grant: PlaybackGrant): Promise<object | null> {
    grant.checkedOffer = true;
    const { source, itemId, playbackReady } = grant.row;
    const film = `/video/${source}/${itemId}`;
    const ask = async () => ((await this.#unlessMissing(`${film}/offer`)) ?? null) as object | null;
    let offer = await ask();
    if (offer || playbackReady) return offer;
    const begun = await this.#unlessMissing(`${film}/prepare`, { method: "POST", body: {} });
    if (begun === undefined) return null; // an older server, or a film that is gone
    const giveUp = performance.now() + longestWait;
    for (let wait = firstPause; !offer && performance.now() < giveUp; wait *= 2) {
      await pause(Math.min(wait, longestPause), undefined, { ref: false });
      this.#assertQueued(grant);
      offer = await ask();
    }
    return offer;
  }

  /** Nothing for what the server doesn't have, or not yet. */
  async #unlessMissing(route: string, options?: LibraryRequest): Promise<unknown> {
    try {
      return await askLibrary(this.#connection, route, options);
    } catch (error) {
      if (refusal(error) === 404) return undefined;
      throw error;
    }
  }

  /** Somebody wants to play it now, and nothing else of its kind. */
  choose(grant: PlaybackGrant): void {
    this.#latest.set(grant.row.kind, grant);
  }

  /** Several callers share one preparation. */
  async prepare(grant: PlaybackGrant, capabilities?: unknown): Promise<void> {
    grant.preparation ??= this.#prepare(grant, capabilities).finally(
      () => (grant.preparation = undefined),
    );
    await grant.preparation;
  }

  /** Tells the server that a title is over, and gives its ticket back. Failures don't matter. */
  async destroyGrant(grant: PlaybackGrant): Promise<void> {
    const { row, stream } = grant;
    const isOver = () => grant.generation !== this.#connection.generation;
    if (this.#current.get(row.kind) === grant) this.#current.delete(row.kind);
    if (!stream || isOver()) return;
    await this.#endSession(grant).catch(() => {});
    const { searchParams } = new URL(stream.path, this.#connection.settings.origin);
    const ticket = row.kind === "video" && searchParams.get("ticket");
    if (!ticket || isOver()) return;
    const route = `/video/ticket/${encodeURIComponent(ticket)}`;
    await askLibrary(this.#connection, route, { method: "DELETE" }).catch(() => {});
  }

  async #prepare(grant: PlaybackGrant, capabilities: unknown): Promise<void> {
    try {
      await this.#inTurn(grant, capabilities);
    } catch (error) {
      const isInspected =
        grant.row.kind === "video" &&
        refusal(error) === 409 &&
        (error as Error).message.includes("still being inspected");
      if (!isInspected || grant.checkedOffer) throw error;
      // This may take a minute. Others have their turn meanwhile, and then keep it.
      await this.offer(grant);
      if (this.#latest.get(grant.row.kind) !== grant) throw queueChanged();
      await this.#inTurn(grant, capabilities);
    }
  }

  #inTurn(grant: PlaybackGrant, capabilities: unknown): Promise<void> {
    const { kind } = grant.row;
    const before = this.#turns.get(kind) ?? Promise.resolve();
    const start = () => this.#start(grant, capabilities);
    const turn = before.then(start, start);
    this.#turns.set(kind, turn);
    return turn;
  }

  async #start(grant: PlaybackGrant, capabilities: unknown): Promise<void> {
    this.#assertQueued(grant);
    const { kind } = grant.row;
    const before = this.#current.get(kind);
    if (before && before !== grant)
      await this.#endSession(before).catch((error: unknown) => {
        // The server refuses to end what it no longer knows.
        if (refusal(error) === undefined) throw error;
      });
    this.#assertQueued(grant);
    if (!hasStream(grant)) await this.#getTicket(grant, capabilities);
    this.#current.set(kind, grant);
  }

  async #getTicket(grant: PlaybackGrant, capabilities: unknown): Promise<void> {
    const reply = await this.#askForStream(grant, capabilities);
    const stream = { path: this.#streamPath(field(reply, "path")), expires: expiry(reply) };
    if (!this.#isQueued(grant)) {
      await this.destroyGrant({ ...grant, stream });
      throw queueChanged();
    }
    grant.stream = stream;
    grant.row.format = field(reply, "format") === "hls" ? "hls" : "file";
  }

  #askForStream({ row }: PlaybackGrant, capabilities: unknown): Promise<unknown> {
    if (row.kind === "music") {
      const query = `supported=${musicTypes.join()}&maxBitrate=100000000`;
      return askLibrary(this.#connection, `/music/tracks/${row.itemId}/stream?${query}`);
    }
    return askLibrary(this.#connection, `/video/${row.source}/${row.itemId}/ticket`, {
      method: "POST",
      body: {
        adaptive: true,
        onDemand: true,
        adaptiveQuality: true,
        maxBitrate: 12_000_000,
        ...(capabilities !== undefined && { capabilities }),
      },
    });
  }

  /** Files of the library are fetched with the token of the pairing, all else with a ticket. */
  #streamPath(path: unknown): string {
    if (typeof path !== "string" || !path.startsWith("/api/"))
      throw new Error("The server did not provide a playable stream.");
    const isLibraryFile = /^\/api\/(music\/tracks|documents)\//.test(path);
    return permittedMediaPath(
      isLibraryFile ? path.replace("/api", libraries) : path,
      this.#connection.settings.origin,
    );
  }

  #endSession({ row: { source, itemId } }: PlaybackGrant): Promise<unknown> {
    return askLibrary(this.#connection, "/playback/session", {
      method: "POST",
      body: { source, id: itemId, active: false },
    });
  }

  #assertQueued(grant: PlaybackGrant) {
    if (!this.#isQueued(grant)) throw queueChanged();
  }
}

const queueChanged = () => new Error("The play queue changed.");

/** Of a ticket, on the clock of this computer. */
function expiry(reply: unknown): number {
  const expires = field(reply, "expires");
  const now = Date.now();
  return typeof expires === "number" && Number.isFinite(expires) && expires > now
    ? Math.min(expires, now + longestTicket)
    : now + usualTicket;
}
