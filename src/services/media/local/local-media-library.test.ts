import {
  copyFileSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  symlinkSync,
  utimesSync,
  writeFileSync,
} from "node:fs";
import path from "node:path";
import { expect, test } from "vitest";
import { scratchFolder } from "../../../core/files/testing/scratch-folder";
import type { MediaKind } from "../../../core/model/media";
import { LocalMediaLibrary } from "./local-media-library";

function computer() {
  const folder = scratchFolder();
  const stored = path.join(folder, "media-library.json");
  return {
    folder,
    stored,
    start() {
      const library = new LocalMediaLibrary();
      library.initialize(folder);
      return library;
    },
    file(name: string, content: string | Buffer = name) {
      const file = path.join(folder, name);
      mkdirSync(path.dirname(file), { recursive: true });
      writeFileSync(file, content);
      return file;
    },
    edit(change: (library: { queue: Record<string, unknown>[]; version: number }) => void) {
      const library = JSON.parse(readFileSync(stored, "utf8"));
      change(library);
      writeFileSync(stored, JSON.stringify(library));
    },
  };
}

async function get(library: LocalMediaLibrary, address: string, range?: string, method = "GET") {
  const { status, headers, body } = await library.response({
    address,
    method,
    headers: new Map(range === undefined ? [] : [["range", range]]),
    signal: new AbortController().signal,
  });
  const pieces: Uint8Array[] = [];
  for await (const piece of (body ?? []) as AsyncIterable<Uint8Array>) pieces.push(piece);
  return { status, headers, text: Buffer.concat(pieces).toString("latin1") };
}

const names = (rows: { name: string }[]) => rows.map(({ name }) => name);

test("queues and playlists are there after a restart, and play", async () => {
  const { file, start } = computer();
  const first = start();
  first.add("music", [file("b.MP3"), file("a.ogg"), file("b.MP3")]);
  first.add("video", [file("film.mp4")]);
  first.savePlaylist("music", " Evening ");
  first.savePlaylist("video", "evening");
  first.clear("music");
  expect(() => first.savePlaylist("music", "EVENING")).toThrow("already exists");

  const next = start();
  expect(next.list("music")).toEqual([]);
  const [{ id }] = next.savedPlaylists("music").playlists;
  expect(next.savedPlaylists("music")).toEqual({
    playlists: [{ id, name: "Evening", count: 2 }],
    warning: "",
  });
  const [song] = next.loadPlaylist("music", id);
  expect(song).toMatchObject({ name: "b.MP3", mime: "audio/mpeg", size: 5 });
  expect(names(next.list("video"))).toEqual(["film.mp4"]);
  expect((await get(next, song.url)).text).toBe("b.MP3");
});

test.each([
  [undefined, 200, undefined, 1000],
  ["bytes=0-", 206, "bytes 0-999/1000", 1000],
  ["bytes=-100", 206, "bytes 900-999/1000", 100],
  ["bytes=-5000", 206, "bytes 0-999/1000", 1000],
  ["bytes=500-5000", 206, "bytes 500-999/1000", 500],
  ["bytes=-0", 416, "bytes */1000", 0],
  ["bytes=1000-", 416, "bytes */1000", 0],
  ["bytes=5-4", 416, "bytes */1000", 0],
  ["bytes=-", 416, "bytes */1000", 0],
  ["bytes=0-1,5-6", 416, "bytes */1000", 0],
])("the range %s is answered with %i, %s", async (range, status, contentRange, length) => {
  const { file, start } = computer();
  const content = Buffer.from(Array.from({ length: 1000 }, (_, index) => index % 256));
  const library = start();
  const [{ url }] = library.add("music", [file("song.mp3", content)]);
  const answer = await get(library, url, range);
  expect(answer.status).toBe(status);
  expect(answer.headers?.["Content-Range"]).toBe(contentRange);
  const first = Number(/ (\d+)-/.exec(contentRange ?? " 0-")?.[1]);
  expect(answer.text).toBe(length ? content.toString("latin1", first, first + length) : "");
  const head = await get(library, url, range, "HEAD");
  expect(head).toEqual({ ...answer, text: "" });
});

test("only a queued file that is still the same is given out", async () => {
  const { file, folder, start } = computer();
  const library = start();
  const song = file("song.mp3");
  const [{ id, url }] = library.add("music", [song]);
  expect((await get(library, `${url}?x`)).status).toBe(404);
  expect((await get(library, url, undefined, "POST")).status).toBe(405);

  const moved = path.join(folder, "moved.mp3");
  renameSync(song, moved);
  expect((await get(library, url)).status).toBe(409);
  symlinkSync(moved, song);
  expect((await get(library, url)).status).toBe(409);
  rmSync(song);
  renameSync(moved, song);
  expect((await get(library, url)).status).toBe(200);

  utimesSync(song, 1, 1);
  expect((await get(library, url)).status).toBe(409);
  const [again, ...others] = library.add("music", [song]);
  expect(others).toEqual([]);
  expect(again.id).not.toBe(id);
  expect((await get(library, again.url)).text).toBe("song.mp3");
});

test("a stick that was plugged in anew plays, and its files are known", async () => {
  const { file, edit, start } = computer();
  const song = file("song.mp3");
  const first = start();
  first.add("music", [song]);
  first.savePlaylist("music", "Stick");
  // Other numbers for the same files, in the queue and in the playlist.
  edit((library) => {
    const text = JSON.stringify(library).replaceAll(/"(ino|dev)":\d+/g, '"$1":7');
    Object.assign(library, JSON.parse(text));
  });

  const next = start();
  const [row] = next.list("music");
  expect((await get(next, row.url)).status).toBe(200);
  expect(next.add("music", [song])).toEqual([row]);
  next.add("music", [file("other.mp3")]);
  expect(start().savedPlaylists("music")).toMatchObject({ warning: "", playlists: [{ count: 1 }] });

  // Another file with the same size and time, in the same run.
  const copy = file("copy.mp3", "song.mp3");
  utimesSync(song, 5, 5);
  utimesSync(copy, 5, 5);
  const changed = next.add("music", [song]).at(-1)!;
  renameSync(copy, song);
  expect((await get(next, changed.url)).status).toBe(409);
});

test.each<
  [string, MediaKind, (file: (name: string, content?: string) => string) => unknown, string]
>([
  ["a relative path", "music", () => ["song.mp3"], "Choose a local file."],
  ["another type", "video", (file) => [file("a.mkv")], "This file type is not supported"],
  ["a song as a film", "video", (file) => [file("a.ogg")], "This file type is not supported"],
  ["an empty file", "music", (file) => [file("a.mp3", "")], "Choose a nonempty regular"],
  ["a lost file", "music", (file) => [`${file("a.mp3")}.mp3`], "“a.mp3.mp3” is no longer there."],
  ["a folder", "music", (file) => [path.dirname(file("a.mp3/x"))], "Choose a nonempty regular"],
  ["too many", "music", (file) => Array(201).fill(file("a.mp3")), "Choose up to 200 local"],
  ["another kind", "photos" as MediaKind, () => [], "Choose up to 200 local"],
])("%s is refused, and the queue stays", (_, kind, files, message) => {
  const { file, start } = computer();
  const library = start();
  library.add("music", [file("old.mp3")]);
  const chosen = files(file);
  expect(() => library.add(kind, [file("new.mp3"), ...(chosen as string[])])).toThrow(message);
  expect(names(library.list("music"))).toEqual(["old.mp3"]);
});

test("a queue never grows beyond what the next start takes", () => {
  const { file, start } = computer();
  const library = start();
  const many = (kind: MediaKind, count: number, ending: string) => {
    for (let first = 0; first < count; first += 200)
      library.add(
        kind,
        Array.from({ length: 200 }, (_, index) => file(`${first + index}.${ending}`)),
      );
  };
  many("music", 600, "mp3");
  library.savePlaylist("music", "Long");
  library.clear("music");
  many("video", 600, "mp4");
  const [{ id }] = library.savedPlaylists("music").playlists;
  expect(() => library.loadPlaylist("music", id)).toThrow(
    "Clear a playlist before adding more than 1,000 files.",
  );
  expect(start().list("video")).toHaveLength(600);
});

test("playlists leave room for the queue", () => {
  const { file, start } = computer();
  const library = start();
  const folder = Array(14).fill("x".repeat(250)).join("/");
  library.add(
    "music",
    Array.from({ length: 200 }, (_, index) => file(`${folder}/${index}.mp3`)),
  );
  let saved = 0;
  const save = () => {
    for (; saved < 100; saved += 1) library.savePlaylist("music", `Playlist ${saved}`);
  };
  expect(save).toThrow("The saved playlist library is full.");
  expect(saved).toBeGreaterThan(2);
  library.add("video", [file("film.mp4")]);
  expect(start().savedPlaylists("music").playlists).toHaveLength(saved);
});

test.each<[string, (library: { queue: Record<string, unknown>[]; version: number }) => void]>([
  ["of another version", (library) => (library.version = 2)],
  ["with a relative path", ({ queue }) => (queue[0].filename = "song.mp3")],
  ["with another type", ({ queue }) => (queue[0].mime = "text/html")],
  ["with an item twice", ({ queue }) => queue.push(queue[0])],
  ["whose lists disagree", ({ queue }) => (queue[0].size = 99)],
])("a library %s is set aside whole", (_, damage) => {
  const { file, folder, edit, start, stored } = computer();
  const first = start();
  first.add("music", [file("song.mp3")]);
  first.savePlaylist("music", "Mine");
  edit(damage);
  const damaged = readFileSync(stored, "utf8");

  const next = start();
  const { playlists, warning } = next.savedPlaylists("music");
  expect([playlists, next.list("music")]).toEqual([[], []]);
  const [kept] = readdirSync(folder).filter((name) => name.includes(".unreadable-"));
  expect(warning).toBe(
    `Saved playlists could not be read. The original file was preserved as ${kept}.`,
  );
  expect(readFileSync(path.join(folder, kept), "utf8")).toBe(damaged);
  next.add("music", [file("song.mp3")]);
  expect(names(start().list("music"))).toEqual(["song.mp3"]);
});

test("what can't be set aside is not written over", () => {
  const { file, folder, start, stored } = computer();
  copyFileSync(file("song.mp3"), path.join(folder, "elsewhere"));
  symlinkSync(path.join(folder, "elsewhere"), stored);
  const library = start();
  expect(library.savedPlaylists("music").warning).toContain("only last until the app closes");
  library.add("music", [path.join(folder, "song.mp3")]);
  expect(() => library.savePlaylist("music", "Mine")).toThrow("storage is unavailable");
  expect(readFileSync(path.join(folder, "elsewhere"), "utf8")).toBe("song.mp3");
});

test("a failed write leaves memory as it was", () => {
  const { file, folder, start, stored } = computer();
  const library = start();
  library.add("music", [file("song.mp3")]);
  rmSync(stored);
  mkdirSync(path.join(stored, "in the way"), { recursive: true });
  expect(() => library.add("music", [file("other.mp3")])).toThrow();
  expect(() => library.savePlaylist("music", "Mine")).toThrow();
  expect(() => library.clear("music")).toThrow();
  expect(names(library.list("music"))).toEqual(["song.mp3"]);
  expect(library.savedPlaylists("music").playlists).toEqual([]);
  expect(readdirSync(folder).filter((name) => name.endsWith(".tmp"))).toEqual([]);
});
