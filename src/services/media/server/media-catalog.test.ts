import { expect, test } from "vitest";
import { serverMedia } from "../testing/server-media";

test("the library is looked through by pages, searches, categories and shows", async () => {
  const { library, media, server } = await serverMedia();
  const tides = { showId: "tides", show: "Tides", category: "series" } as const;
  media.addFilm({ ...tides, title: "Ebb", season: 1, episode: 2 });
  media.addFilm({ ...tides, title: "Flow", season: 1, episode: 1, duration: 60, position: 12 });
  media.addFilm({ title: "Harbour" });
  // With one row to a page, the two episodes of Tides count as one entry and Harbour as the other,
  // hence a total of 2.
  media.pageSize = 1;
  const browse = async (search: object) => {
    const { rows, ...page } = await library.browse("video", search);
    return [rows.map(({ name }) => name), page];
  };
  const first = [["Ebb"], { more: true, nextOffset: 1, total: 2 }];
  expect(await browse({ category: "" })).toEqual(first);
  expect(await browse({ offset: 1 })).toEqual([
    ["Harbour"],
    { more: false, nextOffset: 2, total: 2 },
  ]);
  expect(await browse({ category: "series", q: "tides" })).toMatchObject([["Ebb"], { total: 1 }]);
  // A category that isn't known is left out of the request, so the answer is the unfiltered first
  // page.
  expect(await browse({ category: "elsewhere" })).toEqual(first);

  const [row] = (await library.browse("video", { show: "tides" })).rows;
  expect(row).toMatchObject({ name: "Flow", episode: 1, duration: 60, position: 12, remote: true });
  expect(row.artwork).toMatch(
    /^tamwick:\/\/zezavav\/artwork\/1\/video\/media\/film-2\?scope=show&v=1$/,
  );
  // The search is cut to 160 characters. Its length is taken after decoding, since each "ö" fills
  // six characters in the address.
  await library.browse("music", { q: "ö".repeat(200) });
  const [search] = server.requests("GET /api/native/zezavav/music/tracks");
  expect(new URLSearchParams(search.address.split("?")[1]).get("q")).toHaveLength(160);
});

test("songs and whole shows go into playlists and out again", async () => {
  const { library, media } = await serverMedia();
  const songs = [media.addSong({ id: "a" }), media.addSong({ id: "b" })];
  const playlist = media.addPlaylist("music", "Evening", [songs[1], songs[0], songs[1]]);
  const [{ id: song }] = (await library.browse("music", {})).rows;
  const included = () => library.playlistMembership("music", song, {});
  expect(await included()).toEqual([{ id: playlist.id, name: "Evening", included: true }]);
  // The list starts as b, a, b. Taking out a leaves both b's, and putting a back removes the
  // double: b, b, a becomes b, a.
  await library.playlistSet("music", song, playlist.id, false, {});
  expect(playlist.tracks).toEqual(["documents:b", "documents:b"]);
  await library.playlistSet("music", song, playlist.id, true, {});
  expect(playlist.tracks).toEqual(["documents:b", "documents:a"]);
  expect(await library.playlists("music")).toEqual([
    { id: playlist.id, name: "Evening", count: 2 },
  ]);

  for (const title of ["Ebb", "Flow"]) media.addFilm({ showId: "tides", title });
  // Both episodes share one show, so browsing gives one row for them. With wholeShow, that single
  // id puts Ebb and Flow into the playlist.
  const [{ id: show }] = (await library.browse("video", {})).rows;
  await library.playlistCreate("video", " Sea ");
  const [sea] = await library.playlists("video");
  expect(sea.name).toBe("Sea");
  await library.playlistSet("video", show, sea.id, true, { wholeShow: true });
  const rows = await library.playlistQueue("video", sea.id);
  expect(rows.map(({ name }) => name)).toEqual(["Ebb", "Flow"]);
  await expect(library.playlistCreate("video", "a\nb")).rejects.toThrow("Enter a playlist name");
  // This song was never browsed, so its id is refused although it is well formed.
  await expect(library.playlistSet("music", "music:documents:c", sea.id, true, {})).rejects.toThrow(
    "Refresh the library before changing this playlist.",
  );
});

test("a playlist plays without the songs that are gone", async () => {
  const { library, media } = await serverMedia();
  const songs = ["a", "b", "c"].map((id) => media.addSong({ id }));
  const { id } = media.addPlaylist("music", "Evening", songs);
  media.remove(songs[1]);
  const rows = await library.playlistQueue("music", id);
  expect(rows.map(({ name }) => name)).toEqual(["a", "c"]);

  // The same song twice can't be queued. The check after it shows that the refused playlist leaves
  // the earlier queue of a and c as it was.
  const twice = media.addPlaylist("music", "Twice", [songs[0], songs[0]]);
  await expect(library.playlistQueue("music", twice.id)).rejects.toThrow("different library items");
  expect(library.list("music")).toEqual(rows);
  const gone = media.addPlaylist("music", "Gone", [songs[1]]);
  await expect(library.playlistQueue("music", gone.id)).rejects.toThrow("no available songs");
});

test("odd titles and playlists hide no other, and no page is read twice", async () => {
  const { library, media, server } = await serverMedia();
  for (const title of ["Ebb", "../odd", "Flow"]) media.addFilm({ id: title, title });
  media.pageSize = 2;
  const first = await library.browse("video", {});
  // The page held Ebb and the odd title. Only Ebb becomes a row, but both count towards
  // nextOffset, so the next page starts at Flow.
  expect([first.rows.map(({ name }) => name), first.nextOffset]).toEqual([["Ebb"], 2]);
  const songs = ["a", "../odd", "c"].map((id) => media.addSong({ id }));
  const { id } = media.addPlaylist("music", "Evening", songs);
  // Two times, because playlists and playlistQueue each ask for the list of playlists once.
  server.inject({
    kind: "odd answer",
    on: "GET /api/native/zezavav/music/playlists",
    times: 2,
    change: (playlists) => [null, { name: "No id" }, ...(playlists as [])],
  });
  expect(await library.playlists("music")).toEqual([{ id, name: "Evening", count: 3 }]);
  expect((await library.playlistQueue("music", id)).map(({ name }) => name)).toEqual(["a", "c"]);
});

test("another connection sees nothing of the one before", async () => {
  const { connection, library, media, queueAll } = await serverMedia();
  media.addSong({ id: "a" });
  const [{ id }] = (await library.browse("music", {})).rows;
  await queueAll("music");
  // Not awaited yet, so that the generation changes while the request is still under way. Its
  // answer then belongs to the earlier connection and is rejected.
  const late = library.browse("music", {});
  connection.generation = 2;
  await expect(late).rejects.toThrow("The connection changed. Open the library again.");
  expect(library.list("music")).toEqual([]);
  expect(() => library.queue("music", [id])).toThrow("Refresh the library before playing");
});
