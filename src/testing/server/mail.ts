// Mail: folders whose pages keep to one revision, messages with their attachments, the
// outbox, which takes each letter once, and the settings for work.

import { createHash } from "node:crypto";
import type { Content, ContentSource } from "./contents";
import {
  Breach,
  expectQuery,
  isFlag,
  isRecord,
  isShortText,
  isText,
  jsonBody,
  listOf,
  missingRoute,
  only,
  optional,
  orNull,
  record,
  Refusal,
  type Check,
  type ServerRequest,
} from "./requests";
import type { Routes, ServerCore } from "./server-core";

/**
 * A letter is replaced, not altered, when it moves: `move` stores a copy. An object handed out
 * earlier by `receive` or `folder` therefore keeps its old folder.
 */
type Letter = {
  id: string;
  /** "inbox" and its like, or "provider:" and the folder of a connected account. */
  folder: string;
  subject: string;
  body: string;
  /**
   * Left out of the pages of a folder; a client gets it when it fetches the message itself.
   */
  html_body?: string;
  from_address: string;
  to_address: string;
  cc_address?: string;
  /** The newest come first in their folder. */
  created_at: string;
};

type Attachment = {
  name: string;
  content: ContentSource;
  /** The scan has found something in it. */
  isUnsafe?: boolean;
};

/**
 * The checked body of a letter that a client hands in. `data` is base64 and is decoded for the
 * copy in "sent".
 */
type SentLetter = {
  requestId: string;
  to: string;
  cc: string;
  bcc: string;
  subject: string;
  body: string;
  zezavavFiles: { name: string; data: string }[];
};

type WorkSettings = {
  /**
   * A whole number as text. `saveWorkSettings` counts it up with `Number`, so other text would
   * turn it into "NaN".
   */
  revision: string;
  location: string;
  shareLocation: boolean;
  away: object | null;
  signature: string | undefined;
  image: string | undefined;
  serverLocations: { name: string; location: string }[];
};

/**
 * `#folderOf` demands this number as the `limit` in the address and `#page` cuts by it, so both
 * sides agree on where the next page starts.
 */
const pageSize = 200;
const standardFolders = ["inbox", "sent", "archive", "spam", "trash", "drafts", "outbox"];

export class Mail {
  /** Every letter that clients have handed in, in that order. */
  readonly sent: SentLetter[] = [];
  /** Folders of connected accounts: their ids, and the labels that people see. */
  readonly providerFolders = new Map<string, string>();

  readonly #core: ServerCore;
  readonly #letters = new Map<string, Letter>();
  /**
   * By the id of the letter. An attachment has no id of its own: its place in the array plus one
   * serves as one, so the order must not change.
   */
  readonly #attachments = new Map<
    string,
    { name: string; content: Content; isUnsafe?: boolean }[]
  >();
  /**
   * By the `requestId` that the client chose, not by the id in the entry. That is how a repeated
   * letter is recognised.
   */
  readonly #outbox = new Map<string, Record<string, unknown>>();
  /** How often each folder has changed. */
  readonly #changes = new Map<string, number>();
  /** Folders in their order, until they change. */
  readonly #ordered = new Map<string, Letter[]>();
  /**
   * Also added to the clock in `created_at`, in milliseconds, so that letters made at the same
   * moment still have an order.
   */
  #made = 0;
  #workSettings: WorkSettings = {
    revision: "1",
    location: "",
    shareLocation: false,
    away: null,
    signature: "",
    image: "",
    serverLocations: [],
  };

  constructor(core: ServerCore) {
    this.#core = core;
  }

  /** A letter arrives. What isn't given is made up. */
  receive(letter: Partial<Letter> = {}, attachments: Attachment[] = []): Letter {
    this.#made += 1;
    const whole = {
      id: `letter-${this.#made}`,
      folder: "inbox",
      subject: `Letter ${this.#made}`,
      body: `This is letter ${this.#made}.`,
      from_address: "Ada Winter <ada@example.com>",
      to_address: "me@example.com",
      created_at: new Date(this.#core.now() + this.#made).toISOString(),
      ...letter,
    };
    this.#letters.set(whole.id, whole);
    this.#attachments.set(
      whole.id,
      attachments.map(({ name, content, isUnsafe }) => ({
        name,
        content: this.#core.contents.keep(name, content),
        isUnsafe,
      })),
    );
    // Without this, `folder` would go on returning its kept list, and clients would be told that
    // nothing has changed.
    this.#change(whole.folder);
    return whole;
  }

  /** The newest first. */
  folder(folder: string): Letter[] {
    // The kept array itself is handed out, so a caller must not sort or change it.
    const known = this.#ordered.get(folder);
    if (known) return known;
    // The times are compared as text. That gives the order in time as long as they are all written
    // as `toISOString` writes them.
    const letters = [...this.#letters.values()]
      .filter((letter) => letter.folder === folder)
      .sort((a, b) => (a.created_at < b.created_at ? 1 : -1));
    this.#ordered.set(folder, letters);
    return letters;
  }

  /**
   * An unknown id is refused before anything changes. Both folders count as changed, since one
   * loses a row and the other gains it.
   */
  move(id: string, folder: string): void {
    const letter = this.#letter(id);
    this.#letters.set(id, { ...letter, folder });
    this.#change(letter.folder);
    this.#change(folder);
  }

  remove(id: string): void {
    const { folder } = this.#letter(id);
    this.#letters.delete(id);
    this.#change(folder);
  }

  /** Another device saves settings for work. Fields that aren't given stay as they are. */
  saveWorkSettings(settings: Partial<WorkSettings>): WorkSettings {
    // "1" becomes 2 and then "2". The new revision is spread in last, so one among the given
    // settings has no effect.
    const revision = String(Number(this.#workSettings.revision) + 1);
    this.#workSettings = { ...this.#workSettings, ...settings, revision };
    return this.#workSettings;
  }

  /** Where others of this server work. */
  shareLocations(...locations: { name: string; location: string }[]): void {
    // Changes the settings in place and leaves the revision alone, so a client may still save with
    // the revision it has.
    this.#workSettings.serverLocations = locations;
  }

  readonly routes: Routes = {
    "GET /api/native/zezavav/mail/folders": () => ({
      json: [...this.providerFolders].map(([folder, label]) => ({ folder, label, cached: false })),
    }),

    "GET /api/native/zezavav/emails": (request) => {
      const folder = this.#folderOf(request);
      const { query } = request;
      // No letter changes here, but the higher count gives a new revision, so an `ifRevision` from
      // before no longer matches and the page is sent in full.
      if (request.listChanged) this.#change(folder);
      const revision = this.#revision(folder);
      // Without `ifRevision` the query gives null, which equals no revision.
      if (query.get("ifRevision") === revision) return { json: { unchanged: true, revision } };
      // The first page comes without an offset: null becomes 0.
      return { json: { ...this.#page(folder, Number(query.get("offset"))), revision } };
    },

    "GET /api/native/zezavav/emails/cache": (request) => {
      const ids = expectQuery(request, "ids").get("ids")!.split(",");
      if (ids.length > 15) throw new Breach("At most 15 messages can be fetched at once.");
      // Unknown ids are dropped here, because `#message` would refuse the whole request for one of
      // them. The others keep the order in which they were asked for.
      const known = ids.filter((id) => this.#letters.has(id));
      return { json: { items: known.map((id) => this.#message(id)) } };
    },

    "GET /api/native/zezavav/emails/:id": ({ names }) => ({ json: this.#message(names.id) }),

    "PUT /api/native/zezavav/emails/:id": (request) => {
      this.move(request.names.id, jsonBody(request, { folder: only("inbox", "spam") }).folder);
      return { json: {} };
    },

    "GET /api/native/zezavav/emails/:id/attachments/:attachment": ({ names }) => {
      // Attachment "1" is at index 0. Text that isn't a number becomes NaN, finds nothing and ends
      // in the 404 below.
      const attachment = this.#attachments.get(names.id)?.[Number(names.attachment) - 1];
      if (!attachment) throw new Refusal(404, "This attachment is no longer on the server.");
      if (attachment.isUnsafe) throw new Refusal(422, "This attachment did not pass the scan.");
      return { content: attachment.content };
    },

    "GET /api/native/zezavav/mail/outbox": () => ({ json: [...this.#outbox.values()].reverse() }),

    "POST /api/native/zezavav/mail/outbox": (request) => {
      const letter = jsonBody(request, {
        requestId: isShortText(80),
        to: isText,
        cc: isText,
        bcc: isText,
        subject: isText,
        body: isText,
        zezavavFiles: listOf(isFile, 5),
      });
      // Has to come before the letter is stored: a client that repeats a request gets the first
      // entry again, and no second copy lands in "sent". A refused letter leaves no entry, so its
      // `requestId` can be used again.
      const earlier = this.#outbox.get(letter.requestId);
      if (earlier) return { json: earlier };
      // The three fields are joined and split at commas and semicolons outside quotes. Empty
      // fields yield no match, and `?? []` covers the case that all three are empty. A part such
      // as "bob", without an @, refuses the letter before anything is stored.
      const { to, cc, bcc, subject, body } = letter;
      // A name in quotes may hold a comma: "Winter, Ada" <ada@example.com>.
      for (const address of [to, cc, bcc].join(",").match(/("[^"]*"|[^,;])+/g) ?? [])
        if (address.trim() && !address.includes("@"))
          throw new Refusal(422, `"${address.trim()}" isn't an e-mail address.`);
      this.sent.push(letter);
      const from_address = "me@example.com";
      // The copy in "sent" gets its time from the server's clock, and the entry of the outbox
      // takes over the same time.
      const { created_at } = this.receive(
        { folder: "sent", subject, body, from_address, to_address: to, cc_address: cc },
        letter.zezavavFiles.map(({ name, data }) => ({
          name,
          content: Buffer.from(data, "base64"),
        })),
      );
      // Counted after the push, so the first letter is "outbox-1".
      const id = `outbox-${this.sent.length}`;
      const entry = { id, state: "sent", subject, recipients: to, from_address, created_at };
      this.#outbox.set(letter.requestId, entry);
      return { json: entry };
    },

    "GET /api/native/zezavav/mail/work-settings": () => ({ json: this.#workSettings }),

    "PUT /api/native/zezavav/mail/work-settings": (request) => {
      const settings = jsonBody(request, {
        revision: isText,
        location: isText,
        shareLocation: isFlag,
        away: optional(orNull(isAway)),
        signature: optional(isText),
        image: optional(isText),
      });
      // If two devices both hold revision "1", the first to save makes it "2", and the second gets
      // the 409 instead of overwriting those settings.
      if (settings.revision !== this.#workSettings.revision)
        throw new Refusal(409, "These settings were changed on another device.");
      // Leaving out `away` ends an absence, as null does.
      return { json: this.saveWorkSettings({ ...settings, away: settings.away ?? null }) };
    },
  };

  /**
   * Answers two addresses of `routes` in another way: there is no list of connected folders, and
   * pages carry no revision. `ifRevision` is still accepted but has no effect.
   */
  readonly older: Routes = {
    "GET /api/native/zezavav/mail/folders": missingRoute,
    "GET /api/native/zezavav/emails": (request) => {
      const folder = this.#folderOf(request);
      return { json: this.#page(folder, Number(request.query.get("offset"))) };
    },
  };

  #folderOf(request: ServerRequest): string {
    const keys = ["folder", "summary", "paged", "limit", "offset?", "ifRevision?"];
    const query = expectQuery(request, ...keys);
    // Looks at the raw address, so the order of these three parameters counts as well as their
    // values.
    if (!request.address.includes(`&summary=1&paged=1&limit=${pageSize}`))
      throw new Breach(`Pages hold ${pageSize} summaries.`);
    if (query.get("offset") === "0") throw new Breach("The first page has no offset.");
    const folder = query.get("folder")!;
    if (!standardFolders.includes(folder) && !this.providerFolders.has(folder))
      throw new Refusal(404, "This mail folder is no longer on the server.");
    return folder;
  }

  #page(folder: string, offset: number) {
    const letters = this.folder(folder);
    const items = letters.slice(offset, offset + pageSize).map((letter) => {
      // Taken out so that rows stay small. The text is cut to 1,000 characters for the same
      // reason, while `total` counts the whole folder.
      const { html_body, cc_address, ...summary } = letter;
      return { ...summary, body: letter.body.slice(0, 1_000) };
    });
    return { items, total: letters.length };
  }

  #letter(id: string): Letter {
    const letter = this.#letters.get(id);
    if (!letter) throw new Refusal(404, "This message is no longer on the server.");
    return letter;
  }

  /**
   * The attachments are looked up first, but an unknown id is still refused, by `#letter`. Their
   * contents stay out; only name and size are sent.
   */
  #message(id: string) {
    const attachments = this.#attachments
      .get(id)
      ?.map(({ name, content: { size } }, index) => ({ id: String(index + 1), name, size }));
    return { ...this.#letter(id), attachments };
  }

  /**
   * Each change of a folder must pass through here, since the count and the kept order have to
   * change together.
   */
  #change(folder: string): void {
    this.#changes.set(folder, (this.#changes.get(folder) ?? 0) + 1);
    this.#ordered.delete(folder);
  }

  /**
   * A hash of text such as "inbox 3". The name is part of it, so two folders with equal counts
   * differ, and a client can do no more than compare revisions.
   */
  #revision(folder: string): string {
    const text = `${folder} ${this.#changes.get(folder) ?? 0}`;
    return createHash("sha256").update(text).digest("hex");
  }
}

/**
 * `isRecord` goes first, so that `record` sees nothing but records.
 */
const isFile: Check<{ name: string; data: string }> = (
  value,
): value is { name: string; data: string } =>
  isRecord(value) && !!record(value, { name: isShortText(200), data: isText });

const isAway = (value: unknown): value is object =>
  isRecord(value) && !!record(value, { start: isText, end: isText, reply: isText });
