// @vitest-environment jsdom
import { act } from "react";
import { createRoot } from "react-dom/client";
import { expect, onTestFinished, test, vi } from "vitest";
import type { MediaKind, MediaPage, MediaRow } from "../../../core/model/media";
import { button, dialog, fill } from "../../testing/dialog-controls";
import { fakeTamwick } from "../../testing/fake-tamwick";
import { ServerMediaBrowser } from "./server-media-browser";

type Row = Partial<MediaRow> & { name: string };

const pageOf = (rows: Row[], more: Partial<MediaPage> = {}): MediaPage => ({
  rows: rows.map((row) => ({ id: row.name, show: "", showId: "", ...row }) as MediaRow),
  more: false,
  nextOffset: rows.length,
  ...more,
});

async function browser(
  kind: MediaKind,
  browse: (search: {
    offset?: number;
    show?: string;
    q?: string;
  }) => MediaPage | Promise<MediaPage>,
) {
  const tamwick = fakeTamwick({
    serverMediaBrowse: browse,
    serverMediaPlaylists: () => [],
    serverMediaQueue: () => [],
    serverPlaylistMembership: () => [{ id: "p", name: "Sunday", included: false }],
  });
  Object.assign(window, { tamwick });
  const place = document.body.appendChild(document.createElement("div"));
  const root = createRoot(place);
  const onQueue = vi.fn();
  await act(async () => root.render(<ServerMediaBrowser {...{ kind, onQueue, report() {} }} />));
  onTestFinished(async () => {
    await act(async () => root.unmount());
    place.remove();
  });
  return {
    tamwick,
    onQueue,
    place,
    last: (command: string) =>
      tamwick.requests.findLast((request) => request.command === command)?.payload,
    titles: () => [...place.querySelectorAll("li strong")].map(({ textContent }) => textContent),
  };
}

const press = (name: string) => act(async () => button(name).click());

test("a song plays with those after it, none of them twice", async () => {
  const { last, onQueue, titles } = await browser("music", ({ offset }) =>
    // Meanwhile a song came in front of the others.
    offset === 0
      ? pageOf([{ name: "a" }, { name: "b" }], { more: true })
      : pageOf([{ name: "b" }, { name: "c" }]),
  );
  await press("Load more");
  expect(last("serverMediaBrowse")).toMatchObject({ offset: 2 });
  expect(titles()).toEqual(["a", "b", "c"]);
  await press("Play: b");
  expect(last("serverMediaQueue")).toEqual({ kind: "music", ids: ["b", "c"] });
  expect(onQueue).toHaveBeenCalledOnce();
});

test("a series opens, and goes into playlists as a whole", async () => {
  const series = { showId: "tides", show: "Tides", kind: "video" as const };
  const { last, titles } = await browser("video", ({ show }) =>
    show
      ? pageOf([
          { name: "Flow", ...series },
          { name: "Ebb", ...series },
        ])
      : pageOf([{ name: "Flow", ...series }, { name: "Harbour" }]),
  );
  expect(titles()).toEqual(["Tides", "Harbour"]);
  await press("Play: Harbour");
  expect(last("serverMediaQueue")).toMatchObject({ ids: ["Harbour"] });
  await press("Add to playlist: Tides");
  expect(dialog()?.textContent).toContain("Choose the playlists for this show.");
  await fill({ Sunday: true });
  const change = { id: "Flow", wholeShow: true, playlist: "p", included: true };
  expect(last("serverPlaylistSet")).toMatchObject(change);
  await press("Done");

  await press("Episodes: Tides");
  expect(titles()).toEqual(["Flow", "Ebb"]);
  await press("Play: Flow");
  expect(last("serverMediaQueue")).toMatchObject({ ids: ["Flow", "Ebb"] });
  await press("Add to playlist: Ebb");
  expect(last("serverPlaylistMembership")).toMatchObject({ id: "Ebb", wholeShow: false });
  await press("Done");
  await press("All shows");
  expect(titles()).toEqual(["Tides", "Harbour"]);
});

test("the playlists of a song open no dialog over another section", async () => {
  const { place, tamwick } = await browser("music", () => pageOf([{ name: "a" }]));
  let answer!: () => void;
  tamwick.answer({
    serverPlaylistMembership: () => new Promise((done) => (answer = () => done([]))),
  });
  await press("Add to playlist: a");
  place.hidden = true;
  await act(async () => answer());
  expect(dialog()).toBeNull();
});

test("a late answer to an older question is dropped, and a failure keeps what shows", async () => {
  let late!: (page: MediaPage) => void;
  const { tamwick, titles } = await browser("video", ({ show }) =>
    show
      ? new Promise((resolve) => (late = resolve))
      : pageOf([{ name: "Flow", showId: "tides", show: "Tides", kind: "video" }]),
  );
  await press("Episodes: Tides");
  await press("All shows");
  await act(async () => late(pageOf([{ name: "Ebb" }])));
  expect(titles()).toEqual(["Tides"]);
  tamwick.answer({
    serverMediaBrowse: () => {
      throw new Error("The server did not respond. Try again when connected.");
    },
  });
  await press("Refresh");
  expect(titles()).toEqual(["Tides"]);
  expect(document.querySelector('[role="alert"]')?.textContent).toContain("did not respond");
});
