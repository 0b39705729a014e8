import path from "node:path";
import { expect, test } from "vitest";
import { httpsClients, type HttpsRequest } from "./https-client";
import { hasHomeNetwork, inHomeNetwork } from "../../testing/home-network";
import { smallServer } from "./testing/small-server";

const pause = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms));

test("a body waits for its reader, and ends with the request's signal", async () => {
  let left = 0;
  const { origin, ca } = await smallServer((_, response) => {
    const piece = Buffer.alloc(1024 * 1024);
    const write = () => {
      left += piece.length;
      response.write(piece, (error) => error || write());
    };
    write();
  });
  const aborted = new AbortController();
  const { publicFetch } = httpsClients({ ca });
  const answer = await publicFetch(origin, { signal: aborted.signal });
  const reader = answer.body!.getReader();
  expect((await reader.read()).value!.length).toBeGreaterThan(0);
  await pause(300);
  expect(left).toBeLessThan(32 * 1024 * 1024); // what the system holds between the two

  const reason = new Error("Network changed.");
  setTimeout(() => aborted.abort(reason), 50);
  const readOn = async () => {
    while (!(await reader.read()).done);
  };
  await expect(readOn()).rejects.toBe(reason);
  await expect(publicFetch(origin, { signal: aborted.signal })).rejects.toBe(reason);
});

test("tells how far a request body has left, and takes a refusal that comes before its end", async () => {
  const { origin, ca } = await smallServer(async (request, response) => {
    if (request.url === "/refused") {
      response.writeHead(413).end("Too large");
      return;
    }
    let size = 0;
    for await (const piece of request) {
      size += piece.length;
      await pause(1);
    }
    response.end(String(size));
  });
  const { publicFetch } = httpsClients({ ca });
  const body = "ö".repeat(4 * 1024 * 1024);
  const sent: number[] = [];
  const post = (route: string, request: HttpsRequest = {}) =>
    publicFetch(origin + route, { method: "POST", body, ...request });

  const answer = await post("/", { onSent: (bytes) => sent.push(bytes) });
  expect(await answer.text()).toBe(String(body.length * 2));
  expect(sent.length).toBeGreaterThan(100);
  expect(sent.at(-1)).toBe(body.length * 2);
  expect((await post("/refused")).status).toBe(413);
});

test.each<[string, RequestInit["method"], number, string]>([
  ["a redirect", "GET", 302, "Sync redirects are not allowed."],
  ["a status of nobody", "GET", 999, "The server returned an invalid HTTPS response status."],
  ["a body where none may be", "GET", 205, "Unexpected body in an empty HTTPS response."],
])("refuses %s", async (_, method, status, sentence) => {
  const { origin, ca } = await smallServer((_, response) => {
    response.writeHead(status, { "Content-Length": 3, Location: "/elsewhere" }).end("abc");
  });
  await expect(httpsClients({ ca }).publicFetch(origin, { method })).rejects.toThrow(sentence);
});

test("hands over the head of an answer without a body, repeated headers in one", async () => {
  const { origin, ca } = await smallServer((_, response) => {
    response.writeHead(200, { "X-Part": ["a", "b"], "Content-Length": 3 }).end("abc");
  });
  const answer = await httpsClients({ ca }).publicFetch(origin, { method: "HEAD" });
  expect(answer.body).toBe(null);
  expect(answer.headers.get("x-part")).toBe("a, b");
});

test("no certificate is taken on trust", async () => {
  const answer = (_: unknown, response: { end(text: string): void }) => response.end("");
  const known = await smallServer(answer);
  const expired = await smallServer(answer, { expired: true });
  const other = await smallServer(answer, { name: "other.example.org" });
  const failure = (origin: string, ca?: string) =>
    httpsClients(ca ? { ca } : {})
      .publicFetch(origin)
      .then(
        () => "answered",
        (error: Error) => error.message,
      );
  expect(await failure(known.origin, known.ca)).toBe("answered");
  expect(await failure(known.origin)).toContain("doesn’t trust your server’s certificate");
  expect(await failure(expired.origin, expired.ca)).toContain("has expired");
  expect(await failure(other.origin, other.ca)).toContain("is for another address");
  known.server.close();
  known.server.closeAllConnections();
  expect(await failure(known.origin, known.ca)).toContain("doesn’t answer");
  expect(await failure("https://nowhere.invalid")).toContain("name can’t be found");
});

test.each<[string, HttpsRequest, string]>([
  [
    "two lengths",
    { headers: { "Content-Length": "1", "Transfer-Encoding": "chunked" } },
    "Invalid local HTTPS request framing.",
  ],
  [
    "a leading zero",
    { headers: { "content-length": "01" } },
    "Invalid local HTTPS request framing.",
  ],
  [
    "another encoding",
    { headers: { "Transfer-Encoding": "gzip" } },
    "Unsupported local HTTPS transfer encoding.",
  ],
  [
    "a wrong length",
    { headers: { "Content-Length": "9" } },
    "Local HTTPS body length does not match its content.",
  ],
  [
    "a length without a body",
    { body: undefined, headers: { "Content-Length": "10" } },
    "Local HTTPS body length does not match its content.",
  ],
  ["a body that is none", { body: 7 as never }, "Unsupported local HTTPS request body."],
])("sends no request with %s", async (_, request, sentence) => {
  const { publicFetch } = httpsClients();
  await expect(
    publicFetch("https://localhost:1", { method: "POST", body: "0123456789", ...request }),
  ).rejects.toThrow(sentence);
});

test.skipIf(!hasHomeNetwork)(
  "at home the server is asked at its own address, and no connection outlives that network",
  async () => {
    const program = path.join(import.meta.dirname, "testing/leave-home.ts");
    expect(JSON.parse(await inHomeNetwork(program))).toEqual({
      atHome: "Hello",
      stranger: "Your server’s certificate is for another address.",
      away: expect.stringContaining("name can’t be found"),
    });
  },
);
