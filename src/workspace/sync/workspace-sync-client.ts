// Keeps the workspace and its folder on the user's server in step. One client lives as long
// as nothing interrupts it: a file action closes it, and the next one goes on with all that
// it had found out.

import { existsSync, lstatSync, realpathSync } from "node:fs";
import { safePath } from "../../core/files/safe-path";
import type { LocalSyncChange } from "../../core/services/workspace";
import { syncRoute, validOrigin } from "../connection/network-route";
import { areSameRules, modeFor, ruleFor } from "../sync-rules";
import { takeTurns } from "../turns";
import { readFileList } from "./file-list";
import {
  assertWorkspaceRoot,
  directoryStamp,
  isSameDirectory,
  workspaceRootProof,
} from "./folders/directory-generation";
import { parentPaths } from "./folders/folder-context";
import { pendingFolderMove } from "./folders/move-folders";
import type { HashedFile } from "./hashed-file";
import { assertFollows, rememberLocalOperation } from "./local-operations";
import { isPassedBy } from "./lock-files";
import { lostFiles, settleLostFiles } from "./lost-files";
import { remoteDoubts, SelectionSpelling } from "./selection-spelling";
import { rememberFormerPairing } from "./former-pairing";
import { aboutOneEntry } from "./one-entry";
import type { ServerFileRow } from "./server-rows";
import { SetAside } from "./set-aside";
import { runCycle } from "./sync-cycle";
import { SyncMemory } from "./sync-memory";
import { SyncRequests } from "./sync-requests";
import { WaitingPlaces } from "./waiting-places";
import type {
  ConnectedSync,
  CycleResult,
  MakeSync,
  SyncConfig,
  SyncOptions,
  SyncRequest,
  WorkspaceSync,
} from "./workspace-sync";

export const makeWorkspaceSync: MakeSync = (config, options, before) =>
  new WorkspaceSyncClient(config, options, before);

export class WorkspaceSyncClient implements WorkspaceSync {
  readonly config: SyncConfig;
  readonly options: SyncOptions;
  readonly selections: SyncConfig["selections"];
  readonly root: string;
  readonly memory: SyncMemory;
  readonly fingerprints: Map<string, HashedFile>;
  readonly setAside: SetAside;
  waiting = new WaitingPlaces();
  takenAway: string[] = [];
  strays: ReadonlyMap<string, string> = new Map();
  heldThere: ReadonlySet<string> = new Set();

  serverKnowsFolders = false;
  serverFolderMoveServerTime: number | null = null;
  activeWorkspaceRoot: WorkspaceSync["activeWorkspaceRoot"];
  activeWorkspaceGeneration: WorkspaceSync["activeWorkspaceGeneration"];

  readonly #requests: SyncRequests;
  readonly #spelling: SelectionSpelling;
  /** How many transfers of each file are under way. */
  readonly #transfers = new Map<string, number>();
  #cycle: Promise<CycleResult> | undefined;

  constructor(config: SyncConfig, options: SyncOptions, before: ConnectedSync | null = null) {
    const { origin } = config;
    const route = syncRoute(config, options.interfaces());
    this.config = { ...config, origin: route.allowed ? route.origin : origin };
    this.options = options;
    this.selections = [...(config.held ?? []), ...config.selections];
    this.root = realpathSync.native(config.root);
    if (lstatSync(config.root).isSymbolicLink()) throw new Error("Select a real local folder");
    validOrigin(this.config.origin);
    for (const { path } of config.selections) if (path) safePath(this.root, path);
    this.#requests = new SyncRequests(this.config, options);
    this.#spelling = new SelectionSpelling(this.root, config.selections);

    const isSuccessor =
      before instanceof WorkspaceSyncClient && before.config.statePath === config.statePath;
    this.fingerprints = isSuccessor ? before.fingerprints : new Map();
    this.setAside = isSuccessor ? before.setAside : new SetAside();
    if (isSuccessor) this.heldThere = before.heldThere;
    const hasSameRules = isSuccessor && areSameRules(before.selections, this.selections);
    this.memory = hasSameRules ? before.memory : this.#savedMemory();
    // Rules that went along with what was moved interrupt no move of a folder.
    const { folderHead } = this.memory;
    if (isSuccessor && folderHead?.selectionKey === JSON.stringify(before.config.selections))
      this.memory.folderHead = {
        ...folderHead,
        selectionKey: JSON.stringify(config.selections),
      };
  }

  get folderState() {
    return this.memory.folderHead;
  }

  get isServerSilent() {
    return this.#requests.isServerSilent;
  }

  pendingFolderMove() {
    return pendingFolderMove(this);
  }

  async cycle(): Promise<CycleResult> {
    if (this.#requests.isClosed) throw new Error("Zezavav sync is closed.");
    const route = this.#requests.route();
    if (!route.allowed) {
      const files = this.memory.files.size + this.memory.moved.size;
      return { paused: true, reason: route.reason, files, issues: [] };
    }
    this.#cycle ??= this.#requests
      .during(route, () => runCycle(this))
      .finally(() => (this.#cycle = undefined));
    return this.#cycle;
  }

  close(): void {
    this.#requests.close();
  }

  recordLocalOperation(change: LocalSyncChange): void {
    rememberLocalOperation(this, change);
  }

  assertFollows(change: LocalSyncChange): void {
    assertFollows(this, change);
  }

  lostFiles(): string[] {
    return lostFiles(this.memory);
  }

  settleLostFiles(isSentAgain: boolean): void {
    settleLostFiles(this.memory, isSentAgain);
  }

  readonly modeFor = (path: string) =>
    this.waiting.has(path) ? "off" : modeFor(path, this.selections);

  readonly serverPath = (path: string) => {
    const { remoteFolder } = this.config;
    return path ? `${remoteFolder}/${path}` : remoteFolder;
  };

  readonly assertOpen = () => this.#requests.assertOpen();

  assertLocalCommit(): void {
    this.#requests.assertGoesOn();
    const status = lstatSync(this.config.root, { throwIfNoEntry: false });
    if (!status?.isDirectory() || realpathSync.native(this.config.root) !== this.root)
      throw new Error(
        `Sync folder is unavailable or changed. Put “${this.config.root}” back, and sync goes on.`,
      );
    for (const { place, error } of this.#spelling.doubts())
      if (!this.waiting.has(place)) throw new Error(`${place}: ${error}`);
    const { folderHead } = this.memory;
    const proof =
      this.activeWorkspaceGeneration ??
      (folderHead?.version === 2 ? workspaceRootProof(folderHead.generation) : undefined);
    if (proof) assertWorkspaceRoot(this.root, proof);
    for (const path of this.#transfers.keys()) this.#assertTrackedParentGenerations(path);
  }

  async transferring<Result>(path: string, transfer: () => Promise<Result>): Promise<Result> {
    const count = (change: number) => {
      const now = (this.#transfers.get(path) ?? 0) + change;
      if (now > 0) this.#transfers.set(path, now);
      else this.#transfers.delete(path);
    };
    count(1);
    try {
      this.assertLocalCommit();
      this.options.assertRulesHold?.(path);
      return await transfer();
    } finally {
      count(-1);
    }
  }

  async fileList(): Promise<ServerFileRow[]> {
    const { rows, knowsFolders } = await readFileList((route, options) =>
      this.request(route, options),
    );
    this.serverKnowsFolders = knowsFolders;
    const below = `${this.serverPath("")}/`;
    const listed: ServerFileRow[] = [];
    const others: ServerFileRow[] = [];
    const heldThere = new Set<string>();
    const turn = takeTurns(() => this.assertOpen(), 100);
    for (const row of rows) {
      await turn();
      if (!row.path.startsWith(below)) {
        others.push(row);
        continue;
      }
      row.path = row.path.slice(below.length);
      if (isPassedBy(row.path, this.memory)) continue;
      listed.push(row);
      const rule = ruleFor(row.path, this.selections);
      if (rule?.mode === "two-way") continue;
      others.push(row);
      if (rule && this.config.held?.includes(rule)) heldThere.add(rule.path);
    }
    this.heldThere = heldThere;
    this.strays = others.length > 0 ? this.#strays(others) : new Map();
    this.passByOddRules(listed.map(({ path }) => path));
    return listed;
  }

  passByOddRules(remote: Iterable<string>): void {
    const doubts = [...this.#spelling.look(), ...remoteDoubts(remote, this.config.selections)];
    for (const { place, error, others } of doubts) this.waiting.addInDoubt(place, error, others);
  }

  /** A file that both sides have must not seem deleted because somebody moved it out of sight. */
  #strays(rows: ServerFileRow[]): Map<string, string> {
    const tracked = new Map([...this.memory.files].map(([path, { id }]) => [id, path]));
    const strays = new Map<string, string>();
    for (const { id, path } of rows) {
      const before = tracked.get(id);
      if (before !== undefined && modeFor(before, this.selections) === "two-way")
        strays.set(before, path);
    }
    return strays;
  }

  async request(route: string, { headers, ...request }: SyncRequest = {}): Promise<Response> {
    const { method = "GET" } = request;
    if (method !== "GET") {
      this.assertLocalCommit();
      this.options.assertRulesHold?.();
    }
    const root = this.activeWorkspaceRoot;
    return this.#requests.send(route, {
      ...request,
      headers: {
        ...headers,
        ...(root && {
          "X-Tamwick-Sync-Root-Id": root.id,
          "X-Tamwick-Sync-Root-Path": encodeURIComponent(root.path),
        }),
      },
    });
  }

  /** Other rules than the saved ones last from here on: what they leave out is forgotten. */
  #savedMemory(): SyncMemory {
    const { statePath, origin } = this.config;
    const places = { statePath, origin, root: this.root, selections: this.selections };
    const memory = new SyncMemory(places);
    if (!existsSync(statePath)) rememberFormerPairing(memory, places, this.config.remoteFolder);
    memory.save();
    return memory;
  }

  /** A file must not end up in a folder that has taken the place of the synced one. */
  #assertTrackedParentGenerations(path: string) {
    for (const folder of parentPaths(path)) {
      const receipt = this.memory.folders.get(folder);
      if (!receipt || this.memory.folderHead?.version !== 2) continue;
      const status = lstatSync(safePath(this.root, folder), {
        bigint: true,
        throwIfNoEntry: false,
      });
      if (status && !isSameDirectory(receipt, directoryStamp(status)))
        throw aboutOneEntry(
          `Another program has replaced the folder “${folder}”. This file is synced in the next round.`,
        );
    }
  }
}
