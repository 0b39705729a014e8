// A connection manager in a folder of its own, with a credential store that the test
// locks, sync clients that the test plays, and a server that pairs.

import { mkdirSync } from "node:fs";
import path from "node:path";
import { onTestFinished } from "vitest";
import { scratchFolder } from "../../../core/files/testing/scratch-folder";
import type { SyncRule } from "../../../core/model/connection-view";
import type { LocalSyncChange } from "../../../core/services/workspace";
import type { Answer } from "../../../testing/server/answers";
import { serverForTest } from "../../../testing/server/server-for-test";
import { TestServer } from "../../../testing/server/test-server";
import type { ConnectedSync, CycleResult, SyncOptions } from "../../sync/workspace-sync";
import { ConnectionManager } from "../connection-manager";
import { httpsClients } from "../https-client";
import { serverOfRoutes } from "./server-of-routes";

export const upToDate: CycleResult = { files: 0, issues: [] };

class PlayedSync implements ConnectedSync {
  folderState: ConnectedSync["folderState"];
  readonly changes: LocalSyncChange[] = [];
  /** Both are those of the latest cycle. */
  rules: readonly SyncRule[] = [];
  signal: AbortSignal | undefined;
  cycles = 0;
  /** Ends the running cycle. */
  end: (result: CycleResult | Error) => void = () => {};

  constructor(
    readonly config: ConnectedSync["config"],
    readonly options: SyncOptions,
  ) {}

  pendingFolderMove() {
    return this.folderState?.pendingMove;
  }

  cycle(rules: readonly SyncRule[], signal: AbortSignal) {
    this.cycles += 1;
    this.rules = rules;
    this.signal = signal;
    return new Promise<CycleResult>((resolve, reject) => {
      this.end = (result) => (result instanceof Error ? reject(result) : resolve(result));
      signal.addEventListener("abort", () => reject(new Error("Zezavav sync stopped.")));
    });
  }

  recordLocalOperation(change: LocalSyncChange) {
    this.changes.push(change);
  }

  assertFollows() {}
}

/** With a receipt, the server gives that one to whoever pairs. */
export async function testConnection(receipt?: Answer) {
  const folder = scratchFolder();
  const workspace = path.join(folder, "Tamwick");
  const dataDirectory = path.join(folder, "data");
  for (const directory of [workspace, dataDirectory]) mkdirSync(directory);
  const server = receipt
    ? await serverOfRoutes({ "POST /api/native/pair": () => receipt })
    : await serverForTest();
  const code = server instanceof TestServer ? server.pairing.code() : "ABC-123";
  const { origin } = server;
  const vault = { isLocked: false, asked: 0 };
  const clients: PlayedSync[] = [];
  const play: { syncFailure?: Error | undefined } = {};

  async function sealed<Value>(make: () => Value): Promise<Value> {
    vault.asked += 1;
    if (vault.isLocked) throw new Error("The credential store is locked.");
    return make();
  }

  function open() {
    const manager = new ConnectionManager({
      dataDirectory,
      workspace,
      seal: (text) => sealed(() => Buffer.from(text).map((byte) => byte ^ 0x55)),
      unseal: (bytes) => sealed(() => Buffer.from(bytes.map((byte) => byte ^ 0x55)).toString()),
      ...httpsClients({ ca: server.certificate }),
      makeSync(config, options) {
        if (play.syncFailure) throw play.syncFailure;
        const client = new PlayedSync(config, options);
        clients.push(client);
        return client;
      },
    });
    onTestFinished(() => manager.close());
    return manager;
  }

  return {
    clients,
    dataDirectory,
    /** The same installation, started again. */
    open,
    origin,
    play,
    server,
    vault,
    workspace,
    /** Paired, with the first cycle under way. */
    async paired() {
      const manager = open();
      await manager.configure({ origin, networkPolicy: "any" });
      await manager.pair(` ${code} `);
      return manager;
    },
  };
}
