// What the parts of one cycle share. Once the cycle is ended, nothing goes on through it: whatever
// answer comes late finds it closed, also while the next one runs.

import { lstatSync, realpathSync } from "node:fs";
import { safePath } from "../../core/files/safe-path";
import type { SyncRule } from "../../core/model/connection-view";
import { modeFor, ruleFor } from "../sync-rules";
import { takeTurns } from "../turns";
import { readFileList } from "./file-list";
import {
  assertWorkspaceRoot,
  directoryStamp,
  isSameDirectory,
  workspaceRootProof,
} from "./folders/directory-generation";
import { parentPaths } from "./folders/folder-context";
import { isPassedBy } from "./lock-files";
import { aboutOneEntry } from "./one-entry";
import { remoteDoubts } from "./selection-spelling";
import type { ServerFileRow } from "./server-rows";
import type { SyncRequests } from "./sync-requests";
import { WaitingPlaces } from "./waiting-places";
import type { SyncRequest, SyncRules, WorkspaceSync } from "./workspace-sync";
import type { WorkspaceSyncClient } from "./workspace-sync-client";

export class RunningCycle implements WorkspaceSync {
  readonly config;
  readonly options;
  readonly root;
  readonly memory;
  readonly fingerprints;
  readonly setAside;
  readonly chosen: readonly SyncRule[];
  readonly selections: readonly SyncRule[];
  waiting = new WaitingPlaces();
  takenAway: string[] = [];
  strays: ReadonlyMap<string, string> = new Map();

  serverKnowsFolders = false;
  serverFolderMoveServerTime: number | null = null;
  activeWorkspaceRoot: WorkspaceSync["activeWorkspaceRoot"];
  activeWorkspaceGeneration: WorkspaceSync["activeWorkspaceGeneration"];

  readonly #client: WorkspaceSyncClient;
  readonly #requests: SyncRequests;
  /** How many transfers of each file are under way. */
  readonly #transfers = new Map<string, number>();

  constructor(client: WorkspaceSyncClient, { chosen, rules }: SyncRules, requests: SyncRequests) {
    this.config = client.config;
    this.options = client.options;
    this.root = client.root;
    this.memory = client.memory;
    this.fingerprints = client.fingerprints;
    this.setAside = client.setAside;
    this.chosen = chosen;
    this.selections = rules;
    this.#client = client;
    this.#requests = requests;
  }

  get heldThere() {
    return this.#client.heldThere;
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
    for (const { place, error } of this.#client.spelling.doubts(this.chosen))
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
      if (rule && !this.chosen.includes(rule)) heldThere.add(rule.path);
    }
    this.assertOpen();
    this.#client.heldThere = heldThere;
    this.strays = others.length > 0 ? this.#strays(others) : new Map();
    this.passByOddRules(listed.map(({ path }) => path));
    return listed;
  }

  passByOddRules(remote: Iterable<string>): void {
    const doubts = [
      ...this.#client.spelling.look(this.chosen),
      ...remoteDoubts(remote, this.chosen),
    ];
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
