import { mkdirSync, writeFileSync } from "node:fs";
import path from "node:path";
import { expect, test, vi } from "vitest";
import { scratchFolder } from "../../../core/files/testing/scratch-folder";
import type { QueueRow, VideoWindowState } from "../../../core/model/media";
import type { PlaybackLibrary } from "../../../core/services/media";
import type { Sender } from "../../../shell/shell";
import { fakeShell } from "../../../shell/testing/fake-shell";
import { DetachedVideoPlayer } from "./detached-video-player";

const [back, forward, ended] = [{ direction: -1 }, { direction: 1 }, { direction: 1, ended: true }];

function player(names = ["one", "two", "three"]) {
  const folder = scratchFolder();
  mkdirSync(path.join(folder, "bridges"));
  writeFileSync(path.join(folder, "bridges/video-bridge.js"), "the bridge");
  const shell = fakeShell(folder);
  shell.openWindow({ title: "The application", width: 1, height: 1, colour: "" });
  const progress = vi.fn<PlaybackLibrary["progress"]>(async () => {});
  const states: VideoWindowState[] = [];
  const prepare = vi.fn<PlaybackLibrary["prepare"]>(async () => undefined);
  const rows = names.map((id) => ({ id, name: `Film ${id}` }) as QueueRow);
  const video = new DetachedVideoPlayer({
    shell,
    folder,
    library: { list: () => rows, prepare, progress },
    onChange: (state) => states.push(state),
  });
  return {
    prepare,
    progress,
    shell,
    states,
    video,
    /** What the video window's page asks for. */
    control: (command: string, payload: object = {}, sender: Partial<Sender> = {}) =>
      shell.request(
        "zezavav:video-window",
        { command, payload },
        { window: shell.windows[1], ...sender },
      ),
  };
}

test("a film moves to a window of its own, and the next one to the same", async () => {
  const { control, shell, states, video } = player();
  await expect(video.open({ id: "gone" })).rejects.toThrow(
    "Choose a video from the play queue first.",
  );
  expect(shell.windows).toHaveLength(1);

  await video.open({ id: "one", time: 12, playing: true, repeat: true });
  const [, window] = shell.windows;
  expect(window).toMatchObject({
    title: "Tamwick Video — Film one",
    address: "tamwick://zezavav/video-window.html",
    options: { width: 1000, height: 680, smallestWidth: 480, script: "the bridge" },
  });
  const playback = { id: "one", time: 12, playing: true, advance: true, repeat: true };
  expect(await control("state")).toMatchObject({ ok: true, value: { open: true, ...playback } });

  await video.open({ id: "two", time: -1, advance: false });
  expect(shell.windows).toHaveLength(2);
  expect(window.title).toBe("Tamwick Video — Film two");
  const next = { id: "two", time: 0, playing: false, advance: false, repeat: false };
  expect(window.sent).toMatchObject([{ name: "zezavav:video-state", value: next }]);
  expect(states.at(-1)).toMatchObject(next);
});

test("a film that comes late, or not at all, disturbs nobody who has chosen otherwise", async () => {
  const { control, prepare, shell, video } = player();
  await video.open({ id: "one" });
  let refuse!: (error: Error) => void;
  prepare.mockReturnValueOnce(new Promise((_, reject) => (refuse = reject)));
  const next = control("step", forward);
  expect(await control("step", ended)).toMatchObject({ value: false }); // the next one is awaited
  await video.open({ id: "three" });
  refuse(new Error("The play queue changed."));
  expect(await next).toMatchObject({ ok: true });
  expect(video.state()).toMatchObject({ id: "three" });

  let arrive!: () => void;
  prepare.mockReturnValueOnce(new Promise((resolve) => (arrive = () => resolve(undefined))));
  const last = control("step", back);
  await shell.windows[1].requestClose();
  arrive();
  await last;
  expect(video.state()).toMatchObject({ open: false, id: "three" });
});

test("the server hears how far a film was watched when its window closes", async () => {
  const { control, progress, shell, states, video } = player();
  await video.open({ id: "one", playing: true });
  await control("status", { id: "one", time: 95, duration: 600, playing: true });
  await control("status", { id: "two", time: 7, duration: 8, playing: false }); // the one before
  await control("status", { id: "one", time: -5, duration: 600, playing: true });
  expect(states.at(-1)).toMatchObject({ time: 95, playing: true });

  await shell.windows[1].requestClose();
  expect(progress).toHaveBeenLastCalledWith("one", { time: 95, duration: 0, playing: false });
  expect(states.at(-1)).toMatchObject({ open: false, id: "one", time: 95, playing: false });
});

test("a window that is closed while it opens is no failure", async () => {
  const { shell, video } = player();
  const { openWindow } = shell;
  shell.openWindow = (options) =>
    Object.assign(openWindow(options), {
      close: async () => {}, // which is told only later
      async load() {
        await video.close();
        throw new Error("The browser doesn't know this window.");
      },
    });
  expect(await video.open({ id: "one" })).toMatchObject({ id: "one" });
});

test.each([
  ["two", forward, {}, "three"],
  ["two", back, {}, "one"],
  ["one", back, {}, undefined],
  ["one", back, { repeat: true }, "three"],
  ["three", ended, {}, undefined],
  ["three", ended, { repeat: true }, "one"],
  ["one", ended, { advance: false, repeat: true }, undefined],
  ["one", forward, { advance: false }, "two"],
])("from film %s a step %j with %j leads to %s", async (id, step, options, expected) => {
  const { control, video } = player();
  await video.open({ id, time: 5, ...options });
  expect(await control("step", step)).toEqual({ ok: true, value: expected !== undefined });
  expect(video.state()).toMatchObject(
    expected ? { id: expected, time: 0, playing: true } : { id, time: 5, playing: false },
  );
});

test("only the page of its window has a say", async () => {
  const { control, shell, video } = player();
  await video.open({ id: "one" });
  const rejected = { ok: false, error: "Video control rejected." };
  expect(await control("pin", { enabled: true }, { window: shell.windows[0] })).toEqual(rejected);
  expect(await control("pin", { enabled: true }, { isTopFrame: false })).toEqual(rejected);
  expect(
    await control("pin", { enabled: true }, { address: "tamwick://zezavav/index.html" }),
  ).toEqual(rejected);
  expect(shell.windows[1].isOnTop).toBe(false);
  expect(await control("pin", { enabled: true })).toEqual({ ok: true, value: true });
  expect(shell.windows[1].isOnTop).toBe(true);
  expect(await control("quit")).toEqual({ ok: false, error: "Unsupported video control." });
});
