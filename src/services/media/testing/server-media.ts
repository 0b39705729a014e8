// The server's library as the application has it, paired with a server of the test's own.

import type { LibraryRequest } from "../../../core/services/workspace";
import { serverForTest } from "../../../testing/server/server-for-test";
import { httpsClients } from "../../../workspace/connection/https-client";
import type { TransportConfig } from "../../../workspace/connection/library-transport";
import { ZezavavMediaTransport } from "../../transport/media-transport";
import { ServerMediaLibrary } from "../server/server-media-library";

export async function serverMedia() {
  const server = await serverForTest();
  const { origin } = server;
  const { token } = server.pairing.pair();
  const config = { origin, localAddress: "", networkPolicy: "any", scope: "zezavav", token };
  const transport = new ZezavavMediaTransport(
    config as TransportConfig,
    httpsClients({ ca: server.certificate }),
  );
  const connection = {
    generation: 1,
    settings: { origin },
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
