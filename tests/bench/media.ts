// Films in the window, from the disk and from a server, and the playlists of long streams.
// Needs a display, an installed browser, a credential store and ffmpeg, which makes the films.

import { spawnSync } from "node:child_process";
import { statSync } from "node:fs";
import path from "node:path";
import type { Page } from "playwright-core";
import type { Tamwick } from "../../src/core/bridge/tamwick";
import { LocalMediaLibrary } from "../../src/services/media/local/local-media-library";
import { withAddresses } from "../../src/services/media/server/hls-playlist";
import { StreamAssets } from "../../src/services/media/server/stream-assets";
import { provideCredentialStore } from "../../src/shell/testing/credential-store";
import {
  openApplication,
  openBareBrowser,
  scratchFolder,
} from "../../src/testing/open-application";
import { startServer } from "../../src/testing/server/test-server";
import { printFigure, timed } from "./lib/figures";
import { needProgram, needWindow } from "./lib/needs";

declare const window: { tamwick: Tamwick };

const films = scratchFolder();
const film = path.join(films, "film.mp4"); // 20 Mbit/s
const longFilm = path.join(films, "long.mp4"); // over 2 GiB
const length = 20; // seconds

await measurePlaylists();
needWindow();
needProgram("ffmpeg", "ffmpeg");
makeFilms();
await measureJumps();
await measureServerFilm();
process.exit();

async function measurePlaylists() {
  const origin = "https://home.example";
  const main = "/api/video/hls/film/main.m3u8?ticket=1";
  const rewriting = (segments: number) => {
    const playlist = Array.from({ length: segments }, (_, at) => `#EXTINF:6,\n${at}.ts`).join("\n");
    return (assets: StreamAssets) => withAddresses(playlist, assets.idsIn(main, origin));
  };
  const [short, long] = [rewriting(2_000), rewriting(20_000)];
  const { time: comparison } = await timed(() => short(new StreamAssets()));
  const first = await timed(() => long(new StreamAssets()));
  printFigure("an HLS playlist of 20,000 segments, beside one of 2,000", {
    ...first,
    comparison,
    mark: 15,
  });
  const known = new StreamAssets();
  await long(known);
  const again = await timed(() => long(known));
  printFigure("the same for the second time", { ...again, comparison, mark: 15 });
}

function makeFilms() {
  const ffmpeg = (...options: string[]) =>
    spawnSync("ffmpeg", ["-loglevel", "error", "-y", ...options], { stdio: "inherit" });
  ffmpeg(
    ...["-f", "lavfi", "-i", `testsrc2=size=1920x1080:rate=30:duration=${length}`],
    ...["-f", "lavfi", "-i", `sine=duration=${length}`],
    ...["-c:v", "libx264", "-preset", "ultrafast", "-pix_fmt", "yuv420p", "-g", "60"],
    ...["-b:v", "20M", "-minrate", "20M", "-maxrate", "20M", "-bufsize", "10M"],
    ...["-x264-params", "nal-hrd=cbr", "-c:a", "aac", "-movflags", "+faststart", film],
  );
  const copies = Math.ceil(2 ** 31 / statSync(film).size);
  ffmpeg(
    "-stream_loop",
    `${copies}`,
    "-i",
    film,
    "-c",
    "copy",
    "-movflags",
    "+faststart",
    longFilm,
  );
}

async function measureJumps() {
  const bare = await openBareBrowser(scratchFolder());
  await bare.page.goto(`file://${longFilm}`);
  const comparison = await jumpTime(bare.page);
  await bare.end();

  const profile = scratchFolder();
  const library = new LocalMediaLibrary();
  library.initialize(profile);
  library.add("video", [longFilm, film]);
  const { page, end } = await openApplication(profile);
  await page.getByRole("button", { name: "Video", exact: true }).click();
  await page.getByRole("button", { name: /long\.mp4/ }).click();
  const time = await jumpTime(page);
  printFigure("a jump in a film of 2 GiB, beside the bare browser", { time, comparison, mark: 4 });
  await page.getByRole("button", { name: /film\.mp4/ }).click();
  console.log(`a film of 20 Mbit/s from the disk waits ${await waits(page)} times (mark 0)`);
  await end();
}

/** The median, in ms. */
function jumpTime(page: Page): Promise<number> {
  return page.evaluate(async () => {
    const video = document.querySelector("video")!;
    const next = (event: string) =>
      new Promise((resolve) => video.addEventListener(event, resolve, { once: true }));
    if (video.readyState === 0) await next("loadedmetadata");
    video.pause();
    const times: number[] = [];
    for (let jump = 1; jump <= 25; jump += 1) {
      const start = performance.now();
      video.currentTime = ((jump * 0.618) % 1) * (video.duration - 10);
      await next("seeked");
      times.push(performance.now() - start);
    }
    return times.sort((a, b) => a - b)[12];
  });
}

/** How often a film stops for more, until it ends. */
function waits(page: Page): Promise<number> {
  return page.evaluate(async () => {
    const video = await new Promise<HTMLVideoElement>((resolve) => {
      const look = setInterval(() => {
        const found = document.querySelector("video");
        if (!found || found.paused || found.currentTime === 0 || found.currentTime > 5) return;
        clearInterval(look);
        resolve(found);
      }, 20);
    });
    let count = 0;
    video.addEventListener("waiting", () => (count += 1));
    await new Promise((resolve) => video.addEventListener("ended", resolve, { once: true }));
    return count;
  });
}

async function measureServerFilm() {
  const profile = scratchFolder();
  const store = await provideCredentialStore(path.join(profile, "store"));
  const server = await startServer();
  server.media.addFilm({ title: "Film", duration: length }, { file: film });
  process.env.NODE_EXTRA_CA_CERTS = server.certificateFile;
  const { page, end } = await openApplication(profile);
  await page.evaluate(
    async ({ origin, code }) => {
      await window.tamwick.request("connectionSave", { origin, networkPolicy: "any" });
      await window.tamwick.request("pair", { code });
    },
    { origin: server.origin, code: server.pairing.code() },
  );
  await page.getByRole("button", { name: "Video", exact: true }).click();
  await page.getByRole("button", { name: "Browse server library" }).click();
  await page.getByRole("button", { name: "Play: Film" }).click();
  console.log(`a film of 20 Mbit/s from the server waits ${await waits(page)} times (mark 0)`);
  const sent = server
    .requests("GET /api/video/stream")
    .reduce((total, request) => total + request.sent, 0);
  const factor = (sent / statSync(film).size).toFixed(2);
  console.log(
    `for a film that plays to its end, its bytes leave the server ${factor} × (mark 1.1 ×)`,
  );
  await end();
  await server.close();
  await store.end();
}
