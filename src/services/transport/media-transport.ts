// Carries the requests of all libraries to the paired server: organizer, mail, music and
// films, photos and files. It lives as long as its pairing. Bodies stream, so that a film
// plays for as long as it lasts; what ends a request also ends its body.

import { networkInterfaces } from "node:os";
import type { LibraryRequest } from "../../core/services/workspace";
import {
  fetchAlong,
  fetchHttps,
  fetchLocalHttps,
  type HttpsClients,
} from "../../workspace/connection/https-client";
import type {
  LibraryTransport,
  TransportConfig,
} from "../../workspace/connection/library-transport";
import {
  isSameRoute,
  syncRoute,
  type NetworkInterfaces,
  type NetworkRoute,
} from "../../workspace/connection/network-route";
import { isLibraryPath, permittedMediaPath } from "./permitted-path";
import { RequestGuard } from "./request-guard";

const largestBody = 1024 * 1024; // bytes, as the next
const largestLetter = 15 * largestBody; // with its attachments
const outbox = "/api/native/zezavav/mail/outbox";

const methods: readonly unknown[] = ["GET", "HEAD", "POST", "PUT", "DELETE"];

type TransportOptions = Partial<HttpsClients> & { interfaces?: () => NetworkInterfaces };

export class ZezavavMediaTransport implements LibraryTransport {
  readonly config: TransportConfig;
  readonly #interfaces: () => NetworkInterfaces;
  readonly #clients: HttpsClients;
  readonly #active = new Set<RequestGuard>();
  #isClosed = false;

  constructor(config: TransportConfig, options: TransportOptions = {}) {
    this.config = { ...config };
    this.#interfaces = options.interfaces ?? networkInterfaces;
    this.#clients = {
      publicFetch: options.publicFetch ?? fetchHttps,
      localFetch: options.localFetch ?? fetchLocalHttps,
    };
  }

  async request(path: string, options: LibraryRequest = {}): Promise<Response> {
    const { method = "GET", respectNetworkPolicy = false } = options;
    if (this.#isClosed) throw new Error("The server connection changed. Open the library again.");
    if (this.config.scope !== "zezavav")
      throw new Error(
        "Generate a Tamwick Zezavav pairing code to enable server libraries. Existing file sync stays available.",
      );
    if (typeof respectNetworkPolicy !== "boolean")
      throw new Error("Invalid library network policy.");
    const route = this.#route(respectNetworkPolicy);
    if (!route.allowed) throw new Error(route.reason);
    const target = permittedMediaPath(path, route.origin);
    if (!methods.includes(method)) throw new Error("Invalid library request.");
    const range = byteRange(options);
    const body = encoded(options.body, target);

    const guard: RequestGuard = new RequestGuard({
      wanted: options.signal,
      assertPermitted: respectNetworkPolicy ? () => this.#assertSameRoute(route) : undefined,
      onRelease: () => this.#active.delete(guard),
    });
    this.#active.add(guard);
    try {
      guard.check();
      const answer = await fetchAlong(route, target, this.#clients, {
        method,
        headers: {
          ...(isLibraryPath(target) && { Authorization: `Bearer ${this.config.token}` }),
          ...(body && { "Content-Type": "application/json" }),
          ...(range && { Range: range }),
        },
        ...(body && { body }),
        signal: guard.signal,
        onSent: () => guard.waitOn(), // a large letter takes its time on a slow line
      });
      return await guardedAnswer(answer, guard, respectNetworkPolicy);
    } catch (error) {
      guard.release();
      throw error;
    }
  }

  /** Cuts every request and every body that still streams. */
  close(): void {
    this.#isClosed = true;
    for (const guard of this.#active)
      guard.cancel(new Error("The server connection changed. Local files remain available."));
    this.#active.clear();
  }

  /** What the user asks for may use any network. */
  #route(respectNetworkPolicy: boolean): NetworkRoute {
    const { origin, localAddress, networkPolicy } = this.config;
    const policy = respectNetworkPolicy ? networkPolicy : "any";
    return syncRoute({ origin, localAddress, networkPolicy: policy }, this.#interfaces());
  }

  #assertSameRoute(route: NetworkRoute) {
    if (!isSameRoute(route, this.#route(true)))
      throw new Error("Network changed. Background work paused; your local changes remain saved.");
  }
}

/** Once the head is here, only background work must still hurry: a film may pause for hours. */
async function guardedAnswer(
  answer: Response,
  guard: RequestGuard,
  isBackground: boolean,
): Promise<Response> {
  const { body, headers, status, statusText } = answer;
  try {
    guard.check();
    if (status >= 300 && status <= 399) throw new Error("Library redirects are not allowed.");
  } catch (error) {
    await body?.cancel(error);
    throw error;
  }
  if (!isBackground) guard.stopWaiting();
  if (!body) {
    guard.release();
    return answer;
  }
  const onPiece = isBackground ? () => guard.waitOn() : () => {};
  return new Response(guard.guarded(body, onPiece), { status, statusText, headers });
}

/** One range, or none. */
function byteRange({ headers = {} }: LibraryRequest): string | undefined {
  const range = headers.Range || headers.range;
  if (range && !/^bytes=(\d+-\d*|-\d+)$/.test(range))
    throw new Error("Use one valid media byte range.");
  return range;
}

function encoded(body: unknown, path: string): Buffer | undefined {
  if (body === undefined) return undefined;
  let text: string | undefined;
  try {
    text = JSON.stringify(body);
  } catch {
    text = undefined; // a circle, or a number beyond JSON
  }
  if (text === undefined)
    throw new Error("Library request could not be encoded. Use JSON-compatible data.");
  const bytes = Buffer.from(text);
  if (bytes.length > (path === outbox ? largestLetter : largestBody))
    throw new Error("Library request is too large.");
  return bytes;
}
