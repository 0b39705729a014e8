/*
 * These tests run publicFetch from httpsClients against real HTTPS servers on this computer, with
 * certificates made for the test. They cover the flow of bodies in both directions, answers that
 * must be refused, trust in certificates, and request headers that must stop a request before it
 * leaves. Most start a server with serverOfRoutes and hand its certificate to the client as the
 * authority. Failures are compared by their sentences, since those are what the caller gets.
 */
import { createServer } from "node:https";
import type { AddressInfo } from "node:net";
import path from "node:path";
import { expect, onTestFinished, test } from "vitest";
import { hasHomeNetwork, inHomeNetwork } from "../../testing/home-network";
import { certificatesFor } from "../../testing/server/certificates";
import { httpsClients, type HttpsRequest } from "./https-client";
import { serverOfRoutes } from "./testing/server-of-routes";

const MiB = 1024 * 1024;

test("a body waits for its reader, and ends with the request's signal", async () => {
  const server = await serverOfRoutes({
    "GET /film": () => ({ content: server.contents.keep("film", Buffer.alloc(100 * MiB)) }),
  });
  const { publicFetch } = httpsClients({ ca: server.certificate });
  const request = new AbortController();
  const { signal } = request;
  const answer = await publicFetch(`${server.origin}/film`, { signal });
  const reader = answer.body!.getReader();
  expect((await reader.read()).value!.length).toBeGreaterThan(0);
  // Time for the transfer to run on if nothing held it back. Only one piece has been read, so of
  // the 100 MiB the server may have sent no more than the buffers on the way took in.
  await new Promise((resolve) => setTimeout(resolve, 300));
  expect(server.log[0]!.sent).toBeLessThan(32 * MiB); // what the system holds between the two

  // The abort comes while the body is being read. toBe asks for the very same error object, so the
  // client may not wrap the reason or replace it.
  const reason = new Error("Network changed.");
  setTimeout(() => request.abort(reason), 10);
  const readOn = async () => {
    // The loop has no body: it reads and drops pieces until the end, or until a read rejects.
    while (!(await reader.read()).done);
  };
  await expect(readOn()).rejects.toBe(reason);
  // The signal is already aborted here, so a new request has to fail at once with the same reason.
  await expect(publicFetch(server.origin, { signal })).rejects.toBe(reason);
});

test("tells how far a request body has left", async () => {
  const server = await serverOfRoutes({
    "POST /letters": ({ body }) => ({ text: String(body.length) }),
  });
  // At this speed the 12 MiB take about 0.3 seconds, so progress can be seen in steps.
  server.inject({ kind: "slow reading", bytesPerSecond: 40 * MiB });
  const sent: number[] = [];
  // The body has 6 Mi characters of two bytes each in UTF-8. A count of characters would end at 6
  // MiB, and the checks below would notice.
  const answer = await httpsClients({ ca: server.certificate }).publicFetch(
    `${server.origin}/letters`,
    { method: "POST", body: "ö".repeat(6 * MiB), onSent: (bytes) => sent.push(bytes) },
  );
  // More than 100 reports for 12 MiB means fewer than about 126,000 bytes for each on average. The
  // last one equals the whole size, so the reports are running totals and not the sizes of single
  // pieces.
  expect(sent.length).toBeGreaterThan(100);
  expect(sent.at(-1)).toBe(12 * MiB);
  expect(await answer.text()).toBe(String(12 * MiB));
});

test("takes a refusal that comes before the body has left", async () => {
  const { authority, shown } = await certificatesFor("localhost", "127.0.0.1");
  // Answers as soon as the head of the request is there and never reads the body. The client is
  // then still writing its 20 MiB when the 413 arrives, and must hand over that answer instead of
  // a write error.
  const proxy = createServer(shown.valid, (_, response) => response.writeHead(413).end());
  // Port 0 lets the system choose a free port, which is read from the address below.
  await new Promise<void>((resolve) => proxy.listen(0, "127.0.0.1", resolve));
  onTestFinished(() => void proxy.close());
  const { port } = proxy.address() as AddressInfo;
  const { publicFetch } = httpsClients({ ca: authority });
  const request = { method: "POST", body: Buffer.alloc(20 * MiB) };
  expect((await publicFetch(`https://localhost:${port}`, request)).status).toBe(413);
});

// Each status comes with a body and a Location header. The redirect must not be followed, 999 lies
// outside the range that a Fetch Response accepts, and 205 is a status for which it allows no
// body.
test.each([
  ["a redirect", 302, "Sync redirects are not allowed."],
  ["a status of nobody", 999, "The server returned an invalid HTTPS response status."],
  ["a body where none may be", 205, "Unexpected body in an empty HTTPS response."],
])("refuses %s", async (_, status, sentence) => {
  const server = await serverOfRoutes({
    "GET /": () => ({ status, text: "abc", headers: { Location: "/elsewhere" } }),
  });
  const { publicFetch } = httpsClients({ ca: server.certificate });
  await expect(publicFetch(server.origin)).rejects.toThrow(sentence);
});

test("hands over the head of an answer without a body", async () => {
  const server = await serverOfRoutes({ "HEAD /": () => ({ text: "abc" }) });
  const { publicFetch } = httpsClients({ ca: server.certificate });
  const answer = await publicFetch(server.origin, { method: "HEAD" });
  // The length tells what a GET would have brought. The client must neither wait for those 3 bytes
  // nor take their absence for a broken answer.
  expect(answer.body).toBe(null);
  expect(answer.headers.get("content-length")).toBe("3");
});

test("no certificate is taken on trust, and each failure has a sentence", async () => {
  const server = await serverOfRoutes({ "GET /": () => ({ text: "answered" }) });
  const { publicFetch } = httpsClients({ ca: server.certificate });
  // Gives the text of the answer or the message of the error, so both outcomes are compared alike.
  // A request that wrongly succeeds shows up as "answered".
  const ask = (origin = server.origin, fetch = publicFetch) =>
    fetch(origin).then(
      (answer) => answer.text(),
      (error: Error) => error.message,
    );
  expect(await ask()).toBe("answered");
  // The same server without its authority given to the client: the certificate is valid, but
  // nobody known vouches for it.
  expect(await ask(server.origin, httpsClients().publicFetch)).toContain(
    "doesn’t trust your server",
  );
  for (const [shown, sentence] of [
    ["expired", "has expired"],
    ["unknown", "doesn’t trust your server’s certificate"],
    ["other name", "is for another address"],
  ] as const) {
    // The same client has just had an answer from this server, so an earlier good certificate must
    // not count for the next request. Lifting the fault keeps it from reaching the next round.
    const fault = server.inject({ kind: "certificate", shown });
    expect(await ask()).toContain(sentence);
    fault.lift();
  }
  await server.goOffline();
  expect(await ask()).toContain("doesn’t answer");
  // The ending .invalid is reserved and never resolves in the public name system, so this needs no
  // server.
  expect(await ask("https://nowhere.invalid")).toContain("name can’t be found");
});

// Each request is laid over a POST with the ten characters "0123456789". A stated length of 9 is
// therefore wrong, and an explicit undefined takes the body away, which leaves a length of 10 with
// nothing to send.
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
  // No server is started for this address. A client that tried to connect first would fail with a
  // sentence about the connection, and not with the expected one.
  await expect(
    publicFetch("https://localhost:1", { method: "POST", body: "0123456789", ...request }),
  ).rejects.toThrow(sentence);
});

// Needs a network that not every computer can provide, so it is skipped where hasHomeNetwork is
// false.
test.skipIf(!hasHomeNetwork)(
  "at home the server is asked at its own address, and no connection outlives that network",
  async () => {
    const program = path.join(import.meta.dirname, "testing/leave-home.ts");
    // The program runs apart from this test and reports its three results as one JSON text. The
    // last one must be a failure to find the name: an answer there would mean that a connection
    // from home was still in use.
    expect(JSON.parse(await inHomeNetwork(program))).toEqual({
      atHome: "Hello",
      stranger: "Your server’s certificate is for another address.",
      away: expect.stringContaining("name can’t be found"),
    });
  },
);
