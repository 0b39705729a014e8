// The part of the test server that knows nothing of files, mail or music: connections,
// tokens with their scopes, the clock, the log and the faults. Families of routes are
// tables that it serves, and each request takes exactly one route of them.

import { once } from "node:events";
import { mkdtempSync, rmSync, writeFileSync } from "node:fs";
import type { IncomingMessage, ServerResponse } from "node:http";
import { createServer, type Server } from "node:https";
import type { AddressInfo } from "node:net";
import { tmpdir } from "node:os";
import path from "node:path";
import { setTimeout as wait } from "node:timers/promises";
import { pause, send, type Answer } from "./answers";
import { certificatesFor, type Certificates, type ShownCertificate } from "./certificates";
import { Contents } from "./contents";
import { Faults, type Fault, type InjectedFault } from "./faults";
import {
  Breach,
  decoded,
  expectNoBody,
  Refusal,
  type Device,
  type ServerRequest,
} from "./requests";

const largestBody = 16 * 1024 * 1024;

export type Route = (request: ServerRequest) => Answer | Promise<Answer>;

type ServedRoute = { name: string; pattern: RegExp; answer: Route; older?: Route };

/** Routes by method and whole path, where ":id" stands for one piece of it. */
export type Routes = Record<string, Route>;

type LoggedRequest = {
  /** When it came, on the server's clock. */
  at: number;
  /** As the families name it. Empty for a request that took none. */
  route: string;
  address: string;
  headers: IncomingMessage["headers"];
  /** The id of the paired computer. */
  device: string | undefined;
  /** A JSON body as it was sent. */
  text: string;
  /** Bytes of the request's body, and those of the answer's body that have left. */
  received: number;
  sent: number;
  /** 0 until the answer begins, and for ever when it was lost. */
  status: number;
  end: "open" | "whole" | "broken";
};

export type ServerOptions = {
  /** The name that clients know the server by, and the address it listens at. */
  name?: string;
  address?: string;
  port?: number;
  /** Told of each request that no client may send. */
  onBreach?: (breach: string) => void;
};

export class ServerCore {
  /** Every request, in the order they came. */
  readonly log: LoggedRequest[] = [];
  /** What clients sent against the rules. `close` fails when there is anything. */
  readonly breaches: string[] = [];
  /** Paired computers by their tokens. */
  readonly devices = new Map<string, Device>();
  readonly folder = mkdtempSync(path.join(tmpdir(), "tamwick-server-"));
  readonly contents = new Contents(this.folder);
  /** Where clients find the server, once it listens. */
  origin = "";

  readonly #options: Required<ServerOptions>;
  readonly #faults = new Faults();
  readonly #routes: ServedRoute[] = [];
  #server?: Server;
  #certificates?: Certificates;
  #shown: ShownCertificate = "valid";
  #forwarded = 0;

  constructor(options: ServerOptions) {
    this.#options = {
      name: "localhost",
      address: "127.0.0.1",
      port: 0,
      onBreach: () => undefined,
      ...options,
    };
  }

  /** The server's clock, in ms. Tickets, codes and preparations go by it. */
  now(): number {
    return Date.now() + this.#forwarded;
  }

  forward(milliseconds: number): void {
    this.#forwarded += milliseconds;
  }

  /** The authority to trust, as PEM text for `ca`. */
  get certificate(): string {
    return this.#certificates!.authority;
  }

  /** The same as a file, for NODE_EXTRA_CA_CERTS of a new process. */
  get certificateFile(): string {
    return path.join(this.folder, "authority.pem");
  }

  /** The first route that fits is taken. Those in `older` answer for an older server. */
  serve(routes: Routes, older: Routes = {}): void {
    for (const [name, answer] of Object.entries(routes)) {
      const pattern = new RegExp(`^${name.replaceAll(/:(\w+)/g, "(?<$1>[^/]+)")}$`);
      this.#routes.push({ name, pattern, answer, older: older[name] });
    }
  }

  inject(fault: Fault): InjectedFault {
    if (fault.on && !this.#routes.some(({ name }) => name === fault.on))
      throw new Error(`No route is called "${fault.on}".`);
    if (fault.kind !== "certificate") return this.#faults.add(fault);
    this.#show(fault.shown);
    return { hits: 0, lift: () => this.#show("valid") };
  }

  /** The requests that took a route. */
  requests(route: string): LoggedRequest[] {
    return this.log.filter((logged) => logged.route === route);
  }

  /** Also after `goOffline`, at the same address and with everything it held. */
  async goOnline(): Promise<void> {
    const { name, address } = this.#options;
    if (!this.#certificates) {
      this.#certificates = await certificatesFor(name, address);
      writeFileSync(this.certificateFile, this.certificate);
    }
    const server = createServer(this.#certificates.shown[this.#shown], (incoming, response) =>
      this.#take(incoming, response),
    );
    // Neither a slow upload nor an idle connection ends by itself.
    server.requestTimeout = 0;
    server.keepAliveTimeout = 0;
    await listening(server, this.#options.port, address);
    this.#server = server;
    this.#options.port = (server.address() as AddressInfo).port;
    this.origin = new URL(`https://${name}:${this.#options.port}`).origin;
  }

  /** As if the server had lost its power: all connections end at once. */
  async goOffline(): Promise<void> {
    const server = this.#server;
    this.#server = undefined;
    if (!server) return;
    const closed = new Promise((resolve) => server.close(resolve));
    server.closeAllConnections();
    await closed;
  }

  /** Ends the server and removes its files. Fails when a client broke the rules. */
  async close(): Promise<void> {
    await this.goOffline();
    rmSync(this.folder, { recursive: true, force: true });
    if (this.breaches.length)
      throw new Error(`The server was sent what no client may send:\n${this.breaches.join("\n")}`);
  }

  #show(certificate: ShownCertificate): void {
    this.#shown = certificate;
    this.#server?.setSecureContext(this.#certificates!.shown[certificate]);
    this.#server?.closeAllConnections();
  }

  async #take(incoming: IncomingMessage, response: ServerResponse): Promise<void> {
    const { request, route } = this.#find(incoming);
    const logged: LoggedRequest = {
      at: this.now(),
      route: request.route,
      address: request.address,
      headers: request.headers,
      device: undefined,
      text: "",
      received: 0,
      sent: 0,
      status: 0,
      end: "open",
    };
    this.log.push(logged);
    response.once("close", () => (logged.end = response.writableFinished ? "whole" : "broken"));
    try {
      await this.#read(incoming, response, request, logged);
      const faults = this.#faults.strike(request, ({ kind }) => kind !== "slow reading");
      request.listChanged = faults.some(({ kind }) => kind === "changed list");
      const answer = await this.#work(request, route, faults);
      logged.device = request.device?.id;
      if (!answer) return void response.destroy();
      for (const fault of faults) if (fault.kind === "late answer") await pause(fault.by, response);
      await send(response, request, answer, faults, logged);
    } catch (error) {
      // A client that goes away in the middle breaks no rule.
      const isOver = !incoming.complete && !(error instanceof Breach);
      if (response.destroyed || isOver) return;
      this.#note(request, error);
      logged.status = 400;
      if (response.headersSent) return void response.destroy();
      response.writeHead(400, { "Content-Type": "application/json", Connection: "close" });
      response.end(JSON.stringify({ error: String(error) }));
    }
  }

  #find(incoming: IncomingMessage): { request: ServerRequest; route?: ServedRoute } {
    const address = incoming.url ?? "";
    const [path, ...query] = address.split("?");
    const asked = `${incoming.method} ${path}`;
    const route = this.#routes.find(({ pattern }) => pattern.test(asked));
    const request = {
      route: route?.name ?? "",
      method: incoming.method ?? "",
      address,
      names: { ...route?.pattern.exec(asked)?.groups },
      query: new URLSearchParams(query.join("?")),
      headers: incoming.headers,
      body: Buffer.alloc(0),
      listChanged: false,
    };
    return { request, route };
  }

  async #read(
    incoming: IncomingMessage,
    response: ServerResponse,
    request: ServerRequest,
    logged: LoggedRequest,
  ): Promise<void> {
    const [slow] = this.#faults.strike(request, ({ kind }) => kind === "slow reading");
    const pieces: Buffer[] = [];
    for await (const piece of incoming as AsyncIterable<Buffer>) {
      pieces.push(piece);
      logged.received += piece.length;
      if (logged.received > largestBody) throw new Breach("The body is over 16 MiB.");
      if (slow?.kind === "slow reading")
        await pause((1000 * piece.length) / slow.bytesPerSecond, response);
    }
    request.body = Buffer.concat(pieces);
    if (request.headers["content-type"] === "application/json")
      logged.text = request.body.toString();
  }

  /** Nothing when the answer gets lost. */
  async #work(
    request: ServerRequest,
    route: ServedRoute | undefined,
    faults: Fault[],
  ): Promise<Answer | undefined> {
    for (const fault of faults) if (fault.kind === "meanwhile") await fault.run();
    if (faults.some(({ kind }) => kind === "lost before the work")) return undefined;
    const refusal = faults.find((fault) => fault.kind === "status");
    if (refusal) {
      const { status, headers, text, error = "Please try again later." } = refusal;
      return text === undefined
        ? { status, headers, json: { error } }
        : { status, headers: { "Content-Type": "text/html", ...headers }, text };
    }
    const isOlder = faults.some(({ kind }) => kind === "older server");
    let answer = await this.#answer(request, (isOlder && route?.older) || route?.answer);
    for (const fault of faults)
      if (fault.kind === "odd answer")
        answer = { ...answer, json: fault.change(structuredClone(answer.json)) };
    return faults.some(({ kind }) => kind === "lost after the work") ? undefined : answer;
  }

  async #answer(request: ServerRequest, answer: Route | undefined): Promise<Answer> {
    try {
      if (!answer) throw new Breach("There is no such route.");
      if (/^(GET|HEAD)$/.test(request.method)) expectNoBody(request);
      for (const [name, piece] of Object.entries(request.names))
        request.names[name] = decoded(piece);
      request.device = this.#admit(request);
      return await answer(request);
    } catch (error) {
      if (!(error instanceof Refusal)) throw error;
      return { status: error.status, json: { error: error.message } };
    }
  }

  /** The computer that a request comes from. Pairing and tickets work without one. */
  #admit({ address, headers: { authorization } }: ServerRequest): Device | undefined {
    const takesToken =
      address.startsWith("/api/native/") && !address.startsWith("/api/native/pair");
    if (!takesToken) {
      if (authorization !== undefined) throw new Breach("This route takes no token.");
      return undefined;
    }
    const [, token] = /^Bearer ([\w-]{43})$/.exec(authorization ?? "") ?? [];
    if (!token) throw new Breach("The request carries no token.");
    const device = this.devices.get(token);
    if (!device || (device.expiresAt ?? Infinity) <= this.now())
      throw new Refusal(401, "This device is no longer connected.");
    if (device.scope === "sync" && address.startsWith("/api/native/zezavav/"))
      throw new Breach("This computer was paired for file sync only.");
    return device;
  }

  #note({ method, address }: ServerRequest, error: unknown): void {
    const text = error instanceof Breach ? error.message : String((error as Error).stack ?? error);
    const breach = `${method} ${address}: ${text}`;
    this.breaches.push(breach);
    this.#options.onBreach(breach);
  }
}

/** While a server was offline, another program may have got its port for a moment. */
async function listening(server: Server, port: number, address: string): Promise<void> {
  for (const giveUp = Date.now() + 30_000; ;) {
    server.listen(port, address);
    try {
      return void (await once(server, "listening"));
    } catch (error) {
      const isTaken = (error as NodeJS.ErrnoException).code === "EADDRINUSE";
      if (!isTaken || Date.now() > giveUp) throw error;
      await wait(100);
    }
  }
}
