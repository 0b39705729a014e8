// The page's end of the command channel.

import type { PageChannel } from "../../../shell/shell";
import type { DocumentModel } from "../../model/document-model";
import type { VideoWindowState } from "../../model/media";
import type { ZezavavStatus } from "../../model/zezavav-status";
import { commands } from "../commands";
import type { FileRecord, ZezavavReply, ZezavavRequest } from "../envelope";
import type { Tamwick } from "../tamwick";

export function createTamwick(channel: PageChannel): Tamwick {
  const models = new SentModels();

  async function request(command: string, payload: object = {}): Promise<unknown> {
    if (!commands.has(command)) throw new Error("Unsupported zezavav command.");
    const send = (message: ZezavavRequest) =>
      channel.request("zezavav:request", message) as Promise<ZezavavReply>;

    const message = models.message(command, payload);
    let reply = await send(message);
    if (!reply.ok && "missing" in reply) reply = await send({ ...message, payload });
    if (!reply.ok) throw failure(reply);
    if (command === "closeDocument") models.forget((payload as FileRecord).id);
    const { value, sameModel } = reply;
    return sameModel ? { ...(value as object), model: (payload as FileRecord).model } : value;
  }

  return Object.freeze<Tamwick>({
    request: request as Tamwick["request"],
    onShellOpen: (callback) => channel.on("zezavav:shell-open", () => callback()),
    onStatus: (callback) =>
      channel.on("zezavav:status", (status) => callback(status as ZezavavStatus)),
    onVideoWindowChange: (callback) =>
      channel.on("zezavav:video-window-status", (state) => callback(state as VideoWindowState)),
    onFlush: (callback) =>
      channel.on("zezavav:flush", async (id) => {
        if (!id) return;
        const answer = await flushed(callback);
        channel.send("zezavav:flushed", { id, ...answer });
      }),
  });
}

async function flushed(callback: () => void | Promise<void>) {
  try {
    await callback();
    return { ok: true };
  } catch (error) {
    const message = error instanceof Error ? error.message : String(error ?? "");
    return { ok: false, error: message || "Finish or cancel the current edit before closing." };
  }
}

function failure(reply: ZezavavReply & { ok: false }): Error {
  if ("missing" in reply) return new Error("The action could not be completed.");
  const { code, error } = reply;
  return Object.assign(new Error(error), code !== undefined && { code });
}

/** The last model that was sent of each open file. */
class SentModels {
  #count = 0;
  #last = new Map<unknown, { number: number; model: DocumentModel }>();

  /** Leaves out a model that the main process already has. */
  message(command: string, payload: object): ZezavavRequest {
    const { id, model } = (payload ?? {}) as FileRecord;
    if (typeof id !== "string" || !model) return { command, payload };
    const last = this.#last.get(id);
    if (last?.model === model)
      return { command, payload: { ...payload, model: undefined }, model: last.number };
    const number = (this.#count += 1);
    this.#last.set(id, { number, model });
    return { command, payload, model: number };
  }

  forget(id: unknown) {
    this.#last.delete(id);
  }
}
