// The main process's end of the command channel. Only the application's own page is
// answered. Every failure travels back as a sentence; none is thrown at the channel.

import type { Messages, Sender } from "../../../shell/shell";
import type { DocumentModel } from "../../model/document-model";
import type { FileRecord, ZezavavReply, ZezavavRequest } from "../envelope";

export type CommandChannel = {
  messages: Messages;
  isTrusted(sender: Sender): boolean;
  dispatch(command: string, payload: object): Promise<unknown>;
};

export function answerCommands({ messages, isTrusted, dispatch }: CommandChannel): void {
  const models = new ReceivedModels();

  messages.onRequest("zezavav:request", async (message, sender): Promise<ZezavavReply> => {
    try {
      if (!isTrusted(sender)) throw new Error("Zezavav command rejected.");
      const request = checkedRequest(message);
      const payload = models.complete(request);
      if (!payload) return { ok: false, missing: true };
      const value = await dispatch(request.command, payload);
      if (request.command === "closeDocument") models.forget((payload as FileRecord).id);
      return answer(value, payload);
    } catch (error) {
      const failure = error as Error & { code?: string };
      const sentence = failure.message || "The action could not be completed.";
      return { ok: false, error: sentence, code: failure.code };
    }
  });
}

function checkedRequest(message: unknown): ZezavavRequest {
  const request = message as ZezavavRequest | undefined;
  const { command, payload } = request ?? {};
  if (typeof command !== "string" || typeof payload !== "object" || payload === null)
    throw new Error("Invalid zezavav command.");
  return request!;
}

/** The page already has the model that it sent. */
function answer(value: unknown, payload: FileRecord): ZezavavReply {
  const { model } = (value ?? {}) as FileRecord;
  if (!model || model !== payload.model) return { ok: true, value };
  return { ok: true, value: { ...(value as object), model: undefined }, sameModel: true };
}

/** The last model that the page sent of each open file. */
class ReceivedModels {
  #last = new Map<unknown, { number: number; model: DocumentModel }>();

  /** The payload with its model. Nothing when the model isn't here. */
  complete({ payload, model: number }: ZezavavRequest): object | undefined {
    if (number === undefined) return payload;
    const { id, model } = payload as FileRecord;
    if (model) {
      this.#last.set(id, { number, model });
      return payload;
    }
    const last = this.#last.get(id);
    return last?.number === number ? { ...payload, model: last.model } : undefined;
  }

  forget(id: unknown) {
    this.#last.delete(id);
  }
}
