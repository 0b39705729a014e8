// What the parts of one cycle share. Once the cycle has to end, nothing goes on through it, neither
// here nor on the server. The next one only begins when it has ended.

import { lstatSync, realpathSync } from "node:fs";
import { safePath } from "../../core/files/safe-path";
import type { SyncRule } from "../../core/model/connection-view";
import { isLockFile } from "../../core/model/workspace-path";
import { modeFor, type HoldingRules, type SyncMode } from "../sync-rules";
import { takeTurns } from "../turns";
import { readFileList } from "./file-list";
import {
  assertWorkspaceRoot,
  directoryStamp,
  isSameDirectory,
  workspaceRootProof,
} from "./folders/directory-generation";
import { parentPaths } from "./folders/folder-context";
import { aboutOneEntry } from "./one-entry";
import { remoteDoubts } from "./selection-spelling";
import type { FolderRow, ServerFileRow } from "./server-rows";
import type { SyncKnowledge } from "./sync-knowledge";
import type { SyncMemory } from "./sync-memory";
import type { SyncRequest, SyncRequests } from "./sync-requests";
import type { DirectoryProof, FolderReceipt } from "./sync-state";
import { WaitingPlaces } from "./waiting-places";
import type { SyncConfig, SyncOptions } from "./workspace-sync";
import type { WorkspaceSyncClient } from "./workspace-sync-client";

export class RunningCycle {
  readonly config: SyncConfig;
  readonly options: SyncOptions;
  /** The real path of the workspace. */
  readonly root: string;
  /** What both sides agreed on, and what is still to be carried to the server. */
  readonly memory: SyncMemory;
  readonly knowledge: SyncKnowledge;
  /** The rules that people chose. */
  readonly chosen: readonly SyncRule[];
  /** All that hold. */
  readonly selections: readonly SyncRule[];

  waiting = new WaitingPlaces();
  /**
   * Folders that could not be carried over as one. Their files go one by one, and what is
   * left of them at their old place goes at the end of the cycle, once it is empty.
   */
  readonly dissolved = new Map<string, FolderReceipt>();
  /**
   * Files that both sides had, and their paths on the server now: outside of what is synced with this
   * computer. From the latest list.
   */
  strays: ReadonlyMap<string, string> = new Map();
  /** The latest list came from a server that knows folders. */
  serverKnowsFolders = false;
  /** The clock of a server that moves folders as a whole, in its latest list of folders. */
  serverFolderMoveServerTime: number | null = null;
  /** The workspace's folder on the server, which every request then names. */
  activeWorkspaceRoot: Pick<FolderRow, "id" | "path"> | undefined;
  /** The workspace folder, once it is proven to be the one of the saved state. */
  activeWorkspaceGeneration: DirectoryProof | undefined;

  readonly #requests: SyncRequests;
  /** Files that are on their way. */
  readonly #transfers = new Set<string>();

  constructor(
    { config, options, root, memory, knowledge }: WorkspaceSyncClient,
    { chosen, rules }: HoldingRules,
    requests: SyncRequests,
  ) {
    this.config = config;
    this.options = options;
    this.root = root;
    this.memory = memory;
    this.knowledge = knowledge;
    this.chosen = chosen;
    this.selections = rules;
    this.#requests = requests;
  }

  /** Places that wait are "off". */
  readonly modeFor = (path: string): SyncMode =>
    this.waiting.has(path) ? "off" : modeFor(path, this.selections);

  /** Where a workspace path is on the server. The empty one is the workspace itself. */
  serverPath(path: string): string {
    const { remoteFolder } = this.config;
    return path ? `${remoteFolder}/${path}` : remoteFolder;
  }

  /** Only asks whether the cycle goes on. For long work, again and again. */
  readonly assertOpen = (): void => this.#requests.assertOpen();

  /** Run before every change here, and again after every wait for the server. */
  assertLocalCommit(): void {
    this.#requests.assertGoesOn();
    const status = lstatSync(this.config.root, { throwIfNoEntry: false });
    if (!status?.isDirectory() || realpathSync.native(this.config.root) !== this.root)
      throw new Error(
        `Sync folder is unavailable or changed. Put “${this.config.root}” back, and sync goes on.`,
      );
    for (const { place, error } of this.knowledge.spelling.doubts(this.chosen))
      if (!this.waiting.has(place)) throw new Error(`${place}: ${error}`);
    const { folderHead } = this.memory;
    const proof =
      this.activeWorkspaceGeneration ??
      (folderHead?.version === 2 ? workspaceRootProof(folderHead.generation) : undefined);
    if (proof) assertWorkspaceRoot(this.root, proof);
    for (const path of this.#transfers) this.#assertTrackedParentGenerations(path);
  }

  /** Runs a change of one file, here or there. The folders around it must stay the same meanwhile. */
  async transferring<Result>(path: string, transfer: () => Promise<Result>): Promise<Result> {
    this.#transfers.add(path);
    try {
      this.assertLocalCommit();
      return await transfer();
    } finally {
      this.#transfers.delete(path);
    }
  }

  /** All files in the workspace's folder on the server, by workspace path. */
  async fileList(): Promise<ServerFileRow[]> {
    const { rows, knowsFolders } = await readFileList((route, options) =>
      this.request(route, options),
    );
    this.serverKnowsFolders = knowsFolders;
    const below = `${this.serverPath("")}/`;
    const listed: ServerFileRow[] = [];
    const others: Pick<ServerFileRow, "id" | "path">[] = [];
    const turn = takeTurns(() => this.assertOpen(), 100);
    for (const row of rows) {
      await turn();
      const { path } = row;
      const isBelow = path.startsWith(below);
      if (isBelow) row.path = path.slice(below.length);
      if (isBelow && isLockFile(row.path)) continue;
      if (isBelow) listed.push(row);
      if (!isBelow || modeFor(row.path, this.selections) !== "two-way")
        others.push({ id: row.id, path });
    }
    this.assertOpen();
    this.strays = others.length > 0 ? this.#strays(others) : new Map();
    this.passByOddRules(listed.map(({ path }) => path));
    return listed;
  }

  /** Folders that a sync rule spells unlike the disk, or unlike these paths of the server, wait. */
  passByOddRules(remote: Iterable<string>): void {
    const doubts = [
      ...this.knowledge.spelling.look(this.chosen),
      ...remoteDoubts(remote, this.chosen),
    ];
    for (const { place, error, others } of doubts) this.waiting.addInDoubt(place, error, others);
  }

  /** A file that both sides have must not seem deleted because somebody moved it out of sight. */
  #strays(rows: readonly Pick<ServerFileRow, "id" | "path">[]): Map<string, string> {
    const tracked = new Map([...this.memory.files].map(([path, { id }]) => [id, path]));
    const strays = new Map<string, string>();
    for (const { id, path } of rows) {
      const before = tracked.get(id);
      if (before !== undefined && modeFor(before, this.selections) === "two-way")
        strays.set(before, path);
    }
    return strays;
  }

  /**
   * `route` begins below "/api/native". What changes the server is sent only while
   * `assertLocalCommit` holds. A refusal of the server carries its `status`.
   */
  async request(route: string, { headers, ...request }: SyncRequest = {}): Promise<Response> {
    const { method = "GET" } = request;
    if (method !== "GET") this.assertLocalCommit();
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
          `A tracked local parent folder identity changed during file synchronization. Another program has replaced “${folder}”, and this file is synced in the next round.`,
        );
    }
  }
}
