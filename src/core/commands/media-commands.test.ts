import { expect, test, vi } from "vitest";
import type { MediaKind, QueueRow } from "../model/media";
import type { LocalMediaLibrary, ServerMediaLibrary } from "../services/media";
import { fake, testZezavav } from "../testing/test-zezavav";

const row = (id: string) => fake<QueueRow>({ id });

function players() {
  const queues = { local: [row("song")], server: [row("server-song")] };
  const queue = (from: "local" | "server") => ({
    list: () => queues[from],
    clear: (_: MediaKind) => (queues[from] = []),
  });
  const progress = vi.fn();
  const close = vi.fn();
  return {
    close,
    progress,
    ...testZezavav({
      services: {
        media: fake<LocalMediaLibrary>({
          ...queue("local"),
          add: () => queues.local,
          savePlaylist: () => ({ playlists: [], warning: "" }),
        }),
        serverMedia: fake<ServerMediaLibrary>({
          ...queue("server"),
          queue: async () => (queues.server = [row("server-new")]),
          progress,
        }),
        detachedVideo: fake({ close, state: () => fake({ open: true, id: "film" }) }),
      },
    }),
  };
}

test("a queue is the server's once it was built, and local again with local files", async () => {
  const { run, shell } = players();
  const kind = "music";
  expect(await run("mediaList", { kind })).toEqual([row("song")]);
  await run("serverMediaQueue", { kind, ids: ["a"] });
  expect(await run("mediaList", { kind })).toEqual([row("server-new")]);
  await expect(run("mediaPlaylistSave", { kind, name: "Mine" })).rejects.toThrow(
    "This queue is from the server. Save local files as a local playlist.",
  );

  await run("mediaClear", { kind });
  expect(await run("mediaList", { kind })).toEqual([]);
  shell.answerDialog("chooseFiles", ["/song.mp3"]);
  expect(await run("mediaOpen", { kind })).toEqual([row("song")]);
  await expect(run("mediaPlaylistSave", { kind, name: "Mine" })).resolves.toBeDefined();
});

test("a choice that fails costs no queue", async () => {
  const { run, shell, zezavav } = players();
  const fail = () => {
    throw new Error("Choose a nonempty regular media file.");
  };
  Object.assign(zezavav.services.media!, { add: fail, loadPlaylist: fail });
  await run("serverMediaQueue", { kind: "video", ids: ["a"] });
  const rows = await run("mediaList", { kind: "video" });
  shell.answerDialog("chooseFiles", ["/empty.mp4"]);
  await expect(run("mediaOpen", { kind: "video" })).rejects.toThrow("nonempty");
  await expect(run("mediaPlaylistLoad", { kind: "video", id: "a" })).rejects.toThrow("nonempty");
  expect(await run("mediaList", { kind: "video" })).toEqual(rows);
});

test("the video window closes when its film leaves the queue", async () => {
  const { close, run, shell } = players();
  shell.answerDialog("chooseFiles", ["/other.mp4"]);
  await run("mediaOpen", { kind: "video" });
  expect(close).toHaveBeenCalledOnce();
});

test("only the server hears of its own items", async () => {
  const { progress, run } = players();
  const report = { time: 1, duration: 2, active: true };
  expect(await run("mediaProgress", { id: "song", ...report })).toBe(true);
  expect(progress).not.toHaveBeenCalled();
  await run("mediaProgress", { id: "server-song", ...report });
  expect(progress).toHaveBeenCalledWith("server-song", report);
});
