// The main process's side of the thread that lists folders.

import { lstatSync } from "node:fs";
import path from "node:path";
import { Worker } from "node:worker_threads";
import type { WorkspaceListing, WorkspaceListRequest } from "../../core/model/workspace-files";
import type { WorkspaceCatalog as WorkspaceCatalogService } from "../../core/services/workspace";
import { entryIdentity } from "../entry-identity";
import type { CatalogReply, CatalogRequest, CatalogStart } from "./catalog-messages";

const mostPending = 4;
const longestListing = 30_000; // ms

type Pending = {
  resolve: (listing: WorkspaceListing) => void;
  reject: (error: Error) => void;
  timer: NodeJS.Timeout;
};

export class WorkspaceCatalog implements WorkspaceCatalogService {
  readonly #program: string;
  readonly #start: CatalogStart;
  readonly #pending = new Map<number, Pending>();
  /** Begins with the first listing: many people never open the files section. */
  #worker: Worker | undefined;
  #latestId = 0;
  #failure: Error | undefined;
  #isClosed = false;

  /** `program` is the built file of `catalog-program`. */
  constructor(workspace: string, program: string) {
    const folder = path.resolve(workspace);
    const rootIdentity = entryIdentity(lstatSync(folder, { bigint: true }));
    this.#start = { workspace: folder, rootIdentity };
    this.#program = program;
  }

  list(payload: WorkspaceListRequest = {}): Promise<WorkspaceListing> {
    return new Promise((resolve, reject) => {
      if (this.#failure) throw this.#failure;
      if (this.#pending.size >= mostPending)
        throw new Error("Wait for local files to finish loading before refreshing again.");
      const id = (this.#latestId += 1);
      const request: CatalogRequest = { id, payload };
      this.#worker ??= this.#startWorker();
      this.#worker.postMessage(request);
      const timer = setTimeout(() => this.#giveUp(), longestListing);
      this.#pending.set(id, { resolve, reject, timer });
    });
  }

  async close(): Promise<void> {
    this.#isClosed = true;
    this.#fail(new Error("The local file browser is closed."));
    await this.#worker?.terminate();
  }

  #startWorker(): Worker {
    const worker = new Worker(this.#program, { workerData: this.#start });
    worker.on("message", (reply: CatalogReply) => this.#settle(reply));
    worker.on("error", (error) => this.#fail(error));
    worker.on("exit", () => {
      if (!this.#isClosed)
        this.#fail(
          new Error(
            "The local file browser stopped. Reopen Tamwick to continue browsing; your files are preserved.",
          ),
        );
    });
    return worker;
  }

  #settle(reply: CatalogReply) {
    const pending = this.#pending.get(reply.id);
    if (!pending) return;
    this.#pending.delete(reply.id);
    clearTimeout(pending.timer);
    if (reply.ok) pending.resolve(reply.value);
    else pending.reject(Object.assign(new Error(reply.error), reply.code && { code: reply.code }));
  }

  #giveUp() {
    this.#fail(new Error("The local file listing timed out. Your files are preserved."));
    void this.#worker?.terminate();
  }

  /** For good. */
  #fail(error: Error) {
    this.#failure = error;
    for (const { reject, timer } of this.#pending.values()) {
      clearTimeout(timer);
      reject(error);
    }
    this.#pending.clear();
  }
}
