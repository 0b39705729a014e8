import {
  linkSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  statSync,
  symlinkSync,
  truncateSync,
  utimesSync,
  writeFileSync,
} from "node:fs";
import path from "node:path";
import sharp from "sharp";
import { expect, test } from "vitest";
import { renderPhoto } from "../../core/app/render-photo";
import { scratchFolder } from "../../core/files/testing/scratch-folder";
import type { LibraryRequest } from "../../core/services/workspace";
import { pictures } from "../../shell/pictures";
import type { StoredFile } from "../../testing/server/stored-files";
import { pairedTransport } from "../testing/paired-transport";
import { ContentLibrary } from "./content-library";
import { photoLimits } from "./photo-header";
import { validateNativeRaster } from "../../documents/model/pictures/native-raster";

const MiB = 1024 * 1024;
const painted = sharp({ create: { width: 60, height: 40, channels: 3, background: "#369" } });
const png = await painted.clone().png().toBuffer();
/** Its pixels lie on their side. */
const phonePhoto = await painted.clone().withMetadata({ orientation: 6 }).jpeg().toBuffer();

/** The library of a computer with a Photos folder, without a server unless one is given. */
function contentLibrary(
  request: (path: string, options?: LibraryRequest) => Promise<Response> = () =>
    Promise.reject(new Error("offline")),
) {
  const workspace = path.join(scratchFolder(), "workspace");
  const folder = path.join(workspace, "Photos");
  mkdirSync(folder, { recursive: true });
  const connection = { generation: 1, libraryRequest: request };
  let drawn = 0;
  const library = new ContentLibrary(connection, {
    workspace,
    renderPhoto: (bytes, width) => {
      drawn += 1;
      return renderPhoto(pictures, bytes, width);
    },
    validatePhoto: (bytes) => validateNativeRaster(bytes, photoLimits, pictures.size),
    commitCopy(path, bytes) {
      writeFileSync(path, bytes);
      return { path };
    },
  });
  const answer = (address: string, method = "GET") =>
    library.response({ address, method, headers: new Map(), signal: new AbortController().signal });
  const add = (name: string, bytes: Uint8Array | string) =>
    writeFileSync(path.join(folder, name), bytes);
  return { library, connection, workspace, folder, add, answer, drawn: () => drawn };
}

async function withServer() {
  const { server, transport } = await pairedTransport();
  const content = contentLibrary((path, options) => transport.request(path, options));
  const save = (name: string, bytes: Uint8Array): StoredFile =>
    server.files.save(`Holiday/${name}`, bytes);
  return { ...content, server, save };
}

test("the Photos folder is listed in pages, by name, without what is no photo", async () => {
  const { library, folder, add } = contentLibrary();
  add("IMG_1.jpg", phonePhoto);
  for (let i = 2; i <= 250; i += 1)
    linkSync(path.join(folder, "IMG_1.jpg"), path.join(folder, `IMG_${i}.JPG`));
  symlinkSync("IMG_1.jpg", path.join(folder, "A link.jpg"));
  add("Notes.txt", "words");
  add("Huge.png", "");
  truncateSync(path.join(folder, "Huge.png"), 20 * MiB + 1);

  const pages = [];
  for (let offset = 0, more = true; more;) {
    const page = await library.localPhotos({ offset });
    pages.push([page.rows[0]!.name, page.rows.length]);
    ({ more, nextOffset: offset } = page);
  }
  expect(pages).toEqual([
    ["IMG_1.jpg", 100],
    ["IMG_101.JPG", 100],
    ["IMG_201.JPG", 50],
  ]);
  await expect(library.localPhotos({ offset: -1 })).rejects.toThrow("valid Photos page");
});

test("every photo that was listed opens, however many there are", async () => {
  const { library, folder, add } = contentLibrary();
  add("IMG_1.jpg", phonePhoto);
  for (let i = 2; i <= 2_200; i += 1)
    linkSync(path.join(folder, "IMG_1.jpg"), path.join(folder, `IMG_${i}.jpg`));
  const [first] = (await library.localPhotos()).rows;
  for (let offset = 100, more = true; more;)
    ({ more, nextOffset: offset } = await library.localPhotos({ offset }));
  expect(await library.photo(first!.key)).toMatchObject({ name: "IMG_1.jpg" });
  expect(await library.thumbnail(first!.key)).toHaveProperty("url");
});

test("a photo is shown upright, and saved as it was", async () => {
  const { library, workspace, folder, add, answer, drawn } = contentLibrary();
  add("Pier.jpg", phonePhoto);
  const [row] = (await library.localPhotos()).rows;
  const photo = await library.photo(row!.key);
  expect(photo).toMatchObject({ name: "Pier.jpg", width: 40, height: 60, mime: "image/jpeg" });
  const { body, headers } = await answer(photo.url);
  expect(headers).toMatchObject({ "Content-Type": "image/png", "Cache-Control": "no-store" });
  expect(await sharp(body as Uint8Array).metadata()).toMatchObject({ width: 40, height: 60 });
  expect(await answer(photo.url, "HEAD")).toEqual({ status: 200, headers });
  expect(await answer(photo.url, "POST")).toEqual({ status: 405 });
  expect(await answer(`${photo.url}?1`)).toEqual({ status: 404 });

  const target = path.join(workspace, "copy.jpg");
  library.save(library.photoDownload(photo.id), target);
  expect(readFileSync(target)).toEqual(phonePhoto);
  expect(() => library.save(library.photoDownload(photo.id), workspace)).toThrow("regular file");

  // The dialog proposes the photo's own place.
  library.save(library.photoDownload(photo.id), path.join(folder, "Pier.jpg"));
  expect(await library.photo(row!.key)).toMatchObject({ name: "Pier.jpg" });

  // Whoever asks, and however often the list is read meanwhile: one picture is drawn.
  const before = drawn();
  const wishes = [library.thumbnail(row!.key), library.localPhotos(), library.thumbnail(row!.key)];
  const [first, , second] = await Promise.all(wishes);
  expect([first, drawn()]).toEqual([second, before + 1]);
  add("Pier.jpg", png);
  await expect(library.photo(row!.key)).rejects.toThrow("This file changed");
});

test("a photo that another program has turned gets a new picture, whatever its date", async () => {
  const { library, folder, add } = contentLibrary();
  const picture = async () => {
    utimesSync(path.join(folder, "Pier.jpg"), 1, 1);
    const [row] = (await library.localPhotos()).rows;
    return library.thumbnail(row!.key);
  };
  add("Pier.jpg", phonePhoto);
  const before = await picture();
  add("Pier.jpg", await painted.clone().withMetadata({ orientation: 8 }).jpeg().toBuffer());
  expect(await picture()).not.toEqual(before);
});

test("imported photos are named after their content, and replace nothing", async () => {
  const { library, workspace, folder, add } = contentLibrary();
  const camera = path.join(workspace, "camera");
  mkdirSync(camera);
  const file = (name: string, bytes: Uint8Array) => {
    writeFileSync(path.join(camera, name), bytes);
    return path.join(camera, name);
  };
  add("IMG.JPG", "the user's own");
  const files = [file("IMG.jpg", phonePhoto), file("Sea. .jpeg", png)];
  expect((await library.importPhotos(files)).rows).toHaveLength(3);
  expect(readdirSync(folder).sort()).toEqual(["IMG (2).jpg", "IMG.JPG", "Sea.png"]);
  expect(readFileSync(path.join(folder, "IMG.JPG"), "utf8")).toBe("the user's own");
  expect(statSync(path.join(folder, "Sea.png")).nlink).toBe(1);

  const damaged = file("cut.jpg", phonePhoto.subarray(0, 400));
  await expect(library.importPhotos([files[0]!, damaged])).rejects.toThrow("complete supported");
  await expect(library.importPhotos(Array(101).fill(files[0]))).rejects.toThrow("up to 100 photos");
  expect(readdirSync(folder)).toHaveLength(3);
});

test("server photos are fetched once, and gone with their account", async () => {
  const { library, connection, server, save, add, answer } = await withServer();
  const { id } = save("Dunes.jpg", phonePhoto);
  add("Home.png", png);
  const [local] = (await library.localPhotos()).rows;
  const [row] = (await library.browse("photos", { q: "dune" })).rows;
  expect(row).toMatchObject({ key: `documents:${id}`, name: "Dunes.jpg", size: phonePhoto.length });
  const [thumbnail, photo] = await Promise.all([
    library.thumbnail(row!.key),
    library.photo(row!.key),
  ]);
  const route = "GET /api/native/zezavav/zezavav-content/documents/:id/file";
  expect(server.requests(route)).toHaveLength(1);
  const kept = [await library.thumbnail(local!.key), await library.photo(local!.key)];
  const copy = library.photoDownload(photo.id);

  connection.generation += 1;
  for (const { url } of [thumbnail, photo]) expect(await answer(url)).toEqual({ status: 404 });
  for (const { url } of kept) expect(await answer(url)).toMatchObject({ status: 200 });
  await expect(library.photo(row!.key)).rejects.toThrow("Refresh the Photos library.");
  expect(() => library.save(copy, "/nowhere")).toThrow("The connected account changed.");
});

test("what comes for an account that has left is given to nobody", async () => {
  const { library, connection, server, save, add } = await withServer();
  save("Dunes.jpg", phonePhoto);
  add("Home.png", png);
  const [local] = (await library.localPhotos()).rows;
  const [row] = (await library.browse("photos", {})).rows;
  const onRequest = (on: string) =>
    server.inject({ kind: "meanwhile", on, run: () => (connection.generation += 1) });
  onRequest("GET /api/native/zezavav/zezavav-content/documents/:id/file");
  const opened = [library.photo(row!.key), library.photo(local!.key)];
  await expect(opened[0]).rejects.toThrow("The connected account changed.");
  expect(await opened[1]).toMatchObject({ name: "Home.png" });
  onRequest("GET /api/native/zezavav/zezavav-content");
  await expect(library.browse("photos", {})).rejects.toThrow("The connected account changed.");
});

test("a server file is saved whole, or not at all", async () => {
  const { library, server, save } = await withServer();
  save("Letter: draft?.txt", Buffer.from("Dear Ada"));
  const folders = (await library.browse("files", {})).folders!;
  const inHoliday = { folder: folders.find(({ name }) => name === "Holiday")!.id };
  const listed = async () => (await library.browse("files", inHoliday)).rows[0]!.key;
  const key = await listed();
  const { bytes, name } = await library.download(key);
  expect([Buffer.from(bytes).toString(), name]).toEqual(["Dear Ada", "Letter_ draft_.txt"]);

  const on = "GET /api/native/zezavav/zezavav-content/documents/:id/file";
  server.inject({ kind: "long body", extra: 20 * MiB, on });
  await expect(library.download(key)).rejects.toThrow("larger than 20 MiB");
  server.inject({ kind: "long body", extra: 1, on });
  await expect(library.download(key)).rejects.toThrow("The download was incomplete.");
  save("Letter: draft?.txt", Buffer.from("Dear Ben"));
  await expect(library.download(key)).rejects.toThrow("This file changed.");
  expect(Buffer.from((await library.download(await listed())).bytes).toString()).toBe("Dear Ben");
});

test("odd rows of the server hide no other, and the next page follows them", async () => {
  const { library, server, save } = await withServer();
  save("Pier.png", png);
  server.inject({
    kind: "odd answer",
    on: "GET /api/native/zezavav/zezavav-content",
    change(page) {
      const { items } = page as { items: object[] };
      const folders = [null, { id: "../a", name: "Away" }, { id: "a", name: "N".repeat(301) }];
      const long = { ...items[0], id: "long", name: `${"S".repeat(400)}.png` };
      return { items: [items[0], { name: "No id.png" }, long], folders, more: true };
    },
  });
  const { rows, folders, nextOffset } = await library.browse("photos", {});
  expect(rows.map(({ name }) => name.length)).toEqual(["Pier.png".length, 300]);
  expect(folders).toEqual([{ id: "a", name: "N".repeat(300) }]);
  expect(nextOffset).toBe(3);
});

test("what the window shows can be opened, in whatever order answers arrive", async () => {
  const { library, server } = await withServer();
  for (const folder of ["A", "B"]) server.files.save(`${folder}/${folder}.txt`, folder);
  const { folders } = await library.browse("files", {});
  server.inject({ kind: "late answer", by: 200, on: "GET /api/native/zezavav/zezavav-content" });
  const slow = library.browse("files", { folder: folders![0]!.id });
  const { rows } = await library.browse("files", { folder: folders![1]!.id });
  await slow;
  expect(await library.download(rows[0]!.key)).toMatchObject({ name: "B.txt" });
});
