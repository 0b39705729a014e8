// The one HTTPS client for the user's server, whichever way leads there. An answer is
// handed over as soon as its head is here; its body streams, waits for slow readers and
// ends with the request's signal. Certificates are always checked, and redirects never
// followed. Nothing here limits time or size: callers know how long an answer may take.

import type { ClientRequest, IncomingMessage } from "node:http";
import { Agent, request as httpsRequest } from "node:https";
import { isIP } from "node:net";
import { checkServerIdentity } from "node:tls";
import { explainedConnection } from "./explain-connection";
import { privateAddress } from "./network-route";
import { framedHeaders, bodyPieces, type RequestBody } from "./request-framing";

export type HttpsRequest = {
  method?: string;
  headers?: Record<string, string>;
  body?: RequestBody;
  signal?: AbortSignal | undefined;
  /** Told again and again how many bytes of the body have left this computer. */
  onSent?: (bytes: number) => void;
};

export type HttpsClients = {
  /** Looks the server up by its name. */
  publicFetch: (url: string, request?: HttpsRequest) => Promise<Response>;
  /** Connects to this private address and nowhere else. The certificate must be for the name all the same. */
  localFetch: (url: string, request: HttpsRequest & { address: string }) => Promise<Response>;
};

/** Asks the server for one of its paths, on the way that the route says. */
export function fetchAlong(
  { origin, address }: { origin: string; address: string | null },
  path: string,
  { publicFetch, localFetch }: HttpsClients,
  request: HttpsRequest = {},
): Promise<Response> {
  const url = origin + path;
  return address === null ? publicFetch(url, request) : localFetch(url, { ...request, address });
}

const longestIdle = 4_000; // ms; servers usually drop a silent connection after five seconds
/** In ms for each address of a name. Node's quarter of a second is too short for a phone's network. */
const longestConnecting = 2_500;

/** `ca` trusts another authority instead of those that the system knows. */
export function httpsClients({ ca }: { ca?: string } = {}): HttpsClients {
  const agentOptions = {
    keepAlive: true,
    timeout: longestIdle,
    autoSelectFamilyAttemptTimeout: longestConnecting,
    ca,
  };
  // An agent uses its connections again for the same host, and doesn't know addresses. One
  // for each route keeps requests from going on along a route that is no longer permitted.
  const agents = new Map<string, Agent>();

  async function send(url: string, { address, ...request }: HttpsRequest & { address?: string }) {
    const server = new URL(url);
    if (server.protocol !== "https:") throw new Error("Invalid local HTTPS route.");
    const key = `${server.host} ${address}`;
    let agent = agents.get(key);
    if (!agent) agents.set(key, (agent = new Agent(agentOptions)));
    return exchange(server, address, agent, request);
  }

  return {
    publicFetch: (url, request = {}) => send(url, request),
    async localFetch(url, request) {
      if (!privateAddress(request.address)) throw new Error("Invalid local HTTPS route.");
      return send(url, request);
    },
  };
}

const clients = httpsClients();
export const fetchHttps = clients.publicFetch;
export const fetchLocalHttps = clients.localFetch;

async function exchange(
  server: URL,
  address: string | undefined,
  agent: Agent,
  { method = "GET", headers = {}, body, signal, onSent }: HttpsRequest,
): Promise<Response> {
  signal?.throwIfAborted();
  const hostname = server.hostname.replace(/^\[|\]$/g, "");
  const request = httpsRequest({
    agent,
    method,
    headers: { Host: server.host, ...framedHeaders(headers, body) },
    host: address ?? hostname,
    port: server.port || 443,
    path: server.pathname + server.search,
    signal,
    // Addresses can't be asked for by name.
    servername: isIP(hostname) ? "" : hostname,
    rejectUnauthorized: true,
    checkServerIdentity: (_, certificate) => checkServerIdentity(hostname, certificate),
  });
  const explained = (error: unknown) =>
    signal?.aborted ? signal.reason : explainedConnection(error);

  let isAnswered = false;
  const answer = new Promise<Response>((resolve, reject) => {
    // Also listens on when the answer is there: what fails then fails its body.
    request.on("error", (error) => {
      // A server may close a kept connection at the very moment when it is used again.
      // Asking once more changes nothing there; sending once more could.
      const asksOnly = body === undefined && ["GET", "HEAD"].includes(method);
      if (request.reusedSocket && asksOnly && !isAnswered && !signal?.aborted)
        resolve(exchange(server, address, agent, { method, headers, signal }));
      else reject(explained(error));
    });
    request.on("upgrade", (_, socket) => {
      socket.destroy();
      reject(new Error("Sync HTTPS protocol upgrades are not supported."));
    });
    request.on("response", (message) => {
      isAnswered = true;
      // A server that refuses a large body may answer before it has all, and read no further.
      message.on("end", () => request.writableEnded || request.destroy());
      message.on("error", () => {}); // told by whoever reads the body
      answered(method, message, explained).then(resolve, (error) => {
        request.destroy();
        reject(error);
      });
    });
  });
  sendBody(request, body, onSent).catch((error) => request.destroy(error as Error));
  return answer;
}

/**
 * One piece after the other, each when the one before has left. The last one also ends the
 * request: a quick answer must find it complete, or its connection could not be used again.
 */
async function sendBody(
  request: ClientRequest,
  body: RequestBody | undefined,
  onSent?: (bytes: number) => void,
): Promise<void> {
  // A request that has ended may forget the piece it was given.
  const ended = new Promise<never>((_, reject) =>
    request.once("close", () => reject(new Error("The request has ended."))),
  );
  ended.catch(() => {});
  const length = Number(request.getHeader("Content-Length"));
  let sent = 0;
  for await (const piece of bodyPieces(body)) {
    sent += piece.length;
    await Promise.race([ended, written(request, piece, sent === length)]);
    onSent?.(sent);
  }
  if (!request.writableEnded) request.end();
}

function written(request: ClientRequest, piece: Uint8Array, isLast: boolean): Promise<void> {
  return new Promise((resolve, reject) => {
    if (isLast) request.end(piece, resolve);
    else request.write(piece, (error) => (error ? reject(error) : resolve()));
  });
}

async function answered(
  method: string,
  message: IncomingMessage,
  explained: (error: unknown) => unknown,
): Promise<Response> {
  const { statusCode: status = 0, statusMessage: statusText = "", rawHeaders } = message;
  if (status >= 300 && status <= 399 && status !== 304)
    throw new Error("Sync redirects are not allowed.");
  if (status < 200 || status > 599)
    throw new Error("The server returned an invalid HTTPS response status.");

  const headers = new Headers();
  for (let i = 0; i < rawHeaders.length; i += 2) headers.append(rawHeaders[i]!, rawHeaders[i + 1]!);
  const head = { status, statusText, headers };
  if (method === "HEAD" || [204, 205, 304].includes(status)) {
    await emptyBody(message);
    return new Response(null, head);
  }
  return new Response(streamed(message, explained), head);
}

function emptyBody(message: IncomingMessage): Promise<void> {
  return new Promise((resolve, reject) => {
    message.on("data", () => reject(new Error("Unexpected body in an empty HTTPS response.")));
    message.on("end", resolve);
    // Comes last, and says nothing new after one of the others.
    message.on("close", () => reject(new Error("The HTTPS response was interrupted.")));
  });
}

/** Reads from the connection only when somebody asks for more. */
function streamed(
  message: IncomingMessage,
  explained: (error: unknown) => unknown,
): ReadableStream<Uint8Array> {
  const pieces = message[Symbol.asyncIterator]() as AsyncIterator<Buffer>;
  return new ReadableStream<Uint8Array>(
    {
      async pull(controller) {
        try {
          const { done, value } = await pieces.next();
          if (done) controller.close();
          else controller.enqueue(value);
        } catch (error) {
          controller.error(explained(error));
        }
      },
      cancel: () => void message.destroy(),
    },
    { highWaterMark: 0 },
  );
}
