// Photos in the window, folders with thousands of them, and the template gallery. Thumbnails
// need a display, an installed browser and ImageMagick.

import { linkSync, mkdirSync, readdirSync, rmSync, statSync } from "node:fs";
import path from "node:path";
import sharp from "sharp";
import type { Tamwick } from "../../src/core/bridge/tamwick";
import { renderPhoto } from "../../src/core/app/render-photo";
import type { ContentRow } from "../../src/core/model/content";
import { DocumentStore } from "../../src/core/store/document-store";
import { fakeFormats } from "../../src/core/store/testing/fake-formats";
import { ContentLibrary } from "../../src/services/content/content-library";
import { TemplateLibrary } from "../../src/services/templates/template-library";
import { pictures } from "../../src/shell/pictures";
import { openApplication, scratchFolder } from "../../src/testing/open-application";
import { workbookFiles } from "../../src/workbook/files/workbook-files";
import type { WorksheetCell } from "../../src/workbook/model/workbook-model";
import { commandTime, printFigure, timed } from "./lib/figures";
import { needProgram, needWindow } from "./lib/needs";
import { amount } from "../lib/trial";

declare const window: { tamwick: Tamwick };

const longestBlockAllowed = 100; // ms

/**
 * Source of the photos for the whole run: `fill` links to whatever lies in here, so it has to be
 * filled before the first measurement and hold nothing but photos whenever `fill` is called.
 */
const originals = scratchFolder();
await makePhotos(originals, { quality: 90, blur: 1 });
await measureLastPage();
await measureImport();
await measureGallery();
// The measurements above need neither a window nor ImageMagick, so they come before these two
// checks.
needWindow();
needProgram("ImageMagick", "convert");
await measureThumbnails();
process.exit();

/** 12 megapixels each, with the noise of a real sensor. */
async function makePhotos(folder: string, { quality, blur }: { quality: number; blur: number }) {
  // An even colour would shrink to almost nothing as a JPEG. Noise keeps the files large, and less
  // blur with a higher quality makes them larger still, as for the import.
  const noise = { type: "gaussian", mean: 128, sigma: 20 } as const;
  for (let i = 0; i < amount(10); i += 1) {
    const size = { width: amount(4000, 400), height: amount(3000, 300) };
    const create = { ...size, channels: 3, background: "#369", noise } as const;
    const photo = sharp({ create }).blur(blur).jpeg({ quality });
    await photo.toFile(path.join(folder, `${i}.jpg`));
  }
}

/** So many names for the same few photos. */
function fill(folder: string, count: number) {
  mkdirSync(folder, { recursive: true });
  const files = readdirSync(originals);
  // Hard links take no space for further copies, but both folders must be on one file system. The
  // names repeat the originals in turn: with ten of them, IMG_23 is another name for the one at
  // index 3.
  for (let i = 0; i < count; i += 1)
    linkSync(path.join(originals, files[i % files.length]!), path.join(folder, `IMG_${i}.jpg`));
}

function photosIn(workspace: string): ContentLibrary {
  // Requests to the online library fail at once, so no figure can depend on a network.
  const connection = { generation: 1, libraryRequest: () => Promise.reject(new Error("offline")) };
  return new ContentLibrary(connection, {
    workspace,
    renderPhoto: (bytes, width) => renderPhoto(pictures, bytes, width),
    validatePhoto: (bytes) => pictures.size(bytes),
    // Hands the path back as it came, so the import is measured without any further work at this
    // step.
    commitCopy: (path) => ({ path }),
  });
}

async function measureLastPage() {
  const workspace = scratchFolder();
  const folder = path.join(workspace, "Photos");
  // Both numbers are above the offset of 9,900 asked for below: even 9,901 files leave one photo
  // for the last page.
  fill(folder, amount(10_000, 9_901));
  const photos = photosIn(workspace);
  const figure = await timed(() => photos.localPhotos({ offset: 9_900 }));
  const times = 20; // beside which the start of Python counts little
  const script = `import os, sys
for i in range(${times}): sorted((e.name, e.stat().st_size) for e in os.scandir(sys.argv[1]))`;
  // One process repeats the listing 20 times and the total is divided by 20. If Python took 40 ms
  // to start, only 2 ms of that would end up in the comparison.
  const comparison = commandTime("python3", ["-c", script, folder]) / times;
  printFigure("the last page of 10,000 photos, beside Python", { ...figure, comparison, mark: 3 });
}

async function measureImport() {
  const workspace = scratchFolder();
  const camera = scratchFolder();
  // Photos of their own, since these are sharper and less compressed than the originals.
  await makePhotos(camera, { quality: 97, blur: 0.5 });
  const files = readdirSync(camera).map((name) => path.join(camera, name));
  const size = files.reduce((size, file) => size + statSync(file).size, 0) / 2 ** 20;
  const { time, longestBlock } = await timed(() => photosIn(workspace).importPhotos(files), 3);
  // Only the longest block is judged, against 100 ms. The whole time of the import depends on the
  // size of the photos and is merely named in the title.
  const block = { time: longestBlock, comparison: longestBlockAllowed, mark: 1 };
  printFigure(
    `the longest block in ${time.toFixed(0)} ms of importing ${size.toFixed(0)} MiB`,
    block,
  );
}

async function measureGallery() {
  const workspace = scratchFolder();
  const store = new DocumentStore(path.join(workspace, "data"), workspace, {
    ...fakeFormats,
    workbook: workbookFiles,
  });
  // A new library for every save, and another for the gallery, so that nothing an instance may
  // remember from saving can shorten the first visit.
  const open = () => new TemplateLibrary(workspace, (model) => store.validateModel(model));
  const cells: Record<string, WorksheetCell> = {};
  // A cell takes about 64 bytes as JSON, so 18,000 of them make roughly 1.1 MiB for each template.
  for (let row = 1; row <= amount(18_000); row += 1)
    cells[`A${row}`] = { value: `Item ${row} of this long list`, type: "text" };
  const model = { kind: "workbook" as const, sheets: [{ name: "Long", cells }] };
  for (let i = 0; i < amount(200); i += 1) await open().save(`List ${i}`, model);
  const gallery = open();
  // Order matters here: this has to be the first call of `list` on this object, and the next line
  // measures the same object again. With a mark of 1/20, a first visit of 2,000 ms allows 100 ms
  // for a later one.
  const first = await timed(() => gallery.list(), 1);
  const second = await timed(() => gallery.list());
  const figure = { ...second, comparison: first.time, mark: 1 / 20 };
  printFigure("the gallery with 200 templates of 1 MiB, beside its first visit", figure);
  const block = { time: first.longestBlock, comparison: longestBlockAllowed, mark: 1 };
  printFigure("the longest block in that first visit", block);
}

async function measureThumbnails() {
  const profile = scratchFolder();
  fill(path.join(profile, "Tamwick/Photos"), 100);
  const { page, end } = await openApplication(profile);
  // The function runs inside the page, where nothing of this module exists. It can use only what
  // the page offers and returns a plain number.
  const time = await page.evaluate(async () => {
    const { rows } = (await window.tamwick.request("photosLocal")) as { rows: ContentRow[] };
    const shown: Promise<void>[] = [];
    const start = performance.now();
    async function draw() {
      // Four of these loops share one list. Taking a row and testing it happen without a pause in
      // between, so no row is drawn twice, and each loop ends when the list is empty.
      for (let row = rows.pop(); row; row = rows.pop()) {
        const { url } = await window.tamwick.request("photoThumbnail", { key: row.key });
        const picture = new Image();
        // Only the path is kept, so the picture is loaded from the page's own origin.
        picture.src = new URL(url).pathname;
        // Collected instead of awaited: the loop asks for its next thumbnail while this picture is
        // still being decoded.
        shown.push(picture.decode());
      }
    }
    await Promise.all([draw(), draw(), draw(), draw()]);
    // Has to follow the loops, since the list of pictures is complete only when all four have
    // ended. A picture that can't be decoded rejects here and ends the measurement.
    await Promise.all(shown);
    return performance.now() - start;
  });
  await end();
  const small = path.join(originals, "small.png");
  const convert = ["-thumbnail", "320x320", small];
  // One conversion stands for all and is multiplied by 100, the number of photos in the window. It
  // starts after the application has ended, so the two don't compete.
  const comparison = 100 * commandTime("convert", [path.join(originals, "0.jpg"), ...convert]);
  rmSync(small);
  printFigure("thumbnails for 100 photos of 12 megapixels, beside one by one", {
    time,
    comparison,
    mark: 1 / 10,
  });
}
