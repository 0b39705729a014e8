// Photos, server files and templates in the real window, as people use them.

import { chmodSync, linkSync, mkdirSync, readFileSync, writeFileSync } from "node:fs";
import { createRequire } from "node:module";
import path from "node:path";
import type { Page } from "playwright-core";
import sharp from "sharp";
import { expect, onTestFinished, test } from "vitest";
import { scratchFolder } from "../../../core/files/testing/scratch-folder";
import { provideCredentialStore } from "../../../shell/testing/credential-store";
import { provideDisplay } from "../../../shell/testing/display";
import { openApplication, untilItWorks } from "../../../testing/open-application";
import { serverForTest } from "../../../testing/server/server-for-test";

const checker = readFileSync(createRequire(import.meta.url).resolve("axe-core/axe.min.js"), "utf8");

/** From a phone: its pixels lie on their side. */
const phonePhoto = await sharp({
  create: { width: 600, height: 400, channels: 3, background: "#369" },
})
  .withMetadata({ orientation: 6 })
  .jpeg()
  .toBuffer();

async function computer() {
  const display = await provideDisplay();
  onTestFinished(display.end);
  const folder = scratchFolder();
  const profile = path.join(folder, "profile");
  const tools = path.join(profile, "tools");
  const photos = path.join(profile, "Tamwick/Photos");
  for (const each of [tools, photos]) mkdirSync(each, { recursive: true });
  return {
    folder,
    photos,
    /** What the user chooses in the system's dialog. */
    choose(...files: string[]) {
      writeFileSync(path.join(tools, "zenity"), `#!/bin/sh\necho "${files.join("//")}"\n`);
      chmodSync(path.join(tools, "zenity"), 0o755);
    },
    async open(section: string, ...args: string[]) {
      const application = await openApplication(profile, ...args);
      onTestFinished(application.end);
      const { page } = application;
      if (section) await page.getByRole("button", { name: section, exact: true }).click();
      return { page, press: (name: string) => page.getByRole("button", { name }).first().click() };
    },
  };
}

async function faults(page: Page) {
  return (await page.evaluate(`${checker}; axe.run().then(({ violations }) =>
    violations.map(({ id, nodes }) => id + ": " + nodes.map(({ target }) => target).join(", ")))`)) as string[];
}

/** Waits until every tile in sight shows its picture. */
function showsPictures(page: Page, tiles: number) {
  return untilItWorks(async () => {
    const shown = await page.evaluate(() => {
      const tiles = [...document.querySelectorAll(".photo-card")].filter((tile) => {
        const { bottom, top } = tile.getBoundingClientRect();
        return bottom > 0 && top < innerHeight;
      });
      return tiles.map((tile) => !!tile.querySelector("img")?.naturalWidth);
    });
    expect(shown.length).toBeGreaterThanOrEqual(tiles);
    expect(shown).not.toContain(false);
  });
}

const lookedAt = (page: Page) =>
  untilItWorks(() =>
    page.evaluate(() => {
      const picture = document.querySelector<HTMLImageElement>(".photo-stage img")!;
      if (!picture.naturalWidth) throw new Error("not shown yet");
      const { width, height } = picture.getBoundingClientRect();
      return `${picture.alt} ${Math.round((100 * width) / height)}`;
    }),
  );

test("a folder of photos is scrolled, looked through with the keyboard and added to", async () => {
  const { folder, photos, choose, open } = await computer();
  const camera = path.join(folder, "Camera.jpg");
  writeFileSync(camera, phonePhoto);
  for (let i = 1; i <= 150; i += 1) linkSync(camera, path.join(photos, `IMG_${i}.jpg`));
  const { page, press } = await open("Photos");
  await press("Load more");
  await page.getByLabel("Open IMG_150.jpg").scrollIntoViewIfNeeded();
  await showsPictures(page, 5);
  await page.getByLabel("Open IMG_1.jpg").scrollIntoViewIfNeeded();
  await showsPictures(page, 5);
  expect(await faults(page)).toEqual([]);

  await page.getByLabel("Open IMG_2.jpg").focus();
  await page.keyboard.press("Enter");
  expect(await lookedAt(page)).toBe("IMG_2.jpg 67"); // upright: two to three
  await page.keyboard.press("ArrowLeft");
  await page.keyboard.press("ArrowLeft");
  expect(await lookedAt(page)).toBe("IMG_150.jpg 67");
  await press("Rotate photo clockwise");
  expect(await lookedAt(page)).toBe("IMG_150.jpg 150");
  expect(await faults(page)).toEqual([]);
  const copy = path.join(folder, "Copy.jpg");
  choose(copy);
  await press("Save original copy");
  await page.getByText(`Photo saved: ${copy}`).first().waitFor();
  expect(readFileSync(copy)).toEqual(phonePhoto);
  await page.keyboard.press("Escape");

  choose(camera);
  await press("Import photos");
  await page.getByLabel("Open Camera.jpg").waitFor();
});

test("photos and files of the server are searched, paged and saved", async () => {
  const { folder, choose, open } = await computer();
  const store = await provideCredentialStore(path.join(folder, "store"));
  onTestFinished(store.end);
  const server = await serverForTest();
  server.files.libraryFilesPerPage = 2;
  for (const name of ["Dunes", "Pier", "Sea"]) server.files.save(`Trip/${name}.jpg`, phonePhoto);
  server.files.save("Trip/Days/Monday.txt", "Rain");
  process.env.NODE_EXTRA_CA_CERTS = server.certificateFile;
  onTestFinished(() => void delete process.env.NODE_EXTRA_CA_CERTS);

  const { page, press } = await open("Photos");
  await press("Server library");
  await page.getByText("Pair this computer").waitFor();
  await press("Settings & connection");
  const dialog = page.getByRole("dialog");
  await dialog.getByLabel("Trusted HTTPS server address").fill(server.origin);
  await dialog.getByLabel("Automatic sync").selectOption("Any network");
  await dialog.getByLabel("One-use pairing code").fill(server.pairing.code());
  await dialog.getByRole("button", { name: "Pair and enable sync" }).click();
  await dialog.getByText("Access: Tamwick Zezavav").first().waitFor();
  await page.keyboard.press("Escape");

  await showsPictures(page, 2);
  // A photo came in front of the others: the second page begins with one that is shown already.
  server.inject({ kind: "changed list", on: "GET /api/native/zezavav/zezavav-content" });
  await press("Load more");
  await showsPictures(page, 3);
  expect(await page.locator(".photo-card").count()).toBe(3);
  await page.getByLabel("Search server photos").fill(" pier ");
  await page.keyboard.press("Enter");
  await page.getByLabel("Open Dunes.jpg").waitFor({ state: "detached" });
  await press("Open Pier.jpg");
  expect(await lookedAt(page)).toBe("Pier.jpg 67");
  await page.keyboard.press("Escape");

  await page.getByRole("button", { name: "Files", exact: true }).click();
  await press("Browse your server files");
  const files = page.getByRole("region", { name: "Server files" });
  await files.getByRole("button", { name: "Trip" }).click();
  await files.getByRole("button", { name: "Days" }).click();
  const copy = path.join(folder, "Monday.txt");
  choose(copy);
  await files.getByRole("button", { name: "Download copy" }).click();
  await page.getByText(`Saved a local copy: ${copy}`).waitFor();
  expect(readFileSync(copy, "utf8")).toBe("Rain");
  expect(await faults(page)).toEqual([]);
});

test("a photo that the system hands over opens at once", async () => {
  const { folder, open } = await computer();
  const photo = path.join(folder, "From the desktop.jpg");
  writeFileSync(photo, phonePhoto);
  const { page } = await open("", "--tamwick-open", photo);
  expect(await lookedAt(page)).toBe("From the desktop.jpg 67");
});
