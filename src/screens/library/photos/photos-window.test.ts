// Photos, server files and templates in the real window, as people use them.

import { linkSync, mkdirSync, readFileSync, writeFileSync } from "node:fs";
import path from "node:path";
import type { Page } from "playwright-core";
import sharp from "sharp";
import { expect, test } from "vitest";
import { accessibilityFaults } from "../../../testing/accessibility-faults";
import { untilItWorks } from "../../../testing/open-application";
import { pairInWindow } from "../../../testing/pair-in-window";
import { press, trustedServer, userComputer } from "../../../testing/user-computer";

/** From a phone: its pixels lie on their side. */
const phonePhoto = await sharp({
  create: { width: 600, height: 400, channels: 3, background: "#369" },
})
  .withMetadata({ orientation: 6 })
  .jpeg()
  .toBuffer();

async function computer() {
  const { folder, profile, choose, open } = await userComputer();
  const photos = path.join(profile, "Tamwick/Photos");
  // Made before the application is opened, so that tests can put photos in place first.
  mkdirSync(photos, { recursive: true });
  return {
    folder,
    photos,
    choose,
    async open(section: string, ...args: string[]) {
      const { page } = await open(...args);
      // An empty section leaves the window as it came up, for tests of what it shows by itself.
      if (section) await press(page, section);
      return { page, press: (name: string) => press(page, name) };
    },
  };
}

/** Waits until every tile in sight shows its picture. */
function showsPictures(page: Page, tiles: number) {
  return untilItWorks(async () => {
    // The function runs inside the page, and only plain data comes back from it, so each tile is
    // reduced to true or false.
    const shown = await page.evaluate(() => {
      const tiles = [...document.querySelectorAll(".photo-card")].filter((tile) => {
        const { bottom, top } = tile.getBoundingClientRect();
        // A tile counts as soon as a part of it is within the height of the window. Those further
        // away may rightly have no picture yet.
        return bottom > 0 && top < innerHeight;
      });
      // `naturalWidth` is 0 until the image is decoded, and a tile without an image gives
      // undefined. Both become false.
      return tiles.map((tile) => !!tile.querySelector("img")?.naturalWidth);
    });
    // Without a least number an empty grid would pass, as it contains no false either.
    expect(shown.length).toBeGreaterThanOrEqual(tiles);
    expect(shown).not.toContain(false);
  });
}

/** Waits until this photo is the one that is looked at, so much wider than high in percent. */
const looksAt = (page: Page, photo: string) =>
  expect
    .poll(() =>
      page.evaluate(() => {
        const picture = document.querySelector<HTMLImageElement>(".photo-stage img");
        if (!picture?.naturalWidth) return "not shown yet";
        // The bounding box includes the CSS rotation, so the ratio tells whether the photo was
        // really turned: 400 by 600 gives 67, after a quarter turn 150.
        const { width, height } = picture.getBoundingClientRect();
        return `${picture.alt} ${Math.round((100 * width) / height)}`;
      }),
    )
    .toBe(photo);

test("a folder of photos is scrolled, looked through with the keyboard and added to", async () => {
  const { folder, photos, choose, open } = await computer();
  const camera = path.join(folder, "Camera.jpg");
  writeFileSync(camera, phonePhoto);
  // Hard links give 150 names to the data of one file, which is much quicker than writing 150
  // copies.
  for (let i = 1; i <= 150; i += 1) linkSync(camera, path.join(photos, `IMG_${i}.jpg`));
  const { page, press } = await open("Photos");
  // The first page does not reach the last photos, so the tile of IMG_150 exists only after this.
  await press("Load more");
  await page.getByLabel("Open IMG_150.jpg").scrollIntoViewIfNeeded();
  await showsPictures(page, 5);
  // A trial click runs Playwright's checks without clicking. It fails if another element would
  // receive the click.
  await page.getByLabel("Refresh photos").click({ trial: true }); // no photo lies above it
  await page.getByLabel("Open IMG_1.jpg").scrollIntoViewIfNeeded();
  await showsPictures(page, 5);
  expect(await accessibilityFaults(page)).toEqual([]);

  await page.getByLabel("Open IMG_2.jpg").focus();
  await page.keyboard.press("Enter");
  await looksAt(page, "IMG_2.jpg 67"); // upright: two to three
  // From the second photo the first step leads to IMG_1 and the next one round to the end of the
  // list. That is IMG_150 only because all pages are loaded.
  await page.keyboard.press("ArrowLeft");
  await page.keyboard.press("ArrowLeft");
  await looksAt(page, "IMG_150.jpg 67");
  await press("Rotate photo clockwise");
  await looksAt(page, "IMG_150.jpg 150");
  expect(await accessibilityFaults(page)).toEqual([]);
  const copy = path.join(folder, "Copy.jpg");
  // The path is chosen before the button that needs it is pressed. The import below does the same.
  choose(copy);
  await press("Save original copy");
  await page.getByText(`Photo saved: ${copy}`).first().waitFor();
  // Compared byte by byte after the view was turned: the copy must be the stored file, with its
  // orientation mark and without the rotation.
  expect(readFileSync(copy)).toEqual(phonePhoto);
  // Closes the viewer, as the import button lies in the library behind it.
  await page.keyboard.press("Escape");

  choose(camera);
  await press("Import photos");
  await page.getByLabel("Open Camera.jpg").waitFor();
});

test("photos and files of the server are searched, paged and saved", async () => {
  const { folder, choose, open } = await computer();
  const server = await trustedServer(folder);
  // With two files to a page, three photos need a second page.
  server.files.libraryFilesPerPage = 2;
  for (const name of ["Dunes", "Pier", "Sea"]) server.files.save(`Trip/${name}.jpg`, phonePhoto);
  server.files.save("Trip/Days/Monday.txt", "Rain");

  const { page, press } = await open("Photos");
  await press("Server library");
  // The server source can be picked before there is a connection. It then offers pairing, and the
  // photos follow without choosing the source again.
  await page.getByText("Pair this computer").waitFor();
  await pairInWindow(page, server);

  await showsPictures(page, 2);
  // A photo came in front of the others: the second page begins with one that is shown already.
  server.inject({ kind: "changed list", on: "GET /api/native/zezavav/zezavav-content" });
  await press("Load more");
  await showsPictures(page, 3);
  // showsPictures only asks for at least three, so the exact count is what proves that the
  // repeated photo is not drawn twice.
  expect(await page.locator(".photo-card").count()).toBe(3);
  // The spaces check that the search is trimmed.
  await page.getByLabel("Search server photos").fill(" pier ");
  await page.keyboard.press("Enter");
  // Pier was already visible before the search, so only the disappearance of Dunes shows that the
  // new list has arrived.
  await page.getByLabel("Open Dunes.jpg").waitFor({ state: "detached" });
  await press("Open Pier.jpg");
  await looksAt(page, "Pier.jpg 67");
  await page.keyboard.press("Escape");

  await page.getByRole("button", { name: "Files", exact: true }).click();
  await press("Browse your server files");
  const files = page.getByRole("region", { name: "Server files" });
  await files.getByRole("button", { name: "Trip" }).dblclick();
  await files.getByRole("button", { name: "Days" }).dblclick();
  // The path must end with the folder that was opened last, with its parents before it in order.
  expect(await files.getByRole("navigation").innerText()).toMatch(/Files\s+Trip\s+Days$/);
  const copy = path.join(folder, "Monday.txt");
  choose(copy);
  await files.getByRole("button", { name: "Download copy of Monday.txt" }).click();
  // The message comes once the copy is saved. Reading the file earlier could find it missing or
  // incomplete.
  await page.getByText(`Saved a local copy: ${copy}`).waitFor();
  expect(readFileSync(copy, "utf8")).toBe("Rain");
  expect(await accessibilityFaults(page)).toEqual([]);
});

test("a photo that the system hands over opens at once", async () => {
  const { folder, open } = await computer();
  const photo = path.join(folder, "From the desktop.jpg");
  writeFileSync(photo, phonePhoto);
  // No section is pressed, so the photo has to come up from the argument alone.
  const { page } = await open("", "--tamwick-open", photo);
  await looksAt(page, "From the desktop.jpg 67");
});
