// The playlists and segments that a stream has handed out. Pages know them by ids alone, and
// an address keeps its id however often the stream names it.

import { parseUrl } from "../../../core/model/parse-url";
import { permittedMediaPath } from "../../transport/permitted-path";
import { ticketOf, withTicket } from "./stream-ticket";

const mostAssets = 20_000;

export class StreamAssets {
  /**
   * In both directions. Addresses with the ticket of the stream stand here without it: it
   * ends while the film plays, and they go on with the next one.
   */
  readonly #paths = new Map<string, { path: string; hasStreamTicket: boolean }>();
  readonly #ids = new Map<string, string>();

  /** Gives the ids of what a playlist names. `playlistPath` is its own, as it was asked for. */
  idsIn(playlistPath: string, origin: string): (address: string) => string {
    const base = new URL(playlistPath, origin);
    const streamTicket = ticketOf(playlistPath);
    return (address) => {
      const path = permittedMediaPath(pathOnServer(address, base), origin);
      const ticket = ticketOf(path);
      const hasStreamTicket =
        streamTicket !== undefined && (ticket === undefined || ticket === streamTicket);
      return this.#idOf(hasStreamTicket ? withTicket(path, "") : path, hasStreamTicket);
    };
  }

  /** As it is asked for now. `streamPath` holds the stream's current ticket. */
  pathOf(id: string, streamPath: string): string | undefined {
    const asset = this.#paths.get(id);
    if (!asset?.hasStreamTicket) return asset?.path;
    return withTicket(asset.path, ticketOf(streamPath) ?? "");
  }

  #idOf(path: string, hasStreamTicket: boolean): string {
    const known = this.#ids.get(path);
    if (known) return known;
    if (this.#paths.size >= mostAssets)
      throw new Error("This stream contains too many segments. Reopen it.");
    const id = crypto.randomUUID();
    this.#ids.set(path, id);
    this.#paths.set(id, { path, hasStreamTicket });
    return id;
  }
}

function pathOnServer(address: string, base: URL): string {
  const parsed = parseUrl(address, base);
  if (!parsed) throw new Error("Invalid streaming segment.");
  const { origin, pathname, search } = parsed;
  if (origin !== base.origin) throw new Error("Streaming segments must stay on your server.");
  return pathname + search;
}
