/*
 * Sends requests to a test server and checks what its film, music and file libraries answer. All
 * tests but the one on the pairing's token start with `pairedServer`, which pairs a client and
 * returns helpers that share one server. A test puts songs, films or files straight into `media`
 * or `files` and then reads them back by request, so the routes are tested together with the store
 * behind them. Where time matters, `server.forward` moves the server's clock, so no test has to
 * wait.
 */
import { readFileSync } from "node:fs";
import { expect, test } from "vitest";
import { ask } from "./ask";
import { clip } from "./media";
import { serverForTest } from "./server-for-test";
import { startServer } from "./test-server";

async function pairedServer() {
  const server = await serverForTest();
  const { token } = server.pairing.pair();
  // Only the first space is replaced, the one after the method: "GET /music/tracks" becomes "GET
  // /api/native/zezavav/music/tracks".
  const to = (address: string, json?: unknown) =>
    ask(server, address.replace(" ", " /api/native/zezavav"), { token, json });
  // Returns the body whatever the status, so a refusal shows up as `error` in it.
  const ticketFor = async (id: string) => {
    const quality = { adaptive: true, onDemand: true, adaptiveQuality: true, maxBitrate: 12e6 };
    return (await to(`POST /video/media/${id}/ticket`, quality)).json;
  };
  return { server, token, to, ticketFor, media: server.media, files: server.files };
}

test("a ticket opens a film without the token, until it ends or is given back", async () => {
  const { server, to, ticketFor, media } = await pairedServer();
  const { id } = media.addFilm({ title: "Harbour" });
  const first = await ticketFor(id);
  const film = readFileSync(clip("film.mp4").file);
  expect(first).toMatchObject({ format: "file", expires: expect.any(Number) });
  expect((await ask(server, `GET ${first.path}`)).bytes.equals(film)).toBe(true);
  // HEAD has to announce the length of the whole film and yet send no bytes.
  const head = await ask(server, `HEAD ${first.path}`);
  expect([head.headers["content-length"], head.bytes.length]).toEqual([String(film.length), 0]);

  // Moves the clock exactly to `expires`, so this also pins down that a ticket no longer counts at
  // that very moment.
  server.forward(first.expires - server.now());
  expect((await ask(server, `GET ${first.path}`)).status).toBe(401);
  const second = await ticketFor(id);
  // The ticket is what follows the "=" in the path. It is given back with the token, through `to`.
  await to(`DELETE /video/ticket/${second.path.split("=")[1]}`);
  expect((await ask(server, `GET ${second.path}`)).status).toBe(401);
});

test("a test fails that sends the token of the pairing with a ticket", async () => {
  // Started and closed by hand, because the breach has to show twice: as the 400 of the request
  // and as the error with which `close` rejects.
  const server = await startServer();
  const { token } = server.pairing.pair();
  expect((await ask(server, "GET /api/video/stream?ticket=a", { token })).status).toBe(400);
  await expect(server.close()).rejects.toThrow("This route takes no token.");
});

test("a stream has two qualities, and every piece that its playlists name", async () => {
  const { server, ticketFor, media } = await pairedServer();
  const { path, format } = await ticketFor(media.addFilm({ plays: "stream" }).id);
  expect(format).toBe("hls");
  // Cutting out the playlist's name leaves the folder before it and the query with the ticket
  // after it. Both are needed again for each name in the playlists.
  const [folder, ticket] = path.split("main.m3u8");
  // Like a client, adds the ticket where a playlist leaves it out.
  const read = (name: string) =>
    ask(server, `GET ${folder}${name}${name.includes("?") ? "" : ticket}`);
  // Picks up the lines that aren't tags, and what a tag names in `URI="…"`. Empty lines match
  // neither and drop out.
  const addresses = (text: string) =>
    text
      .split("\n")
      .flatMap((line) => /URI="(.*)"/.exec(line)?.[1] ?? (/^[^#]/.test(line) ? line : []));

  const qualities = addresses((await read("main.m3u8")).text);
  expect(qualities).toHaveLength(2);
  for (const quality of qualities) {
    const pieces = addresses((await read(quality)).text);
    expect(pieces).toHaveLength(4);
    for (const piece of pieces) expect((await read(piece)).status).toBe(200);
  }
});

test("some films play after a minute of preparation", async () => {
  const { server, to, ticketFor, media } = await pairedServer();
  const { id } = media.addFilm({ plays: "prepared" });
  // Asking for a ticket doesn't start the preparation; the `prepare` request below does.
  expect((await ticketFor(id)).error).toContain("still being inspected");
  await to(`POST /video/media/${id}/prepare`, {});
  // 59 seconds are one too few, so there is no offer yet. The next second completes the 60,000 ms,
  // and the film is ready at exactly that time.
  server.forward(59_000);
  expect((await to(`GET /video/media/${id}/offer`)).json).toBe(null);
  server.forward(1_000);
  expect((await to(`GET /video/media/${id}/offer`)).json.format).toBe("mp4");
  expect((await ask(server, `GET ${(await ticketFor(id)).path}`)).status).toBe(200);
});

test("a series is one row, and goes into a playlist as a whole", async () => {
  const { to, media } = await pairedServer();
  const series = { showId: "tides", show: "Tides", category: "series" } as const;
  // The second episode is added first and also comes first by title, so order by title and order
  // by episode give different results below.
  media.addFilm({ ...series, title: "Ebb", season: 1, episode: 2 });
  const first = media.addFilm({ ...series, title: "Flow", season: 1, episode: 1 });
  media.addFilm({ title: "Harbour" });
  const titles = async (more: string) => {
    const { json } = await to(`GET /video/catalog?offset=0${more}`);
    return json.items.map(({ title }: { title: string }) => title);
  };
  // The catalog compares this part of the address as text, so the parameters must stay in this
  // order.
  const fixed = "&sort=title&group=shows&onDemand=1&filterOptions=0";
  // "Ebb" stands for the series because its title sorts before "Flow".
  expect(await titles(fixed)).toEqual(["Ebb", "Harbour"]);
  expect(await titles(`${fixed}&show=tides`)).toEqual(["Flow", "Ebb"]);

  const { id } = (await to("POST /video/playlists", { name: "Sea" })).json;
  // Names one episode but means the series: both episodes go in, and `included` is true only when
  // both are there.
  const whole = { source: "media", id: first.id, wholeShow: true };
  await to(`PUT /video/playlists/${id}/items`, { ...whole, included: true });
  const { json } = await to("POST /video/playlists/membership", whole);
  expect(json.playlists).toEqual([{ id, name: "Sea", included: true }]);
  const page = await to(
    `GET /video/catalog?playlist=${id}&offset=0&sort=title&onDemand=1&filterOptions=0`,
  );
  expect(page.json).toMatchObject({ items: [{ title: "Flow" }, { title: "Ebb" }], more: false });
});

test("a row comes twice when the library changes between two pages", async () => {
  const { server, to, media } = await pairedServer();
  for (const title of ["A", "B", "C"]) media.addSong({ title });
  media.pageSize = 2;
  // `skip: 1` spares the first page. The second asks for offset 2 but is read from 1, as if a row
  // had come in front, so "B" appears again.
  server.inject({ kind: "changed list", on: "GET /api/native/zezavav/music/tracks", skip: 1 });
  const titles = async (offset: number) =>
    (await to(`GET /music/tracks?offset=${offset}`)).json.tracks.map(
      (row: { title: string }) => row.title,
    );
  expect([await titles(0), await titles(2)]).toEqual([["A", "B"], ["B", "C"]]); // prettier-ignore
});

test("files and photos are found in their folders, and read as they were listed", async () => {
  const { to, files } = await pairedServer();
  files.save("Trips/Lake/water.jpg", "jpeg");
  files.save("Trips/plan.txt", "plan");
  const { id } = files.at("Trips")!;
  const browse = async (kind: string, folder = "", q = "") =>
    (await to(`GET /zezavav-content?kind=${kind}&folder=${folder}&q=${q}&offset=0`)).json;

  // At the top only the folder shows, since both files lie deeper.
  expect((await browse("files")).folders).toEqual([{ id, name: "Trips" }]);
  const { items, folders } = await browse("files", id);
  expect([items[0].name, folders[0].name]).toEqual(["plan.txt", "Lake"]);
  // Finds "water.jpg" although it lies one folder further down and is written in lower case.
  expect((await browse("files", id, "WATER")).items).toHaveLength(1);
  const [photo] = (await browse("photos")).items;
  const read = () =>
    to(
      `GET /zezavav-content/documents/${photo.id}/file?revision=${photo.revision}&updated=${photo.updated_at}`,
    );
  expect((await read()).text).toBe("jpeg");
  // Saving under the same path changes the listed state, so the address made from the old row must
  // now be refused.
  files.save("Trips/Lake/water.jpg", "newer");
  expect((await read()).status).toBe(409);
});
