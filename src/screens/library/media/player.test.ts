// @vitest-environment jsdom
import { beforeEach, expect, onTestFinished, test, vi } from "vitest";
import type { QueueRow, VideoWindowState } from "../../../core/model/media";
import { fakeTamwick, type FakeTamwick } from "../../testing/fake-tamwick";
import { Player } from "./player";

const row = (id: string, more: Partial<QueueRow> = {}): QueueRow => ({
  id,
  name: id,
  size: 1,
  url: `tamwick://zezavav/media/${id}`,
  remote: true as const,
  ...more,
});

/** An element as browsers have it: what is asked of it happens a moment later. */
function mediaElement() {
  const element = document.createElement("video");
  const place = {
    currentTime: 0,
    paused: true,
    ended: false,
    duration: 100,
    videoWidth: 160,
    readyState: 0,
  };
  for (const name of Object.keys(place) as (keyof typeof place)[])
    Object.defineProperty(element, name, {
      get: () => place[name],
      set: (value: never) => (place[name] = value),
    });
  const tell = (event: string, change: Partial<typeof place> = {}) => {
    Object.assign(place, change);
    element.dispatchEvent(new Event(event));
  };
  const soon = (event: string) => queueMicrotask(() => tell(event));
  return Object.assign(element, {
    tell,
    isLoaded: (change = {}) => tell("loadedmetadata", { readyState: 1, ...change }),
    async play() {
      place.paused = false;
      soon("play");
    },
    pause() {
      if (!place.paused) soon("pause");
      place.paused = true;
    },
    load() {
      // Emptied, it stands at its beginning, and says so.
      if (!element.hasAttribute("src")) tell("timeupdate", { currentTime: 0, readyState: 0 });
    },
  });
}

const settled = () => new Promise((resolve) => setTimeout(resolve));

let tamwick: FakeTamwick;
let player: Player;
let element: ReturnType<typeof mediaElement>;
const report = vi.fn();

const closedWindow: VideoWindowState = {
  open: false,
  time: 0,
  playing: false,
  advance: true,
  repeat: false,
  rows: [],
};

function use(kind: "music" | "video" = "video") {
  const used = (player = new Player(kind, { report, works: () => {} }));
  let shown: string | null = null;
  let leave = () => {};
  // As the screen does it: each title has an element of its own.
  function draw() {
    const { attempt, isInWindow, selected } = used.state;
    const next = isInWindow || selected === null ? null : `${selected} ${attempt}`;
    if (next === shown) return;
    shown = next;
    leave();
    if (next === null) return void (leave = () => {});
    element = mediaElement();
    leave = used.attach(element, selected!);
  }
  used.subscribe(draw);
  onTestFinished(used.start());
}

const asked = (command: string) =>
  tamwick.requests.filter((request) => request.command === command).map(({ payload }) => payload);

beforeEach(() => {
  report.mockReset();
  tamwick = fakeTamwick({
    mediaPrepare: ({ id }) => row(id),
    mediaProgress: () => true,
    serverVideoOffer: () => null,
    videoWindowState: () => closedWindow,
  });
  Object.assign(window, { tamwick });
});

test("the first film of a queue goes on where it was left, and the next one follows", async () => {
  use();
  player.playQueue([row("a", { position: 60 }), row("b", { position: 50 })]);
  await settled();
  element.isLoaded();
  await settled();
  expect(element).toMatchObject({ currentTime: 60, paused: false });
  expect(player.state).toMatchObject({ isPlaying: true, isPreparing: false });
  element.tell("ended", { ended: true, paused: true });
  await settled();
  element.isLoaded();
  await settled();
  expect(player.state.selected).toBe("b");
  expect(element).toMatchObject({ currentTime: 0, paused: false });
  element.tell("ended", { ended: true, paused: true });
  expect(player.state).toMatchObject({ selected: "b", isPlaying: false });
  player.configure({ repeat: true });
  element.tell("ended");
  expect(player.state.selected).toBe("a");
});

test("a film that is left keeps its place on the server", async () => {
  use();
  player.playQueue([row("a"), row("b")]);
  await settled();
  element.isLoaded();
  await settled();
  element.tell("timeupdate", { currentTime: 41 }); // too soon to tell
  await player.keepPlace(); // somebody begins to close the application
  element.tell("timeupdate", { currentTime: 42 });
  player.step(1);
  await settled();
  element.isLoaded();
  element.tell("seeked");
  player.select("a", false); // the second one was never played
  await settled();
  expect(asked("mediaProgress")).toEqual([
    { id: "a", time: 0, duration: 100, active: true },
    { id: "a", time: 41, duration: 100, active: false },
    { id: "a", time: 42, duration: 100, active: false },
  ]);
});

test("an offer that comes late for a film prepares nothing", async () => {
  use();
  let offer!: (value: null) => void;
  tamwick.answer({ serverVideoOffer: () => new Promise((resolve) => (offer = resolve)) });
  player.playQueue([row("slow"), row("quick")]);
  await settled();
  expect(player.state.isPreparing).toBe(true);
  tamwick.answer({ serverVideoOffer: () => null });
  player.select("quick", true);
  offer(null);
  await settled();
  expect(asked("mediaPrepare").map(({ id }) => id)).toEqual(["quick"]);
});

test("a film without a picture isn't played over black", async () => {
  use();
  player.playQueue([row("a", { remote: undefined })]);
  await settled();
  element.isLoaded({ videoWidth: 0 });
  await settled();
  expect(player.state.error).toContain("Its codec may be unsupported");
  expect(element.paused).toBe(true);
});

test("songs that can't be played don't end the music, and are told of", async () => {
  use("music");
  player.configure({ repeat: true });
  player.playQueue(["a", "damaged", "moved"].map((id) => row(id, { remote: undefined })));
  await settled();
  element.isLoaded();
  await settled();
  element.tell("ended", { ended: true, paused: true });
  await settled();
  element.tell("error");
  expect(report).toHaveBeenLastCalledWith(expect.stringMatching(/^damaged: This file could not/));
  await settled();
  element.tell("error");
  await settled();
  expect(player.state.selected).toBe("a");
  element.tell("error"); // by now, none can
  await settled();
  expect(player.state).toMatchObject({ selected: "a", isPlaying: false, isPreparing: false });
  expect(player.state.error).toContain("This file could not be played.");
});

test("a song whose server falls silent says so, and can be tried again", async () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  use("music");
  player.playQueue([row("a"), row("b")]);
  await vi.advanceTimersByTimeAsync(20_000);
  element.tell("progress");
  await vi.advanceTimersByTimeAsync(20_000);
  expect(player.state.isPreparing).toBe(true);
  await vi.advanceTimersByTimeAsync(10_000);
  expect(player.state).toMatchObject({ selected: "a", isPreparing: false });
  expect(player.state.error).toContain("The stream stopped.");
  const silent = element;
  player.select("a", true);
  expect(element).not.toBe(silent);
});

test("a stream that broke off goes on from there when it is chosen again", async () => {
  use();
  player.playQueue([row("a"), row("b")]);
  await settled();
  element.isLoaded();
  await settled();
  Object.assign(element, { error: { code: 2, MEDIA_ERR_NETWORK: 2 } });
  element.tell("error", { currentTime: 42, paused: true });
  expect(player.state.error).toContain("The server stream could not play.");
  player.select("a", true);
  await settled();
  element.isLoaded();
  await settled();
  expect(element).toMatchObject({ currentTime: 42, paused: false });
  expect(player.state.error).toBe("");
});

test("a film moves to its window and back, and only the newest choice counts there", async () => {
  use();
  const rows = [row("a"), row("b"), row("c")];
  player.playQueue(rows);
  await settled();
  element.isLoaded({ currentTime: 12 });
  await settled();
  const inWindow = (id: string, time = 0) => ({ ...closedWindow, open: true, id, time, rows });
  tamwick.answer({ videoPopout: ({ id }) => inWindow(id) });
  await player.popOut();
  expect(asked("videoPopout")).toMatchObject([{ id: "a", time: 12, playing: true }]);
  expect(player.state.isInWindow).toBe(true);
  tamwick.sendVideoWindow(inWindow("a", 40));
  player.select("a", true); // it may have broken off there
  await settled();
  expect(asked("videoPopout").at(-1)).toMatchObject({ id: "a", time: 40, playing: true });

  let fail!: (error: Error) => void;
  tamwick.answer({ videoPopout: () => new Promise((_, reject) => (fail = reject)) });
  player.select("b", true);
  tamwick.sendVideoWindow(inWindow("a", 13)); // which plays on meanwhile
  expect(player.state.selected).toBe("b");
  tamwick.answer({ videoPopout: ({ id }) => inWindow(id) });
  player.select("c", true);
  fail(new Error("The play queue changed."));
  await settled();
  expect(report).not.toHaveBeenCalledWith("The play queue changed.");
  expect(player.state).toMatchObject({ selected: "c", isPreparing: false });

  tamwick.sendVideoWindow({ ...inWindow("a", 95), open: false });
  await settled();
  element.isLoaded();
  await settled();
  expect(player.state).toMatchObject({ isInWindow: false, selected: "a", isPlaying: false });
  expect(element).toMatchObject({ currentTime: 95, paused: true });
});

test("a film that can't move plays on", async () => {
  use();
  player.playQueue([row("a")]);
  await settled();
  element.isLoaded();
  await settled();
  tamwick.answer({
    videoPopout: () => {
      throw new Error("The server did not respond. Try again when connected.");
    },
  });
  await player.popOut();
  expect(report).toHaveBeenCalledWith("The server did not respond. Try again when connected.");
  expect(element.paused).toBe(false);
});

test("a song from the system plays at once", async () => {
  use("music");
  const song = { kind: "music" as const, rows: [row("old"), row("new")], id: "new" };
  let list!: (rows: QueueRow[]) => void;
  tamwick.answer({
    mediaList: () => new Promise((resolve) => (list = resolve)),
    mediaPlaylists: () => ({ playlists: [], warning: "" }),
  });
  const reloaded = player.reload();
  player.playShellFile(song);
  list([row("old")]); // asked for before
  await reloaded;
  element.isLoaded();
  await settled();
  expect(player.state).toMatchObject({ selected: "new", isPlaying: true });
});

test("a film and a song are not heard at once, also when the film has its own window", async () => {
  const begin = async (kind: "music" | "video") => {
    use(kind);
    player.playQueue([row(kind)]);
    await settled();
    element.isLoaded();
    await settled();
    return player;
  };
  const music = await begin("music");
  const song = element;
  const video = await begin("video");
  expect([music.state.isPlaying, video.state.isPlaying]).toEqual([false, true]);
  const film = element;
  await song.play();
  await settled();
  expect([music.state.isPlaying, video.state.isPlaying, film.paused]).toEqual([true, false, true]);

  const inWindow = { ...closedWindow, open: true, id: "video", rows: [row("video")] };
  tamwick.answer({
    videoPopout: ({ time = 0, playing = false }) => ({ ...inWindow, time, playing }),
  });
  tamwick.sendVideoWindow({ ...inWindow, time: 30, playing: true });
  await settled();
  expect(song.paused).toBe(true);
  await song.play();
  await settled();
  expect(asked("videoPopout")).toMatchObject([{ time: 30, playing: false, activate: false }]);
});

test("a song that was chosen again to reload it is the one that is selected", async () => {
  use("music");
  player.playQueue([row("a"), row("b")]);
  player.select("b", false);
  tamwick.answer({ mediaOpen: () => [row("a"), row("other"), row("b2", { name: "b" })] });
  await player.openFiles();
  expect(player.state.selected).toBe("b2");
});
