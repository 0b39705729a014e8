// A program of its own: lists folders in a thread, so that large ones don't hold up the
// main process. Answers one request after the other.

import { parentPort, workerData } from "node:worker_threads";
import type { CatalogReply, CatalogRequest, CatalogStart } from "./catalog-messages";
import { WorkspaceFiles } from "./workspace-files";

const { workspace, rootIdentity } = workerData as CatalogStart;
const files = new WorkspaceFiles(workspace);
if (files.identity !== rootIdentity)
  throw new Error("The workspace changed before local browsing started.");

parentPort!.on("message", ({ id, payload }: CatalogRequest) => {
  parentPort!.postMessage(reply(id, payload));
});

function reply(id: number, payload: CatalogRequest["payload"]): CatalogReply {
  try {
    return { id, ok: true, value: files.list(payload) };
  } catch (error) {
    const { message, code } = error as Error & { code?: string };
    return { id, ok: false, error: message, code };
  }
}
