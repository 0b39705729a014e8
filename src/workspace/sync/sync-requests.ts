// Requests of sync to the server. Each goes the way that the network permits at this
// moment, and ends as soon as that way changes, when its cycle ends, or after half an
// hour: from its start until the last byte of its answer.

import { fail } from "../../core/model/fail";
import { fetchAlong, type HttpsClients } from "../connection/https-client";
import { isSameRoute, type NetworkRoute } from "../connection/network-route";
import { syncReply } from "../connection/sync-replies";

export type SyncRequest = {
  method?: string;
  /** Sent as JSON. */
  body?: Record<string, unknown>;
  /** Sent as they are. */
  raw?: Uint8Array;
  headers?: Record<string, string>;
};

const timeBetweenLooks = 250; // ms, as the next two
const longestKnown = 50;
const longestRequest = 30 * 60_000;
/** Who only asks, or sends a piece of a file, can do so again. Other work there may take its time. */
const longestSilences: Record<string, number> = { GET: 2 * 60_000, PUT: 2 * 60_000 };
const longestWork = 10 * 60_000;
const longestRefusal = 1_000; // characters

const stopped = "Zezavav sync stopped. Local files remain saved.";
const silent = "Your server didn’t answer. Sync tries again in a moment. Your files remain saved.";
const networkChanged = "Network changed. Sync paused; your local files remain saved.";

/** The requests of one cycle. */
export class SyncRequests {
  readonly #token: string;
  readonly #options: HttpsClients & { route: () => NetworkRoute };
  /** Aborted when the cycle has to end. */
  readonly #signal: AbortSignal;
  readonly #active = new Set<AbortController>();
  #latest: { at: number; route: NetworkRoute } | undefined;
  /** The way to the server that the cycle began with. */
  readonly #route: NetworkRoute;

  constructor(
    token: string,
    options: HttpsClients & { route: () => NetworkRoute },
    signal: AbortSignal,
  ) {
    this.#token = token;
    this.#options = options;
    this.#signal = signal;
    this.#route = this.#routeNow();
    signal.addEventListener("abort", () => this.#end(), { once: true });
  }

  /** Asked for many times with each request, while the system takes a while to answer. */
  #routeNow(): NetworkRoute {
    const now = performance.now();
    if (!this.#latest || now - this.#latest.at > longestKnown)
      this.#latest = { at: now, route: this.#options.route() };
    return this.#latest.route;
  }

  /** Nothing may change here or there once this throws. */
  assertGoesOn(): void {
    this.assertOpen();
    const route = this.#routeNow();
    if (!route.allowed) throw new Error(route.reason);
    if (!isSameRoute(this.#route, route)) throw new Error(networkChanged);
  }

  /** Costs nothing, so long work may ask again and again. */
  assertOpen(): void {
    if (this.#signal.aborted) throw new Error(stopped);
  }

  #end() {
    for (const request of this.#active) request.abort(new Error(stopped));
    this.#active.clear();
  }

  /** `path` begins below "/api/native". A refusal carries the server's `status`. */
  async send(
    path: string,
    { method = "GET", body, raw, headers }: SyncRequest = {},
  ): Promise<Response> {
    this.assertOpen();
    if (typeof path !== "string" || !/^\/[^\r\n\\]*$/.test(path))
      throw new Error("Invalid sync request.");
    const route = this.#routeNow();
    if (!route.allowed) throw new Error(route.reason);

    const request = new AbortController();
    const { signal } = request;
    this.#active.add(request);
    let moved = performance.now();
    const move = () => void (moved = performance.now());
    const look = () => {
      const silence = performance.now() - moved;
      if (silence > (longestSilences[method] ?? longestWork)) request.abort(new Error(silent));
      this.#endWhenChanged(request, route);
    };
    const timers = [
      setInterval(look, timeBetweenLooks),
      setTimeout(() => request.abort(timedOut()), longestRequest),
    ].map((timer) => timer.unref());
    const end = () => {
      for (const timer of timers) clearTimeout(timer);
      this.#active.delete(request);
    };
    try {
      const answer = await fetchAlong(route, `/api/native${path}`, this.#options, {
        method,
        headers: {
          Authorization: `Bearer ${this.#token}`,
          ...(body && { "Content-Type": "application/json" }),
          ...(raw && { "Content-Type": "application/octet-stream" }),
          ...headers,
        },
        ...((raw ?? body) && { body: raw ?? JSON.stringify(body) }),
        signal,
        onSent: move,
      });
      move();
      look();
      signal.throwIfAborted();
      const watched = watchedAnswer(answer, { move, look, end, request });
      if (!answer.ok) await refuse(watched);
      return watched;
    } catch (error) {
      end();
      throw error;
    }
  }

  #endWhenChanged(request: AbortController, route: NetworkRoute) {
    try {
      if (!isSameRoute(route, this.#routeNow())) request.abort(new Error(networkChanged));
    } catch {
      request.abort(new Error("Network settings changed. Sync paused."));
    }
  }
}

/** Whether a request used up its time: its file would do so again at once. */
export function isTimeout(error: unknown): boolean {
  return (error as { code?: unknown }).code === "SYNC_TIMEOUT";
}

function timedOut(): Error {
  const message = "Sync request timed out. Local changes remain saved.";
  return Object.assign(new Error(message), { code: "SYNC_TIMEOUT" });
}

type Watch = {
  /** Notes that something came. */
  move: () => void;
  /** Aborts the request once the network has changed. */
  look: () => void;
  end: () => void;
  request: AbortController;
};

function watchedAnswer(answer: Response, { move, look, end, request }: Watch): Response {
  const { body, status, statusText, headers } = answer;
  if (!body) {
    end();
    return answer;
  }
  const reader = body.getReader();
  const { signal } = request;
  const watched = new ReadableStream<Uint8Array>(
    {
      async pull(controller) {
        try {
          signal.throwIfAborted();
          const { done, value } = await reader.read();
          move();
          look();
          signal.throwIfAborted();
          if (!done) return controller.enqueue(value);
          end();
          controller.close();
        } catch (error) {
          end();
          reader.cancel(error).catch(() => {}); // the failure is told already
          controller.error(error);
        }
      },
      cancel(reason) {
        end();
        request.abort(reason);
        return reader.cancel(reason).catch(() => {}); // nobody reads on
      },
    },
    { highWaterMark: 0 },
  );
  return new Response(watched, { status, statusText, headers });
}

async function refuse(answer: Response): Promise<never> {
  const { status, statusText } = answer;
  const reply = await syncReply(answer).catch(() => ({ error: statusText }));
  const told = (reply as { error?: unknown } | null)?.error;
  const isTold = typeof told === "string" && told !== "";
  fail(status, isTold ? told.slice(0, longestRefusal) : "Sync request failed");
}
