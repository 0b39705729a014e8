// What can go wrong between a client and its server, as records. A test hands one to
// `server.inject`; it then strikes the requests that it was made for.

import type { ShownCertificate } from "./certificates";
import type { ServerRequest } from "./requests";

export type Fault = Trouble & {
  /** The route it strikes, as "GET /api/native/files". All routes without it. */
  on?: string;
  /** Only requests for which this is true. Before "slow reading" their body is still empty. */
  when?: (request: ServerRequest) => boolean;
  /** How many of these requests pass unharmed before the first is struck. */
  skip?: number;
  /** How many are struck: one, except for an older server, which stays one. */
  times?: number;
};

export type Trouble =
  | { kind: "lost before the work" }
  | { kind: "lost after the work" }
  /** Nothing is done. The body is the server's usual error, or any text such as a web page. */
  | { kind: "status"; status: number; error?: string; text?: string; headers?: Headers }
  /** The whole answer, or the body alone, begins so many ms late: Infinity for never. */
  | { kind: "late answer"; by: number }
  | { kind: "late body"; by: number }
  | { kind: "slow body"; bytesPerSecond: number }
  /** After so many bytes the body goes no further, or the connection ends. */
  | { kind: "stalled body"; after: number }
  | { kind: "cut body"; after: number }
  /** Blanks follow, which leave JSON valid. Only an announced length is told beforehand. */
  | { kind: "long body"; extra: number; announced?: boolean }
  | { kind: "no JSON" }
  /** The server takes its time to read what it is sent. */
  | { kind: "slow reading"; bytesPerSecond: number }
  /** A list isn't the one whose earlier pages were read. */
  | { kind: "changed list" }
  /** The answer's JSON is what this makes of it: a list, say, with a row that nobody can read. */
  | { kind: "odd answer"; change: (json: unknown) => unknown }
  /** Something happens right before the work: another computer saves, a film is deleted. */
  | { kind: "meanwhile"; run: () => unknown }
  /** The route is missing, or answers as it did before it learnt more. */
  | { kind: "older server" }
  /** For all new connections, whatever they ask for, until the fault is lifted. */
  | { kind: "certificate"; shown: Exclude<ShownCertificate, "valid"> };

type Headers = Record<string, string>;

export type InjectedFault = {
  /** How many requests it has struck. */
  readonly hits: number;
  lift(): void;
};

/** The faults of one server, each counting its requests. */
export class Faults {
  readonly #active = new Set<{ fault: Fault; seen: number; hits: number }>();

  add(fault: Fault): InjectedFault {
    const active = { fault, seen: 0, hits: 0 };
    this.#active.add(active);
    return {
      get hits() {
        return active.hits;
      },
      lift: () => void this.#active.delete(active),
    };
  }

  /** Those that strike this request now, in the order they were injected. */
  strike(request: ServerRequest, isMeant: (fault: Fault) => boolean): Fault[] {
    const struck: Fault[] = [];
    for (const active of this.#active) {
      const { fault } = active;
      if (!isMeant(fault) || (fault.on && fault.on !== request.route)) continue;
      if (fault.when && !fault.when(request)) continue;
      active.seen += 1;
      const times = fault.times ?? (fault.kind === "older server" ? Infinity : 1);
      if (active.seen <= (fault.skip ?? 0) || active.hits >= times) continue;
      active.hits += 1;
      struck.push(fault);
    }
    return struck;
  }
}
