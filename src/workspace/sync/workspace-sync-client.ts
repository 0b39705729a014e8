// Keeps the workspace and its folder on the user's server in step. There is one client for each
// pairing. It keeps what one cycle has found out for the next, and each cycle is given its own rules
// and its own end.

import { lstatSync, realpathSync } from "node:fs";
import type { SyncRule } from "../../core/model/connection-view";
import type { LocalSyncChange } from "../../core/services/workspace";
import { validOrigin } from "../connection/network-route";
import { pendingFolderMove } from "./folders/move-folders";
import { rememberFormerPairing } from "./former-pairing";
import { assertFollows, rememberLocalOperation } from "./local-operations";
import { RunningCycle } from "./running-cycle";
import { runCycle } from "./sync-cycle";
import { SyncKnowledge } from "./sync-knowledge";
import { SyncMemory } from "./sync-memory";
import { SyncRequests } from "./sync-requests";
import type {
  ConnectedSync,
  CycleResult,
  MakeSync,
  SyncConfig,
  SyncOptions,
} from "./workspace-sync";

export const makeWorkspaceSync: MakeSync = (config, options) =>
  new WorkspaceSyncClient(config, options);

export class WorkspaceSyncClient implements ConnectedSync {
  readonly config: SyncConfig;
  readonly options: SyncOptions;
  readonly root: string;
  readonly memory: SyncMemory;
  readonly knowledge: SyncKnowledge;

  constructor(config: SyncConfig, options: SyncOptions) {
    validOrigin(config.origin);
    this.config = config;
    this.options = options;
    this.root = realpathSync.native(config.root);
    if (lstatSync(config.root).isSymbolicLink()) throw new Error("Select a real local folder");
    this.knowledge = new SyncKnowledge(this.root);
    const { statePath, origin } = config;
    const places = { statePath, origin, root: this.root };
    this.memory = new SyncMemory(places);
    if (this.memory.isNew) rememberFormerPairing(this.memory, places, config.remoteFolder);
  }

  get folderState() {
    return this.memory.folderHead;
  }

  pendingFolderMove() {
    return pendingFolderMove(this);
  }

  async cycle(chosen: readonly SyncRule[], signal: AbortSignal): Promise<CycleResult> {
    const { memory, config, options } = this;
    const rules = memory.useRules(chosen);
    const route = options.route();
    if (!route.allowed) {
      const files = memory.files.size + memory.moved.size;
      return { paused: true, reason: route.reason, files, issues: [] };
    }
    const end = new AbortController();
    const signals = AbortSignal.any([signal, end.signal]);
    const requests = new SyncRequests(config.token, options, signals);
    try {
      return await runCycle(new RunningCycle(this, rules, requests));
    } finally {
      end.abort(); // what a failed step has left under way ends with it
    }
  }

  recordLocalOperation(change: LocalSyncChange, chosen: readonly SyncRule[]): void {
    rememberLocalOperation(this, change, chosen);
  }

  assertFollows(change: LocalSyncChange, chosen: readonly SyncRule[]): void {
    assertFollows(this, change, chosen);
  }
}
