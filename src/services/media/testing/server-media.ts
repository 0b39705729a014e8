// The server's library as the application has it, paired with a server of the test's own.

import type { LibraryRequest } from "../../../core/services/workspace";
import { pairedTransport } from "../../testing/paired-transport";
import { ServerMediaLibrary } from "../server/server-media-library";

export async function serverMedia() {
  const { server, transport } = await pairedTransport();
  const connection = {
    generation: 1,
    settings: { origin: server.origin },
    libraryRequest: (path: string, options?: LibraryRequest) => transport.request(path, options),
  };
  const library = new ServerMediaLibrary(connection);

  /** What a page gets from a private address, read whole. */
  async function get(address: string, range?: string, method = "GET") {
    const { status, headers, body } = await library.response({
      address,
      method,
      headers: new Map(range === undefined ? [] : [["range", range]]),
      signal: new AbortController().signal,
    });
    const pieces: Uint8Array[] = [];
    if (typeof body === "string") pieces.push(Buffer.from(body));
    else for await (const piece of body ?? []) pieces.push(piece as Uint8Array);
    const bytes = Buffer.concat(pieces);
    return { status, headers, bytes, text: bytes.toString() };
  }

  return {
    server,
    media: server.media,
    connection,
    library,
    get,
    /** Queues all of a kind that the first page shows. */
    async queueAll(kind: "music" | "video") {
      const { rows } = await library.browse(kind, {});
      return library.queue(
        kind,
        rows.map(({ id }) => id),
      );
    },
  };
}
