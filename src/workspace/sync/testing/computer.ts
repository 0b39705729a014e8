// A computer that syncs with the test server. Its file actions are played: they do what the
// real ones do, without their helpers and checks, and tell sync in the same way.

import {
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmdirSync,
  rmSync,
  writeFileSync,
} from "node:fs";
import path from "node:path";
import type { ConnectionSettings } from "../../../core/model/connection-view";
import type { LocalSyncChange } from "../../../core/services/workspace";
import type { TestServer } from "../../../testing/server/test-server";
import { httpsClients } from "../../connection/https-client";
import { WorkspaceSyncClient } from "../workspace-sync-client";
import type { CycleResult, SyncConfig, SyncOptions } from "../workspace-sync";

/** A server in this process, or what is known of one elsewhere. */
export type Reachable = Pick<TestServer, "origin" | "certificate"> & {
  pairing: Pick<TestServer["pairing"], "pair">;
};

type Given = Partial<
  Pick<ConnectionSettings, "remoteFolder" | "selections" | "localAddress"> &
    Pick<SyncOptions, "interfaces" | "isOpen">
>;

export class Computer {
  readonly workspace: string;
  /** Texts that were written over here: the application keeps them as earlier versions. */
  readonly versions: string[] = [];
  client: WorkspaceSyncClient;

  readonly #config: SyncConfig;
  readonly #options: SyncOptions;

  /** `folder` is its disk. */
  constructor(server: Reachable, folder: string, { interfaces, isOpen, ...settings }: Given = {}) {
    this.workspace = path.join(folder, "Tamwick");
    mkdirSync(this.workspace, { recursive: true });
    const { token, deviceId } = server.pairing.pair("sync");
    this.#config = {
      origin: server.origin,
      localAddress: "",
      networkPolicy: "any",
      remoteFolder: "Tamwick Zezavav",
      workspace: this.workspace,
      selections: [{ path: "", mode: "two-way" }],
      ...settings,
      root: this.workspace,
      token,
      deviceId,
      scope: "sync",
      statePath: path.join(folder, "data", "sync-0.json"),
    };
    this.#options = {
      ...httpsClients({ ca: server.certificate }),
      interfaces: interfaces ?? (() => ({})),
      ...(isOpen && { isOpen }),
      localCaseRename: async (source, destination) => this.#adopt(source, destination),
      localCaseDirectoryRename: async (source, destination) => this.#adopt(source, destination),
      localDirectoryMove: async (source, destination) => this.#adopt(source, destination),
      localDirectoryCreate: async (relative) => {
        mkdirSync(this.#place(relative));
        return { path: relative, recovered: true };
      },
      localDirectoryRemove: async (relative) => {
        rmdirSync(this.#place(relative));
        return { path: relative, recovered: true };
      },
    };
    this.client = new WorkspaceSyncClient(this.#config, this.#options);
  }

  sync(): Promise<CycleResult> {
    return this.client.cycle();
  }

  /** As after a crash: only what is on the disk counts. */
  restart(selections = this.#config.selections): void {
    this.client.close();
    this.client = new WorkspaceSyncClient({ ...this.#config, selections }, this.#options);
  }

  write(relative: string, text: string): void {
    const place = this.#place(relative);
    if (existsSync(place)) this.versions.push(readFileSync(place, "utf8"));
    mkdirSync(path.dirname(place), { recursive: true });
    writeFileSync(place, text);
  }

  makeFolder(relative: string): void {
    mkdirSync(this.#place(relative), { recursive: true });
  }

  /** Renames are moves, too. */
  move(source: string, destination: string): void {
    this.#act({ kind: "move", source, destination }, this.#place(destination));
  }

  /** As another program does it: nobody tells sync. */
  moveOutside(source: string, destination: string): void {
    renameSync(this.#place(source), this.#place(destination));
  }

  /** Gives the id of the item. */
  trash(source: string): string {
    const id = crypto.randomUUID();
    mkdirSync(path.dirname(this.#payload(id)));
    this.#act({ kind: "trash", source, destination: null }, this.#payload(id));
    return id;
  }

  restore(id: string, source: string, destination: string): void {
    this.#act(
      { kind: "restore", source, destination },
      this.#place(destination),
      this.#payload(id),
    );
  }

  /** For good, with another program. */
  remove(relative: string): void {
    rmSync(this.#place(relative), { recursive: true });
  }

  /** In any letter case, as the real file actions see it. */
  has(relative: string): boolean {
    const lower = relative.toLowerCase();
    return Object.keys(this.contents()).some((other) => other.toLowerCase() === lower);
  }

  read(relative: string): string {
    return readFileSync(this.#place(relative), "utf8");
  }

  /** What the user sees: files with their texts, and folders with `null`. */
  contents(): Record<string, string | null> {
    const entries = this.#tree(this.workspace, (name) => !name.startsWith(".tamwick-"));
    return Object.fromEntries(
      entries
        .map(({ relative, text }) => [relative, text] as const)
        .sort(([a], [b]) => (a < b ? -1 : 1)),
    );
  }

  /** Every text that can still be found here, in whatever place. */
  texts(): string[] {
    const found = this.#tree(this.workspace, () => true).flatMap(({ text }) => text ?? []);
    return [...found, ...this.versions];
  }

  #tree(folder: string, isMeant: (name: string) => boolean) {
    return (readdirSync(folder, { recursive: true }) as string[])
      .filter((relative) => relative.split(path.sep).every(isMeant))
      .map((relative) => {
        const place = path.join(folder, relative);
        return { relative, text: textOf(place) };
      });
  }

  #act(
    { kind, source, destination }: Pick<LocalSyncChange, "kind" | "source" | "destination">,
    to: string,
    from = this.#place(source),
  ) {
    const isNewName = destination?.toLowerCase() !== source.toLowerCase();
    if (destination && isNewName && this.has(destination))
      throw new Error("That name already exists.");
    const below =
      textOf(from) === null ? this.#tree(from, (name) => !name.startsWith(".tamwick-")) : [];
    const inside = below.filter(({ text }) => text !== null);
    const files =
      textOf(from) === null ? inside.map(({ relative }) => `${source}/${relative}`) : [source];
    const change = { id: crypto.randomUUID(), kind, source, destination, files };
    const before = this.client;
    before.close();
    try {
      before.assertFollows(change);
      renameSync(from, to);
      before.recordLocalOperation(change);
    } finally {
      this.client = new WorkspaceSyncClient(this.#config, this.#options, before);
    }
  }

  #adopt(source: string, destination: string) {
    const isNewName = destination.toLowerCase() !== source.toLowerCase();
    if (isNewName && this.has(destination)) throw new Error("That name already exists.");
    renameSync(this.#place(source), this.#place(destination));
    return { path: destination, recovered: true as const };
  }

  #place(relative: string): string {
    return path.join(this.workspace, relative);
  }

  #payload(id: string): string {
    return path.join(this.workspace, `.tamwick-fileop-${id}`, "payload");
  }
}

/** `null` for a folder. */
function textOf(place: string): string | null {
  try {
    return readFileSync(place, "utf8");
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === "EISDIR") return null;
    throw error;
  }
}
