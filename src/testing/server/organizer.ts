// Contacts, appointments and tasks, with the calendars and task lists of connected accounts.
// Changes come as operations: one that is sent again changes nothing more, and one that
// rests on an old version is a conflict.

import type { Answer } from "./answers";
import type { Content, ContentSource } from "./contents";
import {
  Breach,
  expectNoBody,
  expectQuery,
  isRecord,
  isShortText,
  isText,
  jsonBody,
  missingRoute,
  only,
  optional,
  orNull,
  Refusal,
  type ServerRequest,
} from "./requests";
import type { Routes, ServerCore } from "./server-core";

type OrganizerKind = "contacts" | "calendar" | "tasks";

/** The fields are those of the screens; the server only reads these two. */
type OrganizerItem = Record<string, unknown> & { id: string; updated_at: string };

export class Organizer {
  /** Rows of connected accounts, as clients get them. */
  readonly connectedCalendar: Record<string, unknown>[] = [];
  readonly connectedTasks = new Map<string, Record<string, unknown>>();
  /** It keeps times in another form than clients send. */
  hasOwnTimes = false;

  readonly #core: ServerCore;
  readonly #items = { contacts: new Map(), calendar: new Map(), tasks: new Map() } as Record<
    OrganizerKind,
    Map<string, OrganizerItem>
  >;
  readonly #answered = new Map<string, Answer>();
  readonly #photos = new Map<string, Content>();
  #latestChange = 0;
  #made = 0;

  constructor(core: ServerCore) {
    this.#core = core;
  }

  items(kind: OrganizerKind): OrganizerItem[] {
    return [...this.#items[kind].values()];
  }

  /** What another device does. Fields that aren't given stay as they are. */
  save(kind: OrganizerKind, fields: Record<string, unknown>): OrganizerItem {
    this.#made += 1;
    const id = isText(fields.id) ? fields.id : `${kind}-${this.#made}`;
    // Two changes within one millisecond must differ, too.
    this.#latestChange = Math.max(this.#core.now(), this.#latestChange + 1);
    const updated_at = new Date(this.#latestChange).toISOString();
    const written = Object.entries({ ...this.#items[kind].get(id), ...fields, id, updated_at });
    const item = Object.fromEntries(
      written.map(([name, value]) => [name, this.hasOwnTimes ? inOwnForm(value) : value]),
    ) as OrganizerItem;
    this.#items[kind].set(id, item);
    return item;
  }

  remove(kind: OrganizerKind, id: string): void {
    this.#items[kind].delete(id);
  }

  hasDone(operationId: string): boolean {
    return this.#answered.has(operationId);
  }

  /** A task of a connected account, which can only be read and deleted here. */
  connectTask(fields: { id: string; title: string } & Record<string, unknown>): void {
    const account = { provider: "google", external: true, readOnly: true, listName: "Errands" };
    const task = { description: "", status: "pending", priority: "medium", due_date: null };
    this.connectedTasks.set(fields.id, { ...task, ...account, ...fields });
  }

  addPhoto(contactId: string, picture: ContentSource, type = "image/png"): void {
    const photo = `/contacts/${contactId}/images/photo`;
    this.#photos.set(photo, this.#core.contents.keep("photo", picture, type));
    this.save("contacts", { id: contactId, photo });
  }

  readonly routes: Routes = {
    "GET /api/native/zezavav/zezavav-organizer/:kind": (request) => {
      const kind = kindOf(request);
      const items = this.items(kind);
      if (kind !== "calendar") {
        expectQuery(request);
        return { json: { items } };
      }
      if (expectQuery(request, "connected").get("connected") !== "1")
        throw new Breach('"connected" is 1.');
      return { json: { items, connected: this.connectedCalendar } };
    },

    "POST /api/native/zezavav/zezavav-organizer/:kind": (request) => {
      const operation = jsonBody(request, {
        operationId: isShortText(80),
        kind: only(kindOf(request)),
        id: isShortText(200),
        action: only("save", "delete"),
        baseUpdatedAt: orNull(isText),
        value: isRecord,
        error: optional(isText),
      });
      const earlier = this.#answered.get(operation.operationId);
      if (earlier) return earlier;
      const { kind, id, action, baseUpdatedAt, value } = operation;
      const there = this.#items[kind].get(id);
      if (!there && action === "delete") throw new Refusal(404, "This item was already deleted.");
      if ((there?.updated_at ?? null) !== baseUpdatedAt)
        throw new Refusal(409, "This item was changed on another device.");
      const answer =
        action === "save" ? { json: { item: this.save(kind, { ...value, id }) } } : { json: {} };
      if (action === "delete") this.remove(kind, id);
      this.#answered.set(operation.operationId, answer);
      return answer;
    },

    "GET /api/native/zezavav/tasks/remote": () => ({ json: [...this.connectedTasks.values()] }),

    "DELETE /api/native/zezavav/tasks/remote/:id": (request) => {
      expectNoBody(request);
      if (!this.connectedTasks.delete(request.names.id))
        throw new Refusal(404, "This task was already deleted.");
      return { json: {} };
    },

    "GET /api/native/zezavav/contacts/:id/images/photo": (request) => this.#photo(request),
    "GET /api/native/zezavav/contacts/remote/:id/photo": (request) => this.#photo(request),
  };

  readonly older: Routes = {
    "GET /api/native/zezavav/tasks/remote": missingRoute,
    "DELETE /api/native/zezavav/tasks/remote/:id": missingRoute,
  };

  #photo({ address }: ServerRequest): Answer {
    const content = this.#photos.get(address.replace("/api/native/zezavav", ""));
    if (!content) throw new Refusal(404, "This contact has no picture.");
    return { content };
  }
}

/** "10:00:00+00:00" for "10:00:00.000Z". Whatever is no time stays. */
function inOwnForm(value: unknown): unknown {
  if (typeof value !== "string") return value;
  const ownEnd = (_: string, time: string, part = "0") =>
    `${time}${Number(part) ? `${part}000` : ""}+00:00`;
  return value.replace(/(T[\d:]{8})(\.\d+)?Z$/, ownEnd);
}

function kindOf({ names: { kind } }: ServerRequest): OrganizerKind {
  if (kind !== "contacts" && kind !== "calendar" && kind !== "tasks")
    throw new Breach(`There are no "${kind}".`);
  return kind;
}
