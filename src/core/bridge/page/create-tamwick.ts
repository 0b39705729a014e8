// The page's end of the command channel.

import type { PageChannel } from "../../../shell/shell";
import type { VideoWindowState } from "../../model/media";
import type { ZezavavStatus } from "../../model/zezavav-status";
import { changeBetween } from "../change-between";
import { commands } from "../commands";
import type { ZezavavReply, ZezavavRequest } from "../envelope";
import {
  ArrivedAhead,
  type CellsAhead,
  cellsAheadMessage,
  lookEndedMessage,
  type ViewAhead,
  viewAheadMessage,
} from "../sent-ahead";
import type { Tamwick } from "../tamwick";
import { listName, TravelledLists } from "../travelled-lists";
import { fileIn, TravelledModels, withModel, type FileRecord } from "../travelled-models";
import { withChange } from "../with-change";
import { FirstLooks } from "./first-looks";

/**
 * Requests go out with only what differs from the models and lists kept here, and replies are
 * completed from the same ones. Every request shares this state, so the order of reading and
 * keeping it matters.
 */
export function createTamwick(channel: PageChannel): Tamwick {
  const models = new TravelledModels(1);
  const lists = new TravelledLists();
  const ahead = new ArrivedAhead();
  const looks = new FirstLooks();
  let unanswered = 0;
  channel.on(cellsAheadMessage, (message) => ahead.addCells(message as CellsAhead));
  // Stores the model under its number, which onFirstLook and the opening reply then look up, and
  // makes requests for this file wait.
  channel.on(viewAheadMessage, (message) => {
    ahead.addView(message as ViewAhead);
    looks.begin((message as ViewAhead).view.id);
  });
  channel.on(lookEndedMessage, (id) => looks.end(id, "refused"));

  async function request(command: string, payload?: object): Promise<unknown> {
    unanswered += 1;
    try {
      // Without this await, the count would fall before the reply is completed, and the cells it
      // names could be forgotten.
      return await answerTo(command, payload);
    } finally {
      unanswered -= 1;
      // With two requests under way, the first to end leaves 1, so what arrived for the other
      // stays. Those waiting for a look count too.
      if (unanswered === 0) ahead.forget();
    }
  }

  async function answerTo(command: string, payload: object = {}): Promise<unknown> {
    if (!commands.has(command)) throw new Error("Unsupported zezavav command.");
    const file = payload as FileRecord;
    const look = looks.of(file);
    // Comes before the model is looked up: once the file is open, its model has been kept. A
    // refused file throws here, and nothing is sent.
    if (look) await look;
    // Taken before shortMessage keeps the payload's model, and before other requests can keep
    // newer ones during the wait.
    const known = models.last(file);
    const list = listName(command, payload);
    const knownList = lists.last(list);
    const message = { ...shortMessage(command, file), knownList: knownList?.number };
    let reply = await send(message);
    // Sent once more in full, under the number already given to the model. If something is missing
    // again, the request fails.
    if (!reply.ok && "missing" in reply)
      reply = await send({ command, payload, model: message.model });
    if (!reply.ok) throw failure(reply);
    if (command === "closeDocument") models.forget(file);
    if (list !== undefined && reply.list)
      return lists.completed(reply.value as never, list, reply.list, knownList);
    return completeValue(reply, file?.model ?? known?.model);
  }

  function send(message: ZezavavRequest) {
    return channel.request("zezavav:request", message) as Promise<ZezavavReply>;
  }

  /** Leaves out what the main process already has. */
  function shortMessage(command: string, payload: FileRecord): ZezavavRequest {
    const last = models.last(payload);
    const known = last?.number;
    if (!payload?.model) return { command, payload, known };
    if (!last) return { command, payload, model: models.keep(payload) };
    // The same model gives no change and stays under its known number; a different one is kept
    // anew, and only the change travels.
    const change = changeBetween(last.model, payload.model);
    const model = models.keep(payload, change ? undefined : known);
    return { command, payload: { ...payload, model: undefined }, known, model, change };
  }

  /** `base` is the model that the page knew when it asked. */
  function completeValue(reply: ZezavavReply & { ok: true }, base: unknown): unknown {
    const { hasModel, change, model: number } = reply;
    let { value } = reply;
    const { model: arrived } = fileIn(value);
    // A model left out of the reply is the base, with the change applied if there is one.
    // Otherwise it came whole, or as numbers for what was sent ahead.
    if (hasModel) value = { ...(value as object), model: change ? withChange(base, change) : base };
    else if (arrived) value = withModel(value, ahead.completed(arrived));
    // Kept before the look ends, so that requests waiting for this file find its model.
    if (number !== undefined) models.keep(fileIn(value), number);
    looks.end(fileIn(value).id, "open");
    return value;
  }

  return Object.freeze<Tamwick>({
    request: request as Tamwick["request"],
    onShellOpen: (callback) => channel.on("zezavav:shell-open", () => callback()),
    onFirstLook: (callback) =>
      channel.on(viewAheadMessage, (message) => {
        const { number, view } = message as ViewAhead;
        callback({ ...view, model: ahead.completed(number) });
      }),
    onLookEnded: (callback) => channel.on(lookEndedMessage, (id) => callback(id as string)),
    onStatus: (callback) =>
      channel.on("zezavav:status", (status) => callback(status as ZezavavStatus)),
    onVideoWindowChange: (callback) =>
      channel.on("zezavav:video-window-status", (state) => callback(state as VideoWindowState)),
    onAskedAbout: (callback) => channel.on("zezavav:asked-about", (id) => callback(id as string)),
    onFlush: (callback) =>
      channel.on("zezavav:flush", async (id) => {
        if (!id) return;
        // A failing callback becomes an answer too, so the main process hears of it under the same
        // id.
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
    // An error without words, such as a thrown undefined, gets this sentence.
    return { ok: false, error: message || "Finish or cancel the current edit before closing." };
  }
}

function failure(reply: ZezavavReply & { ok: false }): Error {
  if ("missing" in reply) return new Error("The action could not be completed.");
  const { code, error } = reply;
  // Without a code, Object.assign receives false and adds nothing.
  return Object.assign(new Error(error), code !== undefined && { code });
}
