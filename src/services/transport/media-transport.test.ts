import type { NetworkInterfaceInfo } from "node:os";
import { afterEach, expect, test, vi } from "vitest";
import type { LibraryRequest } from "../../core/services/workspace";
import { httpsClients, type HttpsRequest } from "../../workspace/connection/https-client";
import type { TransportConfig } from "../../workspace/connection/library-transport";
import { serverOfRoutes } from "../../workspace/connection/testing/server-of-routes";
import { mediaJson } from "./media-json";
import { ZezavavMediaTransport } from "./media-transport";

afterEach(() => void vi.useRealTimers());

const config = {
  origin: "https://home.example.org",
  localAddress: "192.168.1.244",
  networkPolicy: "home",
  scope: "zezavav",
  token: "t".repeat(43),
} as TransportConfig;
const atHome = {
  lan: [
    { address: "192.168.1.7", netmask: "255.255.255.0", family: "IPv4" } as NetworkInterfaceInfo,
  ],
};

type Sent = HttpsRequest & { url: string; address?: string };

/** A transport whose server the test plays. */
function transport(
  answer: (request: Sent) => Response | Promise<Response> = () => new Response("{}"),
  changes: Partial<TransportConfig> = {},
) {
  const sent: Sent[] = [];
  const network = { interfaces: {} as typeof atHome | Record<string, never> };
  const fetch = async (url: string, request: HttpsRequest & { address?: string } = {}) => {
    sent.push({ ...request, url });
    return answer(sent.at(-1)!);
  };
  return {
    network,
    sent,
    transport: new ZezavavMediaTransport(
      { ...config, ...changes },
      { interfaces: () => network.interfaces, publicFetch: fetch, localFetch: fetch },
    ),
  };
}

/** A body whose pieces come when the test gives them. */
function slowBody() {
  let controller!: ReadableStreamDefaultController<Uint8Array>;
  const cancelled = vi.fn();
  const body = new ReadableStream<Uint8Array>({
    start: (given) => void (controller = given),
    cancel: cancelled,
  });
  return { body, cancelled, give: (text: string) => controller.enqueue(Buffer.from(text)) };
}

const library = "/api/native/zezavav/emails";

test("the token goes to the libraries alone, and the home address is used at home", async () => {
  const { network, sent, transport: libraries } = transport();
  await libraries.request(`${library}?page=2`, { method: "POST", body: { a: "ö" } });
  network.interfaces = atHome;
  await libraries.request("/api/video/hls/a-1/part.ts?ticket=x", {
    headers: { range: "bytes=0-" },
  });
  expect(sent).toMatchObject([
    {
      url: `${config.origin}${library}?page=2`,
      method: "POST",
      headers: { Authorization: `Bearer ${config.token}`, "Content-Type": "application/json" },
      body: Buffer.from('{"a":"ö"}'),
    },
    { url: `${config.origin}/api/video/hls/a-1/part.ts?ticket=x`, address: config.localAddress },
  ]);
  expect(sent[0]!.address).toBeUndefined();
  expect(sent[1]!.headers).toEqual({ Range: "bytes=0-" });
});

test.each<[string, LibraryRequest, string]>([
  ["//elsewhere.org/api/native/zezavav/a", {}, "Invalid server media address."],
  ["https://elsewhere.org/api/native/zezavav/a", {}, "Invalid server media address."],
  ["/api/native/zezavav/a b", {}, "Invalid server media address."],
  ["/api/native/zezavav\\a", {}, "Invalid server media address."],
  ["/api/native/zezavav/a..b", {}, "Invalid server media address."],
  ["/api/native/zezavav/a#b", {}, "Invalid server media address."],
  ["/api/native/zezavav/%2e%2e/files", {}, "not a permitted library operation."],
  ["/api/native/zezavav", {}, "not a permitted library operation."],
  ["/api/video/hls/a", {}, "not a permitted library operation."],
  ["/api/video/streams", {}, "not a permitted library operation."],
  [library, { method: "PATCH" as never }, "Invalid library request."],
  [library, { headers: { Range: "bytes=0-1,5-6" } }, "Use one valid media byte range."],
  [library, { headers: { Range: "bytes=-" } }, "Use one valid media byte range."],
  [library, { body: () => {} }, "Library request could not be encoded."],
  [library, { body: 1n }, "Library request could not be encoded."],
  [library, { body: "x".repeat(1024 * 1024 - 1) }, "Library request is too large."],
  [library, { respectNetworkPolicy: true }, "Waiting for your home network."],
  [library, { respectNetworkPolicy: "yes" as never }, "Invalid library network policy."],
])("%s with case %# is not sent: $2", async (path, options, sentence) => {
  const { sent, transport: libraries } = transport();
  await expect(libraries.request(path, options)).rejects.toThrow(sentence);
  expect(sent).toEqual([]);
});

test("only letters may be large, and a pairing for files opens no library", async () => {
  const { sent, transport: libraries } = transport();
  const body = "x".repeat(15 * 1024 * 1024 - 2);
  await libraries.request("/api/native/zezavav/mail/outbox", { method: "POST", body });
  expect(sent).toHaveLength(1);
  const { transport: files } = transport(undefined, { scope: "sync" });
  await expect(files.request(library)).rejects.toThrow("Existing file sync stays available.");
});

test("the half minute begins anew while a letter leaves, and with each piece of background work", async () => {
  vi.useFakeTimers();
  const { body, give } = slowBody();
  const { network, transport: libraries } = transport(async ({ onSent, signal }) => {
    for (let piece = 1; piece <= 4; piece += 1) {
      await vi.advanceTimersByTimeAsync(25_000);
      onSent!(piece);
    }
    signal!.throwIfAborted();
    return new Response(body);
  });
  network.interfaces = atHome;
  const answer = await libraries.request(library, { respectNetworkPolicy: true });
  const reader = answer.body!.getReader();
  for (const piece of ["a", "b"]) {
    const read = reader.read();
    await vi.advanceTimersByTimeAsync(25_000);
    give(piece);
    expect(Buffer.from((await read).value!).toString()).toBe(piece);
  }
  const failure = expect(reader.read()).rejects.toThrow("The server did not respond.");
  await vi.advanceTimersByTimeAsync(30_000);
  await failure;
});

test("a stream may pause for as long as it likes; what is read whole may not", async () => {
  vi.useFakeTimers();
  const { body, give } = slowBody();
  const film = await transport(() => new Response(body)).transport.request("/api/video/stream");
  const next = film.body!.getReader().read();
  await vi.advanceTimersByTimeAsync(3_600_000);
  give("film");
  expect((await next).done).toBe(false);

  const stalled = slowBody();
  stalled.give('{"a":');
  const answer = await transport(() => new Response(stalled.body)).transport.request(library);
  const failure = expect(mediaJson(answer)).rejects.toThrow("The server did not respond.");
  await vi.advanceTimersByTimeAsync(30_000);
  await failure;
  expect(stalled.cancelled).toHaveBeenCalled();
});

test("background work ends as soon as the home network is gone", async () => {
  const { body, cancelled } = slowBody();
  const { network, transport: libraries } = transport(() => new Response(body));
  network.interfaces = atHome;
  const answer = await libraries.request(library, { respectNetworkPolicy: true });
  const read = answer.body!.getReader().read();
  network.interfaces = {};
  await expect(read).rejects.toThrow("Network changed. Background work paused;");
  expect(cancelled).toHaveBeenCalled();
});

test("closing cuts what streams, and whoever asked may stop at any time", async () => {
  const { body, cancelled } = slowBody();
  const { transport: libraries } = transport(() => new Response(body));
  const read = (await libraries.request(library)).body!.getReader().read();
  libraries.close();
  await expect(read).rejects.toThrow("Local files remain available.");
  expect(cancelled).toHaveBeenCalled();
  await expect(libraries.request(library)).rejects.toThrow("Open the library again.");

  const enough = new AbortController();
  const slow = transport(
    ({ signal }) =>
      new Promise((_, reject) => signal!.addEventListener("abort", () => reject(signal!.reason))),
  );
  const waiting = slow.transport.request(library, { signal: enough.signal });
  enough.abort(new Error("Enough."));
  await expect(waiting).rejects.toThrow("Enough.");
});

test.each<[string, number, string, string, number | undefined]>([
  ["the server's words", 409, '{"error":"Somebody was faster."}', "Somebody was faster.", 409],
  ["a list in place of words", 500, "[]", "The library request failed.", 500],
  ["a web page of a proxy", 413, "<html>", "The server returned an invalid library response.", 413],
  ["an answer that is none", 200, "", "The server returned an invalid library response.", 200],
  ["too much", 200, " ".repeat(12 * 1024 * 1024 + 1), "exceeds the supported size.", 200],
])("a refusal with %s tells its status", async (_, status, body, message, told) => {
  const failure = await mediaJson(new Response(body, { status })).catch((error) => error);
  expect(failure).toMatchObject({ message: expect.stringContaining(message), status: told });
});

test("a letter reaches the server whole, and a broken answer has no status", async () => {
  const server = await serverOfRoutes({
    "POST /api/native/zezavav/mail/outbox": ({ body }) => ({ json: { size: body.length } }),
    "GET /api/native/zezavav/emails": () => ({ json: [] }),
  });
  server.devices.set(config.token, { id: "device", name: "", scope: "zezavav" });
  const { origin, certificate: ca } = server;
  const libraries = new ZezavavMediaTransport({ ...config, origin }, httpsClients({ ca }));
  const body = { text: "ä".repeat(3_000_000) };
  const sent = await libraries.request("/api/native/zezavav/mail/outbox", { method: "POST", body });
  expect(await mediaJson(sent)).toEqual({ size: Buffer.byteLength(JSON.stringify(body)) });

  server.inject({ kind: "cut body", after: 1 });
  const failure = await mediaJson(await libraries.request(library)).catch((error) => error);
  expect(failure).toMatchObject({ message: "The connection to your server broke off." });
  expect(failure).not.toHaveProperty("status");
});
