// Music and films in the real window, as people use them: from the disk, and from a server
// whose tickets end while a film plays.

import { writeFileSync } from "node:fs";
import path from "node:path";
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { accessibilityFaults } from "../../../testing/accessibility-faults";
import { untilItWorks } from "../../../testing/open-application";
import { pairInWindow } from "../../../testing/pair-in-window";
import { clip, type Film } from "../../../testing/server/media";
import { press, trustedServer, userComputer } from "../../../testing/user-computer";

async function computer() {
  const { folder, choose, open } = await userComputer();
  return {
    folder,
    choose,
    async open(section: "Music" | "Video") {
      const application = await open();
      const { page } = application;
      await press(page, section);
      return { ...application, press: (name: string | RegExp) => press(page, name) };
    },
  };
}

/** Waits until the element plays this title, from a second on. */
function plays(page: Page, name: string, second = 0) {
  return untilItWorks(async () => {
    const [title, time] = await page.evaluate(() => {
      const element = document.querySelector<HTMLMediaElement>("audio, video");
      const isPlaying = element && !element.paused && element.currentTime > 0;
      return isPlaying ? [element.ariaLabel!, element.currentTime] : ["nothing", 0];
    });
    expect(title).toBe(name);
    expect(time).toBeGreaterThan(second);
  });
}

/** A busy machine may need some seconds for a click, and the film has few. */
function playSlowly() {
  const slowDown = ({ target }: Event) => ((target as HTMLMediaElement).playbackRate = 0.5);
  document.addEventListener("play", slowDown, true);
}

/** Notes what plays from now on: a short song may be over before anybody looks. */
function notePlayed(page: Page) {
  return page.evaluate(() => {
    const played: string[] = [];
    Object.assign(window, { played });
    const note = ({ target }: Event) => {
      const { ariaLabel, currentTime } = target as HTMLMediaElement;
      if (currentTime > 0 && played.at(-1) !== ariaLabel) played.push(ariaLabel!);
    };
    document.addEventListener("timeupdate", note, true);
  });
}

test("songs of the disk follow each other, and are there after a restart", async () => {
  const { choose, open } = await computer();
  const first = await open("Music");
  await notePlayed(first.page);
  choose(clip("song.wav").file, clip("song.opus").file, clip("song-alac.m4a").file);
  await first.press("Open music");
  await first.press(/song\.wav/);
  await first.page.getByText("Its codec may be unsupported").waitFor();
  expect(await first.page.evaluate("document.activeElement.ariaLabel")).toBe("song-alac.m4a");
  expect(await first.page.evaluate("played")).toEqual(["song.wav", "song.opus"]);
  await first.press("Save playlist");
  await first.page.getByLabel("Playlist name").fill("Evening");
  await first.page.keyboard.press("Enter");
  await first.page.getByRole("dialog").waitFor({ state: "detached" });
  await first.press("Clear music play queue");
  await first.page.getByText("Open files to start your queue.").waitFor();
  await first.end();

  const second = await open("Music");
  await second.press("Saved playlists");
  await second.press(/Evening.*3 files/);
  await second.press(/song\.opus/);
  await plays(second.page, "song.opus");
  expect(await accessibilityFaults(second.page)).toEqual([]);
});

test("a song that the system hands over begins, and the space bar pauses it", async () => {
  const { open } = await userComputer();
  const { page } = await open("--tamwick-open", clip("song.wav").file);
  await plays(page, "song.wav");
  await page.keyboard.press("Space");
  expect(await page.locator("audio").evaluate((song: HTMLAudioElement) => song.paused)).toBe(true);
});

test("the queue doesn't say that a film plays which its window can't play", async () => {
  const { folder, choose, open } = await computer();
  const damaged = path.join(folder, "damaged.mp4");
  writeFileSync(damaged, "no film");
  const { page, press } = await open("Video");
  choose(damaged);
  await press("Open videos");
  await press(/damaged\.mp4/);
  await page.getByText("Its codec may be unsupported").waitFor();
  const opened = page.context().waitForEvent("page");
  await press("Open in separate window");
  const window = await opened;
  await window.getByText("This video cannot be played.").waitFor();
  await page.getByText("Video is open in a separate window").waitFor();
  await page.getByRole("button", { name: /damaged\.mp4.*Selected/ }).waitFor();
  expect(await page.getByRole("alert").allInnerTexts()).toEqual([]); // what failed here is gone
});

test("a film of the server moves between the windows, and goes on after a restart", async () => {
  const { folder, open } = await computer();
  const server = await trustedServer(folder);
  server.streams.ticketLasts = 16_000; // soon to be renewed
  const film = server.media.addFilm({ title: "Estuary", plays: "stream", duration: 6 });
  server.media.addFilm({ title: "Harbour" });
  for (let day = 1; day <= 14; day += 1) server.media.addFilm({ title: `Regatta ${day}` });

  const first = await open("Video");
  await first.page.context().addInitScript(playSlowly);
  await first.page.evaluate(playSlowly);
  await pairInWindow(first.page, server);
  await first.press("Browse server library");
  await first.press("Play: Estuary");
  await plays(first.page, "Estuary", 1);
  const isPaused = (film: HTMLVideoElement) => film.paused;
  await first.page.keyboard.press("Space");
  expect(await first.page.locator("video").evaluate(isPaused)).toBe(true);
  await first.page.keyboard.press("Space");

  const loudness = (film: HTMLVideoElement) => film.volume;
  await first.page.locator("video").evaluate((film: HTMLVideoElement) => (film.volume = 0.25));
  const opened = first.page.context().waitForEvent("page");
  await first.press("Open in separate window");
  const window = await opened;
  await plays(window, "Estuary", 2);
  const video = window.locator("video");
  expect(await video.evaluate(loudness)).toBe(0.25);
  await window.keyboard.press("Space");
  expect(await video.evaluate(isPaused)).toBe(true);
  const place = await video.evaluate((film: HTMLVideoElement) => film.currentTime);
  expect(await accessibilityFaults(window)).toEqual([]);
  await window.close();
  await first.page.locator("video:focus").waitFor(); // it has the keyboard, as its button had
  expect(await accessibilityFaults(first.page)).toEqual([]);
  await first.press("Play: Harbour"); // another one, and its place is kept
  await plays(first.page, "Harbour");
  expect(await first.page.locator("video").evaluate(loudness)).toBe(0.25);
  await first.press("Calendar");
  await first.press("Video");
  const { y, height } = (await first.page.locator("video").boundingBox())!;
  expect(y + height).toBeLessThan(await first.page.evaluate(() => innerHeight));
  await first.end();
  expect((film as Film).position).toBeGreaterThanOrEqual(place);

  const second = await open("Video");
  await second.press("Browse server library");
  await second.press("Play: Estuary");
  await plays(second.page, "Estuary", place);
});

test("a playlist that comes late leaves the keyboard to somebody who writes by then", async () => {
  const { folder, open } = await computer();
  const server = await trustedServer(folder);
  server.media.addPlaylist("video", "Sunday", [server.media.addFilm({ title: "Estuary" })]);
  const { page, press } = await open("Video");
  await pairInWindow(page, server);
  await press("Browse server library");
  await page.getByLabel("Server playlist").selectOption("Sunday");
  const on = "GET /api/native/zezavav/video/catalog";
  server.inject({ kind: "slow body", on, bytesPerSecond: 300 });
  await press("Play playlist");
  const search = page.getByLabel("Search server videos");
  await search.focus();
  await plays(page, "Estuary");
  await search.and(page.locator(":focus")).waitFor({ timeout: 1_000 });
});
