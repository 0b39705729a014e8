// Remote pictures of letters, for people who asked to see them. Pages get a private address
// for each; behind it, this process asks the sender's host, so that neither the page nor what
// it tells about itself ever reaches it. Nothing is written to disk.

import type { AccountContext, MailImages as Service } from "../../../core/services/organizer";
import type { AddressAnswer, AddressRequest } from "../../../shell/shell";
import type { OrganizerStore } from "../../organizer/organizer-store";
import { Slots } from "../../slots";
import { calendarRequest } from "./calendar-network";
import { imageType, type ImageType } from "./image-type";
import { messageUrls } from "./message-urls";

const route = "/mail-image/";
const mostEntries = 400;
const mostImages = 240;
const mostBytes = 16 * 1024 * 1024; // of all kept images together
const largestImage = 4 * 1024 * 1024; // bytes
const mostAtOnce = 6;
const mostRequests = 5; // for one image: the first, and those that redirects ask for
const redirects = [301, 302, 303, 307, 308];

/** What a private address stands for. */
type MailImageEntry = { url: string; context: AccountContext; id: string };
type CachedImage = { bytes: Buffer; type: ImageType };

const unavailable: AddressAnswer = { status: 404, headers: { "Cache-Control": "no-store" } };

export class MailImages implements Service {
  readonly #store: Pick<OrganizerStore, "context" | "requireContext" | "message">;
  readonly #fetch: typeof calendarRequest;
  /** The oldest first, as in `#images`. */
  readonly #entries = new Map<string, MailImageEntry>();
  readonly #images = new Map<string, CachedImage>();
  readonly #slots = new Slots(mostAtOnce);

  constructor(
    store: Pick<OrganizerStore, "context" | "requireContext" | "message">,
    fetch = calendarRequest,
  ) {
    this.#store = store;
    this.#fetch = fetch;
  }

  /** A private address for each remote one. Those given before stay good. */
  async open(id: string): Promise<Record<string, string>> {
    const context = this.#store.context();
    const { html_body: html } = await this.#store.message(id);
    this.#store.requireContext(context);
    const addresses = [...messageUrls(html)].map((url) => {
      const key = crypto.randomUUID();
      this.#entries.set(key, { url, context, id });
      return [url, `tamwick://zezavav${route}${key}`];
    });
    dropOldest(this.#entries, () => this.#entries.size > mostEntries);
    return Object.fromEntries(addresses);
  }

  async response({ address, method, signal }: AddressRequest): Promise<AddressAnswer> {
    const { host, pathname, search } = new URL(address);
    const entry = this.#entries.get(pathname.slice(route.length));
    const isOurs = host === "zezavav" && pathname.startsWith(route) && !search;
    if (!entry || !isOurs || method !== "GET") return unavailable;
    try {
      this.#store.requireContext(entry.context);
      return served(
        this.#cached(entry) ?? (await this.#slots.run(() => this.#load(entry, signal))),
      );
    } catch {
      return unavailable; // the letter shows its other pictures, and says that some are missing
    }
  }

  async #load(entry: MailImageEntry, signal: AbortSignal): Promise<CachedImage> {
    this.#store.requireContext(entry.context);
    signal.throwIfAborted();
    const cached = this.#cached(entry);
    if (cached) return cached;
    const image = await this.fetch(entry);
    this.#store.requireContext(entry.context);
    return this.#cached(entry) ?? this.#keep(entry, image);
  }

  /** Asks the sender's host, and those that it points to. */
  async fetch({ url, context }: MailImageEntry): Promise<CachedImage> {
    let address = url;
    for (let request = 0; request < mostRequests; request += 1) {
      this.#store.requireContext(context);
      const { status, headers, body } = await this.#fetch(address, {
        binary: true,
        maxBytes: largestImage,
        headers: {
          Accept: "image/avif,image/webp,image/png,image/jpeg,image/gif",
          "User-Agent": "Tamwick Mail",
        },
      });
      if (redirects.includes(status) && headers.location) {
        const next = new URL(headers.location, address);
        if (next.protocol !== "https:") break;
        address = next.href;
        continue;
      }
      const bytes = body as Buffer; // as `binary` asks
      const type = imageType(bytes);
      if (status !== 200 || !type) break;
      return { bytes, type };
    }
    throw new Error("Image unavailable");
  }

  #cached(entry: MailImageEntry): CachedImage | undefined {
    return this.#images.get(imageName(entry));
  }

  #keep(entry: MailImageEntry, image: CachedImage): CachedImage {
    this.#images.set(imageName(entry), image);
    let size = 0;
    for (const { bytes } of this.#images.values()) size += bytes.length;
    dropOldest(this.#images, ({ bytes }) => {
      const isTooMuch = this.#images.size > mostImages || size > mostBytes;
      if (isTooMuch) size -= bytes.length;
      return isTooMuch;
    });
    return image;
  }
}

function imageName({ context, id, url }: MailImageEntry): string {
  return JSON.stringify([context.key, context.generation, id, url]);
}

function served({ bytes, type }: CachedImage): AddressAnswer {
  return {
    status: 200,
    headers: {
      "Content-Type": `image/${type}`,
      "Cache-Control": "no-store",
      "X-Content-Type-Options": "nosniff",
    },
    body: bytes,
  };
}

/** `isToGo` is asked with each, beginning with the oldest, until one may stay. */
function dropOldest<Value>(map: Map<string, Value>, isToGo: (value: Value) => boolean) {
  for (const [key, value] of map) {
    if (!isToGo(value)) return;
    map.delete(key);
  }
}
