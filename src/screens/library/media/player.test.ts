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
  const used = (player = new Player(kind, report));
  let shown: number | null = null;
  let leave = () => {};
  // As the screen does it: each title has an element of its own.
  function draw() {
    const { choice, isInWindow, selected } = used.state;
    const next = isInWindow || selected === null ? null : choice;
    if (next === shown) return;
    shown = next;
    leave();
    if (next === null) return void (leave = () => {});
    element = mediaElement();
    leave = used.attach(element, selected!);
  }
  used.subscribe(draw);
  if (kind === "video") onTestFinished(used.followWindow());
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
  expect(player.state.isPlaying).toBe(true);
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
  player.playQueue([row("a", { position: 40 }), row("b")]);
  await settled();
  element.tell("play", { paused: false }); // somebody presses it while the film still loads
  element.isLoaded();
  await settled();
  element.tell("timeupdate", { currentTime: 42 }); // too soon to tell
  player.step(1);
  await settled();
  player.select("a", false); // the second one was never played
  await settled();
  expect(asked("mediaProgress")).toEqual([
    { id: "a", time: 40, duration: 100, active: true },
    { id: "a", time: 42, duration: 100, active: false },
  ]);
});

test("an offer that comes late for a film prepares nothing", async () => {
  use();
  let offer!: (value: null) => void;
  tamwick.answer({ serverVideoOffer: () => new Promise((resolve) => (offer = resolve)) });
  player.playQueue([row("slow"), row("quick")]);
  await settled();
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

test("a song that can't be played stays, and says why", async () => {
  use("music");
  player.playQueue(["a", "damaged", "b"].map((id) => row(id, { remote: undefined })));
  await settled();
  element.isLoaded();
  await settled();
  element.tell("ended", { ended: true, paused: true });
  await settled();
  element.tell("error");
  await settled();
  expect(player.state).toMatchObject({ selected: "damaged", isPlaying: false });
  expect(player.state.error).toContain("This file could not be played.");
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

test("a film moves to its window and back", async () => {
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
  player.select("b", true);
  await settled();
  expect(asked("videoPopout").at(-1)).toMatchObject({ id: "b", time: 0, playing: true });
  tamwick.sendVideoWindow(inWindow("c")); // it goes on by itself
  expect(player.state.selected).toBe("c");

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

test("a film that is pressed while the server prepares it plays once it is here", async () => {
  use();
  player.playQueue([row("a"), row("b")]);
  player.select("b", false);
  player.select("b", true);
  await settled();
  expect(player.state.isPlaying).toBe(false);
  element.isLoaded();
  await settled();
  expect(player.state.isPlaying).toBe(true);
});

test("the music goes on when two songs are passed over quickly", async () => {
  use("music");
  player.playQueue([row("a"), row("b"), row("c")]);
  player.step(1);
  player.step(1);
  await settled();
  element.isLoaded();
  await settled();
  expect(player.state).toMatchObject({ selected: "c", isPlaying: true });
});

test("a song from the system plays at once, and a film from there silences it", async () => {
  use("music");
  player.playShellFile({ kind: "music", rows: [row("old"), row("new")], id: "new" });
  await settled();
  element.isLoaded();
  await settled();
  expect(player.state).toMatchObject({ selected: "new", isPlaying: true });
  player.playShellFile({ kind: "video", rows: [row("film")], id: "film" });
  await settled();
  expect(player.state).toMatchObject({ selected: "new", isPlaying: false });
  player.select("old", true);
  player.playShellFile({ kind: "video", rows: [row("film")], id: "film" });
  await settled();
  element.isLoaded(); // too late
  await settled();
  expect(player.state).toMatchObject({ selected: "old", isPlaying: false });
});
