// Photos of this computer and of the user's server, and the server's files: listed, drawn for the
// window and saved as copies. Pages get private addresses of pictures that are kept in memory
// here; no original is ever changed.
//
// What came from the server belongs to one connection, and is gone with it. What comes from this
// disk belongs to nobody's account, and stays.

import type { RenderedPhoto } from "../../core/app/render-photo";
import { entryAt } from "../../core/files/entry-at";
import { readRegularFile } from "../../core/files/read-regular-file";
import type { ContentPage, ContentRow, ContentSearch, PhotoView } from "../../core/model/content";
import { sameValue } from "../../core/model/same-value";
import type { ContentDownload, ContentLibrary as Library } from "../../core/services/content";
import type { AddressAnswer, AddressRequest } from "../../shell/shell";
import { Slots } from "../slots";
import { safeDownloadName } from "./download-name";
import {
  importPhotos,
  listPhotos,
  localItem,
  localKey,
  photosFolder,
  readLocal,
  type LocalItem,
} from "./local-photos";
import { largestFile, photoHeader } from "./photo-header";
import { RecentEntries } from "./recent-entries";
import {
  accountChanged,
  browseServer,
  downloadFile,
  isOffset,
  type ContentConnection,
  type ServerItem,
} from "./server-content";

const MiB = 1024 * 1024;
const thumbnailWidth = 320; // pixels
const largestThumbnail = MiB / 2; // bytes
const mostWaiting = 100; // thumbnails

type ContentItem = ServerItem | LocalItem;

/** What the window lists, each page by page. "selected" is the one photo from elsewhere. */
type ListName = "files" | "photos" | "local" | "selected";

type ContentOptions = {
  workspace: string;
  /** Draws a photo so that it fits into a square of `width` pixels, by default one for the viewer. */
  renderPhoto(bytes: Uint8Array, width?: number): Promise<RenderedPhoto>;
  /** Fails for a photo that can't be decoded. */
  validatePhoto(bytes: Uint8Array): Promise<unknown>;
  /** A file that it replaces becomes an earlier version. */
  commitCopy(target: string, bytes: Uint8Array): { path: string };
};

/** Absent for what comes from this disk. */
type Owner = { generation?: number | undefined };
type OpenPhoto = Owner & { bytes: Uint8Array; original: ContentDownload };
type Thumbnail = Owner & { bytes: Uint8Array; id: string };

export class ContentLibrary implements Library {
  readonly #connection: ContentConnection;
  readonly #options: ContentOptions;
  #generation: number;
  /** The rows of each list since it began anew, by their keys: the window shows all of them. */
  readonly #lists = new Map<ListName, Map<string, ContentItem>>();
  /** The latest question for the beginning of each list. */
  readonly #latest = new Map<ListName, object>();

  /** Of server photos, for thumbnail and viewer alike. */
  readonly #originals = new RecentEntries<ContentDownload>({ most: 8, mostBytes: 32 * MiB });
  readonly #photos = new RecentEntries<OpenPhoto>({ most: 8, mostBytes: 48 * MiB });
  readonly #thumbnails = new RecentEntries<Thumbnail>({ most: 100, mostBytes: 8 * MiB });
  /** What is on its way, by the same keys: nothing is fetched or drawn twice. */
  readonly #downloads = new Map<string, Promise<ContentDownload>>();
  readonly #drawings = new Map<string, Promise<Thumbnail>>();
  readonly #slots = new Slots(2);
  #lastImport: Promise<unknown> = Promise.resolve();

  constructor(connection: ContentConnection, options: ContentOptions) {
    this.#connection = connection;
    this.#options = options;
    this.#generation = connection.generation;
  }

  async browse(kind: "files" | "photos", search: ContentSearch): Promise<ContentPage> {
    this.#forgetOtherAccounts();
    const beginsAnew = this.#ask(kind, search);
    const { items, ...page } = await browseServer(this.#connection, kind, search);
    this.#forgetOtherAccounts();
    const list = this.#list(kind, beginsAnew());
    const rows = items.map((item) => ({
      ...list(`${item.source}:${item.id}`, item),
      mime: item.mime,
    }));
    return { rows, ...page };
  }

  async localPhotos({ offset = 0 }: { offset?: number } = {}): Promise<ContentPage> {
    if (!isOffset(offset)) throw new Error("Choose a valid Photos page.");
    const beginsAnew = this.#ask("local", { offset });
    const { items, more } = await listPhotos(photosFolder(this.#options.workspace), offset);
    const list = this.#list("local", beginsAnew());
    const rows = items.map((item) => list(localKey(item), item));
    return { rows, more, nextOffset: offset + rows.length };
  }

  /** One at a time is remembered. Its content is looked at when it is opened. */
  selectLocalPhoto(file: string): ContentRow {
    const item = localItem(file);
    if (!item) throw new Error("Choose a regular PNG or JPEG photo up to 20 MiB.");
    return this.#list("selected", true)(`selected:${crypto.randomUUID()}`, item);
  }

  async importPhotos(files: string[]): Promise<ContentPage> {
    const { workspace, validatePhoto } = this.#options;
    const done = this.#lastImport.then(() =>
      importPhotos(photosFolder(workspace), files, validatePhoto),
    );
    this.#lastImport = done.catch(() => {}); // its caller hears of it
    await done;
    return this.localPhotos();
  }

  async photo(key: string): Promise<PhotoView> {
    const item = this.#listed(key);
    const original = await this.#original(key, item);
    const { mime } = photoHeader(original.bytes);
    const { bytes, size } = await this.#options.renderPhoto(original.bytes);
    this.#assertListed(key, item);
    const id = crypto.randomUUID();
    this.#photos.add(id, { bytes, original, generation: original.generation });
    return { id, name: item.name, ...size, mime, url: `tamwick://zezavav/photo/${id}` };
  }

  async thumbnail(key: string): Promise<{ url: string }> {
    const item = this.#listed(key);
    const version = versionOf(key, item);
    const known = this.#thumbnails.use(version);
    const { id } = known ?? (await once(this.#drawings, version, () => this.#draw(key, item)));
    return { url: `tamwick://zezavav/thumbnail/${id}` };
  }

  async download(key: string): Promise<ContentDownload> {
    this.#forgetOtherAccounts();
    const item = this.#find(key);
    if (!item || !isServers(item))
      throw new Error("Refresh the library before downloading this file.");
    const bytes = await downloadFile(this.#connection, item);
    return { bytes, name: safeDownloadName(item.name), generation: item.generation };
  }

  photoDownload(id: string): ContentDownload {
    this.#forgetOtherAccounts();
    const photo = this.#photos.find(id);
    if (!photo) throw new Error("Open this photo again before saving it.");
    return photo.original;
  }

  save({ bytes, generation }: ContentDownload, target: string): { path: string } {
    if (!this.#isCurrent({ generation }))
      throw new Error("The connected account changed. Download the file again.");
    const found = entryAt(target);
    if (found?.isFile() === false) throw new Error("Choose a regular file destination.");
    // A photo that is saved in its own place stays the file that the window lists.
    const isThere =
      found?.size === bytes.length &&
      readRegularFile(target, { maxBytes: largestFile }).equals(bytes);
    if (!isThere) this.#options.commitCopy(target, bytes);
    return { path: target };
  }

  /** Answers "/photo/" and "/thumbnail/" with the id of a picture. */
  async response({ address, method }: AddressRequest): Promise<AddressAnswer> {
    this.#forgetOtherAccounts();
    const [, kind, id = ""] =
      /^tamwick:\/\/zezavav\/(photo|thumbnail)\/([0-9a-f-]{36})$/.exec(address) ?? [];
    const picture =
      kind === "photo" ? this.#photos.find(id) : this.#thumbnails.findWhere((one) => one.id === id);
    if (!picture) return { status: 404 };
    if (method !== "GET" && method !== "HEAD") return { status: 405 };
    return {
      status: 200,
      headers: {
        "Content-Type": "image/png",
        "Cache-Control": "no-store",
        "X-Content-Type-Options": "nosniff",
      },
      ...(method === "GET" && { body: picture.bytes }),
    };
  }

  async #draw(key: string, item: ContentItem): Promise<Thumbnail> {
    if (this.#slots.waiting >= mostWaiting)
      throw new Error("Wait for the current Photos page to finish loading.");
    return this.#slots.run(async () => {
      this.#assertListed(key, item);
      const original = await this.#original(key, item);
      photoHeader(original.bytes);
      const { bytes } = await this.#options.renderPhoto(original.bytes, thumbnailWidth);
      this.#assertListed(key, item);
      if (bytes.length > largestThumbnail) throw new Error("This photo thumbnail is too large.");
      const thumbnail = { id: crypto.randomUUID(), bytes, generation: original.generation };
      this.#thumbnails.add(versionOf(key, item), thumbnail);
      return thumbnail;
    });
  }

  async #original(key: string, item: ContentItem): Promise<ContentDownload> {
    if (!isServers(item)) {
      return { bytes: readLocal(item), name: safeDownloadName(item.name) };
    }
    const version = versionOf(key, item);
    const fetched = async () => {
      const original = await this.download(key);
      photoHeader(original.bytes);
      this.#originals.add(version, original);
      return original;
    };
    return this.#originals.use(version) ?? once(this.#downloads, version, fetched);
  }

  /**
   * The first page takes the place of all that was listed, unless another one was asked for since:
   * the window shows the answer to its latest question, in whatever order they arrive.
   */
  #ask(name: ListName, { offset = 0 }: { offset?: number | undefined }): () => boolean {
    if (offset > 0) return () => false;
    const question = {};
    this.#latest.set(name, question);
    return () => this.#latest.get(name) === question;
  }

  /**
   * Gives what adds a row to a list. A row that is listed again stays what it was, with all that is
   * under way for it.
   */
  #list(name: ListName, beginsAnew: boolean): (key: string, item: ContentItem) => ContentRow {
    const before = this.#lists.get(name) ?? new Map<string, ContentItem>();
    const rows = beginsAnew ? new Map<string, ContentItem>() : before;
    this.#lists.set(name, rows);
    return (key, item) => {
      const known = before.get(key);
      rows.set(key, known && sameValue(known, item) ? known : item);
      return { key, name: item.name, size: item.size };
    };
  }

  #find(key: string): ContentItem | undefined {
    for (const rows of this.#lists.values()) if (rows.has(key)) return rows.get(key);
    return undefined;
  }

  #listed(key: string): ContentItem {
    this.#forgetOtherAccounts();
    const item = this.#find(key);
    if (!item) throw new Error("Refresh the Photos library.");
    return item;
  }

  /** After every wait: meanwhile the account may be another one, or the photo. */
  #assertListed(key: string, item: ContentItem) {
    if (isServers(item) && !this.#isCurrent(item)) throw accountChanged();
    if (this.#find(key) !== item) throw new Error("The Photos library changed.");
  }

  #isCurrent({ generation }: Owner): boolean {
    return generation === undefined || generation === this.#connection.generation;
  }

  #forgetOtherAccounts() {
    if (this.#generation === this.#connection.generation) return;
    this.#generation = this.#connection.generation;
    const isCurrent = (owned: Owner) => this.#isCurrent(owned);
    this.#lists.delete("files");
    this.#lists.delete("photos");
    for (const entries of [this.#originals, this.#photos, this.#thumbnails])
      entries.keepOnly(isCurrent);
  }
}

const isServers = (item: ContentItem): item is ServerItem => "generation" in item;

/** Another one for each state of the file, and for each account. */
const versionOf = (key: string, item: ContentItem) =>
  isServers(item) ? [item.generation, key, item.revision, item.updated_at].join(":") : key;

/** Whoever asks while the answer is on its way gets the same one. */
function once<Result>(
  underWay: Map<string, Promise<Result>>,
  key: string,
  work: () => Promise<Result>,
): Promise<Result> {
  const running = underWay.get(key);
  if (running) return running;
  const started = work().finally(() => underWay.delete(key));
  underWay.set(key, started);
  return started;
}
