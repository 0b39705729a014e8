// The music and films of the user's server: to be looked through, queued and played. Pages get
// private addresses for all of it; tokens, tickets and the server's own addresses stay here.
//
// Everything belongs to one connection, and is gone with it.

import type { MediaKind, MediaRow, QueueRow } from "../../../core/model/media";
import type { ServerMediaLibrary as Library } from "../../../core/services/media";
import type { AddressAnswer, AddressRequest } from "../../../shell/shell";
import { isMediaKind } from "../local/media-file";
import { askLibrary, type MediaConnection } from "./library-requests";
import { MediaCatalog, mostQueued } from "./media-catalog";
import { newGrant, type PlaybackGrant } from "./playback-grant";
import { notFound, streamAnswer } from "./stream-answer";
import { StreamPreparation } from "./stream-preparation";

const longestReportedTime = 7 * 24 * 60 * 60; // seconds
const reportEvery = 5_000; // ms, while nothing changes

type Progress = Parameters<Library["progress"]>[1];

export class ServerMediaLibrary implements Library {
  generation: number;
  readonly #connection: MediaConnection;
  readonly #catalog: MediaCatalog;
  readonly #preparation: StreamPreparation;
  #queues = noQueues();
  /** All that is queued, by the key in its addresses. */
  readonly #grants = new Map<string, PlaybackGrant>();

  constructor(connection: MediaConnection) {
    this.#connection = connection;
    this.generation = connection.generation;
    this.#catalog = new MediaCatalog(connection);
    this.#preparation = new StreamPreparation(connection, (grant) => this.#isQueued(grant));
  }

  context(): void {
    if (this.generation === this.#connection.generation) return;
    this.generation = this.#connection.generation;
    this.#catalog.forget();
    this.#preparation.forget();
    this.#queues = noQueues();
    this.#grants.clear();
  }

  browse: Library["browse"] = (kind, search) => this.#now().browse(kind, search);
  playlists: Library["playlists"] = (kind) => this.#now().playlists(kind);
  playlistCreate: Library["playlistCreate"] = (kind, name) =>
    this.#now().createPlaylist(kind, name);
  playlistMembership: Library["playlistMembership"] = (kind, id, options) =>
    this.#now().membership(kind, id, options);
  playlistSet: Library["playlistSet"] = (kind, id, playlist, included, options) =>
    this.#now().setMembership(kind, id, playlist, included, options);

  async playlistQueue(kind: MediaKind, id: string): Promise<QueueRow[]> {
    const rows = await this.#now().playlistRows(kind, id);
    assertChoice(rows.map((row) => row.id));
    return this.#replaceQueue(kind, rows);
  }

  queue(kind: MediaKind, ids: string[]): QueueRow[] {
    const catalog = this.#now();
    if (!isMediaKind(kind) || !Array.isArray(ids)) throw wrongChoice();
    assertChoice(ids);
    const rows = ids.map((id) => {
      const row = catalog.row(kind, id);
      if (!row) throw new Error("Refresh the library before playing this item.");
      return row;
    });
    return this.#replaceQueue(kind, rows);
  }

  list(kind: MediaKind): QueueRow[] {
    this.context();
    return (this.#queues[kind] ?? []).map(({ row }) => ({ ...row }));
  }

  clear(kind: MediaKind): QueueRow[] {
    this.context();
    return this.#replaceQueue(kind, []);
  }

  async videoOffer(id: string): Promise<Record<string, unknown> | null> {
    const grant = this.#grant(id);
    if (grant?.row.kind !== "video") throw new Error("Select the video again.");
    this.#preparation.choose(grant);
    return (await this.#preparation.offer(grant)) as Record<string, unknown> | null;
  }

  async prepare(id: string, capabilities?: unknown): Promise<QueueRow> {
    const grant = this.#grant(id);
    if (!grant) throw new Error("Select this server item from the library again.");
    this.#preparation.choose(grant);
    await this.#preparation.prepare(grant, capabilities);
    return { ...grant.row };
  }

  async progress(id: string, { time, duration, active }: Progress): Promise<void> {
    const grant = this.#grant(id);
    if (!grant) return;
    const { lastProgress: last, row } = grant;
    const seconds = (value: unknown) => (Number.isFinite(value) ? (value as number) : 0);
    const watched = seconds(time);
    const report = {
      at: Date.now(),
      duration: Math.max(0, seconds(duration)) || last?.duration || row.duration,
      active: active === true,
    };
    if (last?.active === report.active && report.at - last.at < reportEvery) return;
    grant.lastProgress = report;
    const { source, itemId } = row;
    if (row.kind === "music") {
      const body = { source, id: itemId, active: report.active };
      await askLibrary(this.#connection, "/playback/session", { method: "POST", body });
      return;
    }
    const isOver = report.duration > 0 && watched >= report.duration;
    this.#catalog.keepPlace(row, isOver ? 0 : reported(watched));
    const body = {
      position: reported(watched),
      duration: reported(report.duration),
      active: report.active,
    };
    await askLibrary(this.#connection, `/video/${source}/${itemId}/watch`, { method: "PUT", body });
  }

  /** Answers "/server-media/", the key of a queued title, and what is wanted of it. */
  async response(request: AddressRequest): Promise<AddressAnswer> {
    this.context();
    const [, key = "", asset = ""] =
      /^tamwick:\/\/zezavav\/server-media\/([0-9a-f-]{36})\/(main|[0-9a-f-]{36})$/.exec(
        request.address,
      ) ?? [];
    const grant = this.#grants.get(key);
    if (!grant) return notFound;
    if (request.method !== "GET" && request.method !== "HEAD")
      return { status: 405, body: "Method not allowed" };
    const renew = () => this.#preparation.prepare(grant);
    return streamAnswer({ connection: this.#connection, grant, asset, request, renew });
  }

  /** The catalog of the connection as it is now. */
  #now(): MediaCatalog {
    this.context();
    return this.#catalog;
  }

  #replaceQueue(kind: MediaKind, rows: MediaRow[]): QueueRow[] {
    const queue = rows.map((row) => newGrant(row, this.generation));
    const left = this.#queues[kind] ?? [];
    for (const grant of left) this.#grants.delete(grant.key);
    for (const grant of left) void this.#preparation.destroyGrant(grant);
    for (const grant of queue) this.#grants.set(grant.key, grant);
    this.#queues[kind] = queue;
    return this.list(kind);
  }

  #grant(id: unknown): PlaybackGrant | undefined {
    this.context();
    return this.#grants.get(String(id).replace(/^server-/, ""));
  }

  #isQueued(grant: PlaybackGrant): boolean {
    return (
      grant.generation === this.#connection.generation && this.#grants.get(grant.key) === grant
    );
  }
}

const noQueues = (): Record<MediaKind, PlaybackGrant[]> => ({ music: [], video: [] });

const wrongChoice = () =>
  new Error(`Choose 1–${mostQueued.toLocaleString("en")} different library items.`);

function assertChoice(ids: string[]) {
  if (ids.length === 0 || ids.length > mostQueued || new Set(ids).size < ids.length)
    throw wrongChoice();
}

const reported = (seconds: number) => Math.min(Math.max(seconds, 0), longestReportedTime);
