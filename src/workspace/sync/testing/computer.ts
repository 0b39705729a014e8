// A computer that syncs with the test server. Its file actions are the real ones, but for the
// helper process, which only takes time here.

import {
  cpSync,
  existsSync,
  lstatSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  writeFileSync,
} from "node:fs";
import path from "node:path";
import { sha256 } from "../../../core/files/sha256";
import type { ConnectionSettings, SyncRule } from "../../../core/model/connection-view";
import type { TrashList, WorkspaceActionRequest } from "../../../core/model/workspace-files";
import type { LocalSyncChange, WorkspaceMutation } from "../../../core/services/workspace";
import { readVersionEntries, retireToVersions } from "../../../core/store/version-history";
import type { TestServer } from "../../../testing/server/test-server";
import { httpsClients } from "../../connection/https-client";
import { syncRoute, type NetworkInterfaces } from "../../connection/network-route";
import { workspaceSelection } from "../../entry-identity";
import { moveInProcess } from "../../files/testing/move-in-process";
import { isOpen } from "../../files/open-files";
import { WorkspaceActions } from "../../files/workspace-actions";
import { modeFor, rulesAfterMove, rulesDuringMove } from "../../sync-rules";
import { WorkspaceSyncClient } from "../workspace-sync-client";
import type { CycleResult, SyncConfig, SyncOptions } from "../workspace-sync";

/** A server in this process, or what is known of one elsewhere. */
export type Reachable = Pick<TestServer, "origin" | "certificate"> & {
  pairing: Pick<TestServer["pairing"], "pair">;
};

type Given = Partial<
  Pick<ConnectionSettings, "remoteFolder" | "selections" | "localAddress"> & {
    interfaces: () => NetworkInterfaces;
  }
>;

export class Computer {
  readonly workspace: string;
  rules: readonly SyncRule[];
  /** Texts that were written over here: the application keeps them as earlier versions. */
  readonly versions: string[] = [];
  client: WorkspaceSyncClient;
  /** What another program does in the middle of the next file action. */
  meanwhile: (() => void) | undefined;

  #config: SyncConfig;
  readonly #options: SyncOptions;
  readonly #recoveryDirectory: string;
  readonly #actions: WorkspaceActions;
  readonly #tabs = new Map<string, { path: string }>();
  #interruption = new AbortController();
  /** The end of the latest cycle. Never fails. */
  #running: Promise<unknown> = Promise.resolve();
  isPaired = true;

  /** `folder` is its disk. */
  constructor(
    server: Reachable,
    folder: string,
    {
      interfaces = () => ({}),
      localAddress = "",
      remoteFolder = "Tamwick Zezavav",
      selections = [{ path: "", mode: "two-way" }],
    }: Given = {},
  ) {
    this.workspace = path.join(folder, "Tamwick");
    mkdirSync(this.workspace, { recursive: true });
    const dataDirectory = path.join(folder, "data");
    const { token, deviceId } = server.pairing.pair("sync");
    const { origin } = server;
    this.#config = {
      origin,
      remoteFolder,
      root: this.workspace,
      token,
      deviceId,
      scope: "sync",
      statePath: statePathOf(dataDirectory, deviceId),
    };
    const recoveryDirectory = path.join(dataDirectory, "recovery");
    this.#recoveryDirectory = recoveryDirectory;
    this.#options = {
      ...httpsClients({ ca: server.certificate }),
      route: () => syncRoute({ origin, localAddress, networkPolicy: "any" }, interfaces()),
      isOpen: (file) => isOpen(this.#tabs, [file]),
      localCaseRename: (...change) => this.#actions.adoptRemoteCasePath(...change),
      localCaseDirectoryRename: (...change) => this.#actions.adoptRemoteCaseDirectory(...change),
      localDirectoryMove: (...change) => this.#actions.adoptRemoteDirectoryMove(...change),
      localDirectoryCreate: (...change) => this.#actions.adoptRemoteDirectory(...change),
      localDirectoryRemove: (...change) => this.#actions.retireRemoteDirectory(...change),
      localFileMove: (...change) => this.#actions.adoptRemoteFileMove(...change),
      localRemove: (...change) => this.#actions.retireRemoteEntry(...change),
      keepVersion: (...file) => retireToVersions(recoveryDirectory, ...file),
    };
    mkdirSync(recoveryDirectory, { recursive: true });
    this.#actions = new WorkspaceActions(
      { dataDirectory, recoveryDirectory, workspace: this.workspace, sessions: this.#tabs },
      {
        coordinate: (operation) => this.#whileSyncWaits(operation),
        move: (...move) => {
          this.meanwhile?.();
          this.meanwhile = undefined;
          return moveInProcess(...move);
        },
      },
    );
    this.rules = selections;
    this.client = new WorkspaceSyncClient(this.#config, this.#options);
  }

  get deviceId(): string {
    return this.#config.deviceId!;
  }

  /** What both sides have agreed on. */
  get statePath(): string {
    return this.#config.statePath;
  }

  /** Once the server has ended the pairing, until there is a new one. */
  unpair(): void {
    this.close();
    this.isPaired = false;
  }

  /** Ends the running cycle. */
  close(): void {
    this.#interruption.abort();
  }

  pairAgain(server: Reachable): void {
    const { token, deviceId } = server.pairing.pair("sync");
    const dataDirectory = path.dirname(this.#config.statePath);
    const statePath = statePathOf(dataDirectory, deviceId);
    this.#config = { ...this.#config, token, deviceId, statePath };
    this.isPaired = true;
    this.client = new WorkspaceSyncClient(this.#config, this.#options);
  }

  async sync(): Promise<CycleResult> {
    await this.#endCycle();
    const { signal } = (this.#interruption = new AbortController());
    const cycle = this.client.cycle(this.rules, signal);
    this.#running = cycle.catch(() => {});
    return cycle;
  }

  /** As the connection does it: what comes next waits for that. */
  async #endCycle(): Promise<void> {
    this.close();
    await this.#running;
  }

  /** As after a crash: only what is on the disk counts. File actions come to their end first. */
  async restart(rules = this.rules): Promise<void> {
    await this.#endCycle();
    this.rules = rules;
    this.client = new WorkspaceSyncClient(this.#config, this.#options);
    await this.#whileSyncWaits((_, remember) => this.#actions.recover(remember));
  }

  /** In a tab. */
  open(relative: string): void {
    this.#tabs.set(relative, { path: this.#place(relative) });
  }

  closeTabs(): void {
    this.#tabs.clear();
  }

  write(relative: string, text: string): void {
    const place = this.#place(relative);
    if (existsSync(place)) this.versions.push(readFileSync(place, "utf8"));
    mkdirSync(path.dirname(place), { recursive: true });
    writeFileSync(place, text);
  }

  /** As the application does it: what was there becomes an earlier version. */
  save(relative: string, text: string): void {
    const place = this.#place(relative);
    const before = readFileSync(place);
    const known = { sha256: sha256(before), bytes: before.length, stamp: lstatSync(place) };
    retireToVersions(this.#recoveryDirectory, place, known);
    writeFileSync(place, text);
  }

  makeFolder(relative: string): void {
    mkdirSync(this.#place(relative), { recursive: true });
  }

  /** Renames are moves, too. */
  async move(source: string, destination: string): Promise<void> {
    const { dir: folder, base: name } = path.posix.parse(destination);
    const kind = folder === path.posix.dirname(`/${source}`).slice(1) ? "rename" : "move";
    await this.#act({ kind, source, folder, name });
  }

  /** As another program does it: nobody tells sync. */
  moveOutside(source: string, destination: string): void {
    renameSync(this.#place(source), this.#place(destination));
  }

  /** The two names change places. */
  exchangeOutside(one: string, other: string): void {
    if (one === other) return;
    const aside = `${one}.aside`;
    this.moveOutside(one, aside);
    this.moveOutside(other, one);
    this.moveOutside(aside, other);
  }

  copyOutside(source: string, destination: string): void {
    cpSync(this.#place(source), this.#place(destination), { recursive: true });
  }

  /** Gives the id of the item. */
  async trash(source: string): Promise<string> {
    return (await this.#act({ kind: "trash", source })).id;
  }

  async restore(trashId: string, destination: string): Promise<void> {
    const { dir: folder, base: name } = path.posix.parse(destination);
    await this.#actions.perform({ kind: "restore", trashId, folder, name });
  }

  trashList(): Promise<TrashList> {
    return this.#actions.trash();
  }

  /** Their texts, as the editors would list them. */
  earlierVersions(relative: string): string[] {
    const store = { recoveryDirectory: this.#recoveryDirectory, workspace: this.workspace };
    const versions = readVersionEntries(store, this.#place(relative));
    return versions.map(({ previous }) => readFileSync(previous, "utf8"));
  }

  /** For good, with another program. */
  remove(relative: string): void {
    rmSync(this.#place(relative), { recursive: true });
  }

  /** Whether a sync rule keeps what is there away from the server. */
  keepsHere(relative: string): boolean {
    return modeFor(relative, this.rules) === "off";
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

  /** Every text that people can get at here: in a file, an earlier version of one, or the Trash. */
  async textsOnScreens(): Promise<string[]> {
    const contents = Object.entries(this.contents());
    const files = contents.filter(([, text]) => text !== null);
    const { items, issues } = await this.trashList();
    if (issues.length > 0) throw new Error(`The Trash can't show ${issues.join(", ")}.`);
    const trashed = items.flatMap(({ id }) => {
      const folder = `.tamwick-fileop-${id}`;
      const files = this.#tree(this.#place(folder), () => true).filter(({ text }) => text !== null);
      return files.flatMap(({ relative, text }) => [
        text!,
        ...this.earlierVersions(`${folder}/${relative}`),
      ]);
    });
    const earlier = files.flatMap(([place]) => this.earlierVersions(place));
    return [...files.map(([, text]) => text!), ...earlier, ...trashed, ...this.versions];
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

  #act(request: WorkspaceActionRequest) {
    const status = lstatSync(this.#place(request.source!), { bigint: true });
    return this.#actions.perform({ ...request, selection: workspaceSelection(status) });
  }

  /** As the connection does it. */
  async #whileSyncWaits<Result>(operation: WorkspaceMutation<Result>): Promise<Result> {
    const { client, isPaired } = this;
    await this.#endCycle();
    const record = (change: LocalSyncChange) => {
      if (isPaired) client.recordLocalOperation(change, this.rules);
    };
    const remember = Object.assign(record, {
      stateKey: isPaired ? path.basename(this.#config.statePath) : null,
      assertFollows: (change: LocalSyncChange) => {
        const { kind, source, destination } = change;
        const isMove = kind === "move";
        const rules = isMove ? rulesAfterMove(this.rules, source, destination!) : this.rules;
        if (isPaired) client.assertFollows(change, rules);
      },
      copyRules: (source: string, destination: string) => {
        const { rules } = this;
        this.rules = rulesDuringMove(rules, source, destination);
        return () => void (this.rules = rules);
      },
      moveRules: (source: string, destination: string) => {
        this.rules = rulesAfterMove(this.rules, source, destination);
      },
    });
    return operation(() => {}, remember);
  }

  #place(relative: string): string {
    return path.join(this.workspace, relative);
  }
}

/** Each pairing has a state of its own. */
function statePathOf(dataDirectory: string, deviceId: string): string {
  return path.join(dataDirectory, `sync-${deviceId.padEnd(24, "0")}.json`);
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
