/*
 * Checks the test server itself by sending it real requests through ask and comparing the replies
 * with its log, hits and counters. Every test starts its own server, so clock, pairings and faults
 * never leak from one to another. Most use serverForTest, whose closing hook also fails the test
 * if a request broke the rules. The test that breaks them on purpose uses startServer and closes
 * the server itself.
 */
import { expect, test } from "vitest";
import { ask, type Reply } from "./ask";
import type { Fault } from "./faults";
import { serverForTest } from "./server-for-test";
import { startServer } from "./test-server";

const files = "GET /api/native/files";
const listed = { "X-Tamwick-Sync-Page-Size": "1000" };

test("pairs any number of computers, each with a code of its own", async () => {
  const server = await serverForTest();
  const pair = (code: string) =>
    ask(server, "POST /api/native/pair", { json: { code, name: "Laptop" } });
  const code = server.pairing.code();
  // The elements are awaited from left to right, so the first pairing is finished before the
  // second code is made.
  const [first, second] = [await pair(code), await pair(server.pairing.code({ scope: "sync" }))];
  expect([first.json.scope, second.json.scope]).toEqual(["zezavav", "sync"]);
  expect((await pair(code)).json.error).toBe("This pairing code was already used.");

  const late = server.pairing.code({ lasts: 1_000 });
  // Exactly as long as the code lasts, which shows that the last moment is already too late.
  server.forward(1_000);
  expect((await pair(late)).status).toBe(403);

  const list = ({ json }: Reply) => ask(server, files, { token: json.token, headers: listed });
  server.pairing.disconnect(first.json.deviceId);
  // The 401 is a refusal and no breach, so the server still closes without an error. The second
  // computer keeps its access, as file sync may list files.
  expect([(await list(first)).status, (await list(second)).status]).toEqual([401, 200]);
});

test.each<[string, string, Parameters<typeof ask>[2]]>([
  ["an unknown route", "GET /api/native/filess", {}],
  ["more than a route", "GET /api/native/files/a/b", {}],
  ["a missing header", files, {}],
  [
    "an unknown field",
    "POST /api/native/folders",
    { json: { path: "A", parentId: null, id: "x" } },
  ],
  ["a field out of form", "POST /api/native/folders", { json: { path: "A/", parentId: null } }],
  ["a token where none belongs", "POST /api/native/pair", { json: { code: "a", name: "b" } }],
  ["a library for file sync", "GET /api/native/zezavav/emails", {}],
])("a test fails that sends %s", async (_, address, question) => {
  // With serverForTest the closing hook would fail this test, because each case leaves a breach
  // behind.
  const server = await startServer();
  // The narrow scope matters only to the emails case. Every case sends the token, which is itself
  // the mistake in the pairing case.
  const { token } = server.pairing.pair("sync");
  expect((await ask(server, address, { token, ...question })).status).toBe(400);
  // Closing also stops the server and removes its folder. Its error lists each breach with method
  // and address, which is what toThrow looks for.
  await expect(server.close()).rejects.toThrow(address);
});

test("a film leaves in the ranges that are asked for, and each byte is counted", async () => {
  const server = await serverForTest();
  // Each digit is its own offset, so the text of a reply shows which bytes were sent.
  const film = server.contents.keep("film.mp4", "0123456789");
  server.serve({ "GET /film": () => ({ content: film }) });
  const part = async (Range: string) => {
    const { status, headers, text } = await ask(server, "GET /film", { headers: { Range } });
    return [status, headers["content-range"], text];
  };
  expect(await part("bytes=2-4")).toEqual([206, "bytes 2-4/10", "234"]);
  expect(await part("bytes=7-")).toEqual([206, "bytes 7-9/10", "789"]);
  // An end past the last byte is cut to it, while a start past it, as in "bytes=10-", can't be
  // satisfied and gets 416.
  expect(await part("bytes=8-99")).toEqual([206, "bytes 8-9/10", "89"]);
  expect(await part("bytes=-3")).toEqual([206, "bytes 7-9/10", "789"]);
  expect(await part("bytes=10-")).toEqual([416, "bytes */10", ""]);
  // Both ends of a range count, so 2-4 sends 3 bytes. The 416 sends none.
  const left = server.requests("GET /film").map(({ status, sent }) => [status, sent]);
  expect(left).toEqual([[206, 3], [206, 3], [206, 2], [206, 3], [416, 0]]); // prettier-ignore
});

const digits = "0123456789".repeat(100);

// "after" tells how often the route ran: 0 when the fault strikes before the work, 1 when only the
// answer suffers. The slow cases are sized to take about 100 ms: 1,000 bytes at 10,000 a second
// going out, or 5,000 at 50,000 coming in.
test.each<[Fault, string, "late"?]>([
  [{ kind: "lost before the work" }, "broken after 0"],
  [{ kind: "lost after the work" }, "broken after 1"],
  [{ kind: "status", status: 503 }, "503 with 35 bytes after 0"],
  [{ kind: "status", status: 413, text: "<p>Too large" }, "413 with 12 bytes after 0"],
  [{ kind: "late answer", by: 100 }, "200 with 1000 bytes after 1", "late"],
  [{ kind: "late body", by: 100 }, "200 with 1000 bytes after 1", "late"],
  [{ kind: "slow body", bytesPerSecond: 10_000 }, "200 with 1000 bytes after 1", "late"],
  [{ kind: "slow reading", bytesPerSecond: 50_000 }, "200 with 1000 bytes after 1", "late"],
  [{ kind: "cut body", after: 10 }, "broken after 1"],
  [{ kind: "long body", extra: 100_000 }, "200 with 101000 bytes after 1"],
  [{ kind: "long body", extra: 1, announced: true }, "200 with 1001 bytes after 1"],
  [{ kind: "no JSON" }, "200 with 63 bytes after 1"],
])("a fault: %j", async (fault, expected, late) => {
  const server = await serverForTest();
  let done = 0;
  // Multiplying by 0 counts the run and leaves the status at 200.
  server.serve({ "POST /work": () => ({ text: digits, status: 200 + 0 * ++done }) });
  // The skip lets the first request through, so the three looks see the server before, during and
  // after the fault.
  const injected = server.inject({ on: "POST /work", skip: 1, ...fault });
  const look = async () => {
    const before = done;
    const happened = await ask(server, "POST /work", { bytes: Buffer.alloc(5_000) }).then(
      ({ status, bytes }) => `${status} with ${bytes.length} bytes`,
      () => "broken",
    );
    return `${happened} after ${done - before}`;
  };
  const whole = "200 with 1000 bytes after 1";
  expect(await look()).toBe(whole);
  const began = performance.now();
  expect(await look()).toBe(expected);
  // A little under the nominal 100 ms, so that small differences in timing don't fail the test.
  if (late) expect(performance.now() - began).toBeGreaterThan(90);
  expect(await look()).toBe(whole);
  expect(injected.hits).toBe(1);
});

test("a stalled body ends with its reader, and leaves nothing behind", async () => {
  const server = await serverForTest();
  server.serve({ "GET /work": () => ({ text: digits }) });
  server.inject({ kind: "stalled body", after: 10 });
  // Not awaited, since the reply never completes. The catch takes the error that comes when
  // closing the server cuts the connection.
  void ask(server, "GET /work").catch(() => undefined);
  // The log may still be empty at the first look, hence the "?." and the polling.
  await expect.poll(() => server.log[0]?.sent).toBe(10);
  expect(server.log[0].end).toBe("open");
});

test.each([
  ["expired", "CERT_HAS_EXPIRED"],
  ["unknown", "UNABLE_TO_VERIFY_LEAF_SIGNATURE"],
  ["other name", "ERR_TLS_CERT_ALTNAME_INVALID"],
] as const)("shows a certificate that is wrong: %s", async (shown, code) => {
  const server = await serverForTest();
  server.serve({ "GET /work": () => ({ text: "done" }) });
  // Takes effect at once: open connections are ended, so the next request needs a new handshake
  // and meets this certificate.
  const fault = server.inject({ kind: "certificate", shown });
  await expect(ask(server, "GET /work")).rejects.toMatchObject({ code });
  fault.lift();
  expect((await ask(server, "GET /work")).text).toBe("done");
});

test("comes back at its address with everything it held", async () => {
  const server = await serverForTest();
  const { token } = server.pairing.pair();
  server.files.save("Tamwick Zezavav/a.txt", "a");
  await server.goOffline();
  await expect(ask(server, files, { token, headers: listed })).rejects.toThrow("ECONNREFUSED");
  // The first start stored the port it was given, so this one listens there again. The token and
  // the file were in memory all along.
  await server.goOnline();
  expect((await ask(server, files, { token, headers: listed })).json.total).toBe(1);
});
