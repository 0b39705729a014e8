// How songs and films play: a ticket opens one title for a while, without the token of the
// pairing. After its end, or once it is given back, the server refuses it.

import { randomBytes } from "node:crypto";
import { readFileSync } from "node:fs";
import type { Answer } from "./answers";
import { clip, type Media, type MediaItem } from "./media";
import {
  Breach,
  expectNoBody,
  expectQuery,
  isFlag,
  isRecord,
  isText,
  jsonBody,
  only,
  optional,
  record,
  Refusal,
  type ServerRequest,
} from "./requests";
import type { Route, Routes, ServerCore } from "./server-core";

const highestBitrate = 12_000_000;
/**
 * Stays percent-encoded because the stream route compares it with the raw address, so the order of
 * the types counts as well.
 */
const musicTypes = "audio%2Fmpeg,audio%2Fmp4,audio%2Faac,audio%2Fflac,audio%2Fogg,audio%2Fwav";

export class Streams {
  /** For how long a ticket is good, in ms. */
  ticketLasts = 10 * 60_000;

  readonly #core: ServerCore;
  readonly #media: Media;
  /**
   * Entries leave only when a ticket is given back. One that has run out stays here, and #opened
   * refuses it by its time.
   */
  readonly #tickets = new Map<string, { item: MediaItem; until: number }>();

  constructor(core: ServerCore, media: Media) {
    this.#core = core;
    this.#media = media;
  }

  /**
   * This initializer runs before the constructor's body, when #core and #media aren't set yet. So
   * they may be read only inside the handlers, which run once requests come.
   */
  readonly routes: Routes = {
    "GET /api/native/zezavav/video/:source/:id/offer": (request) => {
      const item = this.#media.named(request);
      // Null both for a title that plays as a stream and for one that isn't ready.
      return { json: item.plays !== "stream" && this.#media.isReady(item) ? offer(item) : null };
    },

    "POST /api/native/zezavav/video/:source/:id/prepare": (request) => {
      jsonBody(request, {});
      this.#media.prepare(this.#media.named(request));
      return { json: {} };
    },

    "POST /api/native/zezavav/video/:source/:id/ticket": (request) => {
      jsonBody(request, {
        adaptive: only(true),
        onDemand: only(true),
        adaptiveQuality: only(true),
        maxBitrate: only(highestBitrate),
        capabilities: optional(areCapabilities),
      });
      const item = this.#media.named(request);
      // A Refusal becomes an ordinary JSON answer in ServerCore, here with 409. A Breach would be
      // noted and make the server's close fail.
      if (!this.#media.isReady(item))
        throw new Refusal(409, "This video is still being inspected.");
      if (item.plays === "stream") return this.#ticket(item, `/api/video/hls/${item.id}/main.m3u8`);
      // This path names no title, so the ticket alone tells which one is meant. The other two
      // carry the id, which #opened compares with the ticket's.
      if (item.plays === "file") return this.#ticket(item, "/api/video/stream");
      return this.#ticket(item, `/api/video/demand/${item.id}/film.mp4`);
    },

    "GET /api/native/zezavav/music/tracks/:id/stream": (request) => {
      if (!request.address.endsWith(`?supported=${musicTypes}&maxBitrate=100000000`))
        throw new Breach("The song is asked for in another way.");
      const item = this.#media.named(request);
      if (item.plays === "converted")
        return this.#ticket(item, `/api/music/demand/${item.id}/song.mp3`);
      // No ticket is stored here. The path lies under /api/native/, where ServerCore asks for the
      // token of the pairing instead.
      const expires = this.#core.now() + this.ticketLasts;
      return { json: { path: `/api/music/tracks/${item.id}/file`, format: "file", expires } };
    },

    "DELETE /api/native/zezavav/video/ticket/:ticket": (request) => {
      expectNoBody(request);
      // Giving back a ticket twice, or one that never was, gets the same answer.
      this.#tickets.delete(request.names.ticket);
      return { json: {} };
    },

    ...played("/api/native/zezavav/music/tracks/:id/file", (request) => ({
      content: this.#media.named(request).content,
    })),
    ...played("/api/video/stream", (request) => ({ content: this.#opened(request).content })),
    ...played("/api/video/demand/:id/:file", (request) => ({
      content: this.#opened(request).content,
    })),
    ...played("/api/music/demand/:id/:file", (request) => ({
      content: this.#opened(request).content,
    })),
    ...played("/api/video/hls/:id/:file", (request) => {
      // Called for its checks alone: the pieces come from the same clips whichever title is
      // opened.
      this.#opened(request);
      const { file } = request.names;
      // Fits main.m3u8, low.m3u8, high-init.mp4 or low-2.m4s, for example, but not low-3.m4s.
      if (!/^(main\.m3u8|(low|high)(\.m3u8|-init\.mp4|-[0-2]\.m4s))$/.test(file))
        throw new Breach(`The stream has no "${file}".`);
      const piece = this.#core.contents.keep(file, clip(`hls/${file}`));
      // Only the high playlist gets tickets in its addresses. In the others the client has to add
      // them itself, so one stream exercises both ways.
      return file === "high.m3u8" ? withTickets(piece.file, request) : { content: piece };
    }),
  };

  #ticket(item: MediaItem, path: string): Answer {
    const ticket = randomBytes(16).toString("hex");
    // Taken from the server's clock, so forward() ages tickets without any waiting.
    const expires = this.#core.now() + this.ticketLasts;
    this.#tickets.set(ticket, { item, until: expires });
    const format = path.endsWith(".m3u8") ? "hls" : "file";
    return { json: { path: `${path}?ticket=${ticket}`, format, expires } };
  }

  /** The title that the ticket of a request opens. */
  #opened(request: ServerRequest): MediaItem {
    const ticket = this.#tickets.get(expectQuery(request, "ticket").get("ticket")!);
    // The end itself is already too late: a ticket made at 0 that lasts 600,000 ms works at
    // 599,999 and is refused at 600,000.
    if (!ticket || ticket.until <= this.#core.now())
      throw new Refusal(401, "This ticket has ended.");
    // Skipped for /api/video/stream, whose pattern has no id.
    if (request.names.id && request.names.id !== ticket.item.id)
      throw new Breach("This ticket is for another title.");
    return ticket.item;
  }
}

/** Players ask for the head of a title, too. */
function played(path: string, route: Route): Routes {
  // ServerCore matches method and path as one string, so HEAD needs an entry of its own.
  return { [`GET ${path}`]: route, [`HEAD ${path}`]: route };
}

/** Some servers write the ticket into each address of a playlist, others leave it to the client. */
function withTickets(file: string, { query }: ServerRequest): Answer {
  const ticket = `?ticket=${query.get("ticket")}`;
  // "$&" is the whole match, so high-0.m4s becomes high-0.m4s?ticket=… with the ticket that
  // #opened has just accepted.
  const text = readFileSync(file, "utf8").replaceAll(/[\w-]+\.(m4s|mp4)/g, `$&${ticket}`);
  return { text, headers: { "Content-Type": "application/vnd.apple.mpegurl" } };
}

/**
 * Only the fingerprint depends on the title: id "a" with 10 bytes gives "a-10". The formats are
 * the same for every title.
 */
function offer({ id, content }: MediaItem) {
  return {
    format: "mp4",
    fingerprint: `${id}-${content.size}`,
    video: {
      contentType: 'video/mp4; codecs="avc1.42C00C"',
      width: 160,
      height: 90,
      bitrate: 25_000,
      fps: 12,
    },
    audio: {
      contentType: 'audio/mp4; codecs="mp4a.40.2"',
      channels: 1,
      bitrate: 16_000,
      sampleRate: 22_050,
    },
  };
}

/**
 * isRecord goes first, so record is given nothing but records. The "!!" makes its result the
 * boolean that a type guard must return.
 */
const areCapabilities = (value: unknown): value is object =>
  isRecord(value) &&
  !!record(value, {
    fingerprint: isText,
    container: only(true),
    video: isFlag,
    audio: isFlag,
    maxBitrate: only(highestBitrate),
  });
