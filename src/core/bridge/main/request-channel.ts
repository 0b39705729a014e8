// The main process's end of the command channel. Only the application's own page is
// answered. Every failure travels back as a sentence; none is thrown at the channel.

import type { Messages, Sender } from "../../../shell/shell";
import type { DocumentModel } from "../../model/document-model";
import type { FirstLook } from "../../model/first-look";
import { changeBetween } from "../change-between";
import type { ZezavavReply, ZezavavRequest } from "../envelope";
import type { Change } from "../model-change";
import { lookEndedMessage, SentAhead } from "../sent-ahead";
import { listName, TravelledLists } from "../travelled-lists";
import { fileIn, TravelledModels, withModel, type FileRecord } from "../travelled-models";
import { withChange } from "../with-change";

type CommandChannel = {
  messages: Messages;
  isTrusted(sender: Sender): boolean;
  dispatch(command: string, payload: object): Promise<unknown>;
  /** Sends to the page that asks. */
  send(name: string, value: unknown): void;
};

/** Gives what shows a large workbook ahead of the answer that it will be in. */
export function handleZezavavRequest({
  messages,
  isTrusted,
  dispatch,
  send,
}: CommandChannel): FirstLook {
  const models = new TravelledModels(-1);
  const lists = new TravelledLists();
  const ahead = new SentAhead(send);
  let unanswered = 0;

  messages.onRequest("zezavav:request", async (message, sender): Promise<ZezavavReply> => {
    unanswered += 1;
    try {
      if (!isTrusted(sender)) throw new Error("Zezavav command rejected.");
      const request = checkedRequest(message);
      const known = knownModel(request);
      const payload = completePayload(request, known);
      if (!payload) return { ok: false, missing: true };
      const value = await dispatch(request.command, payload);
      if (request.command === "closeDocument") models.forget(payload);
      const list = listName(request.command, payload);
      if (list !== undefined)
        return { ok: true, ...lists.shortened(value as never, list, request.knownList) };
      return shortReply(value, { id: payload.id, model: payload.model ?? known });
    } catch (error) {
      const failure = error as Error & { code?: string };
      const sentence = failure.message || "The action could not be completed.";
      return { ok: false, error: sentence, code: failure.code };
    } finally {
      unanswered -= 1;
      if (unanswered === 0) ahead.forget();
    }
  });

  function knownModel({ payload, known }: ZezavavRequest): DocumentModel | undefined {
    const last = models.last(payload);
    return last && last.number === known ? last.model : undefined;
  }

  /** The payload with its model. Nothing when what it is made from isn't here. */
  function completePayload(
    { payload, model: number, change }: ZezavavRequest,
    known: DocumentModel | undefined,
  ): FileRecord | undefined {
    if (number === undefined) return payload;
    const file: FileRecord = { ...payload };
    if (!file.model) {
      if (!known) return undefined;
      file.model = change ? changedModel(known, change) : known;
    }
    models.keep(file, number);
    return file;
  }

  /** `base` is the file's model as the page has it. */
  function shortReply(value: unknown, base: FileRecord): ZezavavReply {
    const file = fileIn(value);
    if (!file.model) return { ok: true, value };
    if (!base.model || file !== value || file.id !== base.id)
      return {
        ok: true,
        value: withModel(value, ahead.named(file.model)),
        model: models.keep(file),
      };
    const change = changeBetween(base.model, file.model);
    const model = change && models.keep(file);
    return { ok: true, value: { ...file, model: undefined }, hasModel: true, change, model };
  }

  return {
    cells: (cells) => ahead.addCells(cells),
    view: (view) => ahead.addView(view),
    end: (id) => send(lookEndedMessage, id),
  };
}

function changedModel(known: DocumentModel, change: Change): DocumentModel {
  try {
    return withChange(known, change) as DocumentModel;
  } catch {
    throw new Error("Invalid zezavav command.");
  }
}

function checkedRequest(message: unknown): ZezavavRequest {
  const request = message as ZezavavRequest | undefined;
  const { command, payload } = request ?? {};
  if (typeof command !== "string" || typeof payload !== "object" || payload === null)
    throw new Error("Invalid zezavav command.");
  return request!;
}
