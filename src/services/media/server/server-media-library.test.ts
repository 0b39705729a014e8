import { readFileSync } from "node:fs";
import { expect, test, vi } from "vitest";
import { clip } from "../../../testing/server/media";
import { serverMedia } from "../testing/server-media";
import { zezavavArtwork } from "./artwork";

const film = readFileSync(clip("film.mp4").file);
const offers = "GET /api/native/zezavav/video/:source/:id/offer";
const tickets = "POST /api/native/zezavav/video/:source/:id/ticket";

test("films and songs play in ranges, and only what is queued", async () => {
  const { get, library, media, queueAll, server } = await serverMedia();
  media.addSong({ plays: "file" });
  media.addSong({ plays: "converted" });
  media.addFilm({ plays: "file" });
  const songs = await queueAll("music");
  for (const { url } of songs) expect((await get(url)).bytes).toHaveLength(songs[0].size);
  const [row] = await queueAll("video");
  // Several requests share one ticket.
  const [whole, part] = await Promise.all([get(row.url), get(row.url, "bytes=100-199")]);
  expect(whole).toMatchObject({ status: 200, bytes: film });
  expect(part).toMatchObject({
    status: 206,
    headers: {
      "Content-Range": `bytes 100-199/${film.length}`,
      "Cache-Control": "private, no-store",
    },
    bytes: film.subarray(100, 200),
  });
  expect(server.requests(tickets)).toHaveLength(1);
  expect((await get(row.url, `bytes=${film.length}-`)).status).toBe(416);
  expect(await get(row.url, undefined, "HEAD")).toMatchObject({
    status: 200,
    headers: { "Content-Length": String(film.length) },
    text: "",
  });
  expect((await get(row.url, undefined, "PUT")).status).toBe(405);
  expect((await get(`${row.url}?a`)).status).toBe(404);
  expect((await get(row.url.replace("main", crypto.randomUUID()))).status).toBe(404);
  library.clear("video");
  expect((await get(row.url)).status).toBe(404);
});

test("a stream goes on with new tickets, and its pieces keep their addresses", async () => {
  const { get, library, media, queueAll, server } = await serverMedia();
  media.addFilm({ plays: "stream" });
  const [{ id, url }] = await queueAll("video");
  expect(await library.prepare(id)).toMatchObject({ format: "hls", url });
  const addresses = (text: string) => text.match(/tamwick:[^"\n]+/g) ?? [];
  const read = async () => {
    const main = await get(url);
    expect(main.headers).toMatchObject({ "Content-Type": "application/vnd.apple.mpegurl" });
    const qualities = await Promise.all(addresses(main.text).map((address) => get(address)));
    return qualities.map(({ text }) => addresses(text));
  };
  const before = await read();
  expect(before.map((pieces) => pieces.length)).toEqual([4, 4]);

  vi.useFakeTimers({ toFake: ["Date"], now: Date.now() + 10 * 60_000 });
  for (const piece of before.flat()) expect((await get(piece)).status).toBe(200);
  expect(await read()).toEqual(before);
  expect(server.requests(tickets)).toHaveLength(2);

  // Its clock is ahead of ours.
  server.forward(10 * 60_000);
  expect((await get(before[0][0]!)).status).toBe(200);
  vi.useRealTimers();
});

test("a playlist without an end is refused", async () => {
  const { get, media, queueAll, server } = await serverMedia();
  media.addFilm({ plays: "stream" });
  const [{ url }] = await queueAll("video");
  const extra = 2 * 1024 * 1024;
  server.inject({ kind: "long body", on: "GET /api/video/hls/:id/:file", extra });
  expect((await get(url)).status).toBe(503);
  expect((await get(url)).status).toBe(200);
});

test("a computer that the server has forgotten is told so", async () => {
  const { get, media, queueAll, server } = await serverMedia();
  media.addFilm({});
  const [{ url }] = await queueAll("video");
  await get(url);
  server.forward(10 * 60_000);
  server.pairing.disconnect([...server.devices.values()][0].id);
  expect(await get(url)).toMatchObject({ status: 401, text: "Server connection expired." });
});

test("a lost answer is asked for again", async () => {
  const { get, media, queueAll, server } = await serverMedia();
  media.addFilm({});
  const [{ url }] = await queueAll("video");
  const fault = server.inject({ kind: "lost after the work", on: "GET /api/video/stream" });
  expect((await get(url)).bytes).toEqual(film);
  expect(fault.hits).toBe(1);
});

test("a song that the server calls a web page is none for our pages", async () => {
  const { get, media, queueAll, server } = await serverMedia();
  media.addFilm({});
  const [{ url }] = await queueAll("video");
  server.inject({
    kind: "status",
    status: 200,
    text: "<script>",
    headers: { "Content-Type": "text/html" },
    on: "GET /api/video/stream",
  });
  expect((await get(url)).headers).toMatchObject({ "Content-Type": "application/octet-stream" });
  expect((await get(url)).headers).toMatchObject({ "Content-Type": "video/mp4" });
});

test("a title that is gone keeps no other from playing", async () => {
  const { library, media, queueAll } = await serverMedia();
  const old = media.addFilm({ title: "A" });
  media.addFilm({ title: "B" });
  const [first, second] = await queueAll("video");
  await library.prepare(first.id);
  media.remove(old);
  expect(await library.prepare(second.id)).toMatchObject({ name: "B", format: "file" });
});

test("a film that must be prepared lets another one play meanwhile", async () => {
  const { library, media, queueAll, server } = await serverMedia();
  media.addFilm({ title: "A", plays: "prepared" });
  media.addFilm({ title: "B" });
  const [slow, quick] = await queueAll("video");
  const waiting = library.prepare(slow.id);
  await expect.poll(() => server.requests(offers)).not.toEqual([]);
  expect(await library.prepare(quick.id)).toMatchObject({ name: "B" });
  server.forward(60_000);
  await expect(waiting).rejects.toThrow("The play queue changed.");
  expect(await library.prepare(slow.id)).toMatchObject({ name: "A" });
  expect(await library.videoOffer(slow.id)).toMatchObject({ format: "mp4" });
});

test("a film without an offer yet is prepared, and one that is gone is not waited for", async () => {
  const { library, media, queueAll, server } = await serverMedia();
  const film = media.addFilm({ plays: "prepared" });
  const [{ id }] = await queueAll("video");
  server.inject({ kind: "status", status: 404, on: offers, times: 2 });
  const offer = library.videoOffer(id);
  await expect.poll(() => server.requests(offers).length).toBeGreaterThan(1);
  server.forward(60_000);
  expect(await offer).toMatchObject({ format: "mp4" });
  media.remove(film);
  expect(await library.videoOffer(id)).toBeNull();
});

test("a queue that is replaced while its ticket is on the way gives it back", async () => {
  const { library, media, queueAll, server } = await serverMedia();
  media.addFilm({});
  const [{ id }] = await queueAll("video");
  server.inject({ kind: "meanwhile", on: tickets, run: () => library.clear("video") });
  await expect(library.prepare(id)).rejects.toThrow("The play queue changed.");
  expect(server.requests("DELETE /api/native/zezavav/video/ticket/:ticket")).toHaveLength(1);
});

test("the server hears how far a film is, every five seconds and at each turn", async () => {
  const { library, media, queueAll } = await serverMedia();
  const item = media.addFilm({ duration: 600 });
  const song = media.addSong({});
  const [{ id }] = await queueAll("video");
  vi.useFakeTimers({ toFake: ["Date"] });
  const positions: unknown[] = [];
  for (const [seconds, time, active] of [
    [0, 10, true],
    [2, 12, true], // too soon
    [1, 13, false],
    [5, 95, true],
    [5, 100, true],
  ] as const) {
    vi.advanceTimersByTime(seconds * 1_000);
    await library.progress(id, { time, duration: NaN, active });
    positions.push("position" in item && item.position);
  }
  vi.useRealTimers();
  expect(positions).toEqual([10, 10, 13, 95, 100]);
  // It goes on there, also from a list that was read before.
  expect(library.queue("video", [`video:media:${item.id}`])).toMatchObject([{ position: 100 }]);

  const [row] = await queueAll("music");
  await library.progress(row.id, { time: 1, duration: 3, active: true });
  expect(media.sessions).toEqual([{ source: "documents", id: song.id, active: true }]);
});

test("covers come from the server, and pictures alone", async () => {
  const { connection, library, media, server } = await serverMedia();
  const png = Buffer.from("a picture");
  media.addSong({ id: "a" }, undefined, png);
  const answer = (address: string) =>
    zezavavArtwork(connection, {
      address,
      method: "GET",
      headers: new Map(),
      signal: new AbortController().signal,
    });
  const [{ artwork = "" }] = (await library.browse("music", {})).rows;
  expect(await answer(artwork)).toMatchObject({ status: 200, body: png });
  const base = "tamwick://zezavav/artwork/1";
  for (const address of [
    artwork.replace("/1/", "/2/"),
    `${base}/music/media/a`,
    `${base}/music/documents/a/photo`,
    `${base}/contacts/../a/photo`,
  ])
    expect(await answer(address)).toEqual({ status: 404 });
  server.serve({
    "GET /api/native/zezavav/contacts/:id/images/photo": () => ({
      text: "<svg/>",
      headers: { "Content-Type": "image/svg+xml" },
    }),
  });
  expect(await answer(`${base}/contacts/ada/images/photo`)).toEqual({ status: 404 });
});
