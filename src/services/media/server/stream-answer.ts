// Answers players with the bytes of a title. Its playlists are rewritten, so that pages see
// nothing but private addresses; all else passes through as it comes.

import { setTimeout as pause } from "node:timers/promises";
import { wholeBody } from "../../../core/services/whole-body";
import type { AddressAnswer, AddressRequest } from "../../../shell/shell";
import { withAddresses } from "./hls-playlist";
import type { MediaConnection } from "./library-requests";
import { hasStream, type PlaybackGrant } from "./playback-grant";

const largestPlaylist = 2 * 1024 * 1024; // bytes

/** In ms, before a request that got no answer is sent again. Players themselves give up at once. */
const pauses = [250, 1_000, 2_500];

const passedOn = ["Content-Type", "Content-Length", "Content-Range", "Accept-Ranges"];

type StreamRequest = {
  grant: PlaybackGrant;
  /** "main", or the id of a playlist or segment. */
  asset: string;
  request: AddressRequest;
};

export async function streamAnswer(
  connection: MediaConnection,
  { grant, asset, request }: StreamRequest,
  renew: () => Promise<void>,
): Promise<AddressAnswer> {
  const { method, headers, signal } = request;
  const range = headers.get("range");
  const path = () =>
    asset === "main" ? grant.stream!.path : grant.assets.pathOf(asset, grant.stream!.path);

  async function ask(): Promise<{ path: string; answer: Response } | undefined> {
    if (!hasStream(grant)) await renew();
    const asked = path();
    if (!asked) return undefined;
    const answer = await connection.libraryRequest(asked, {
      method: method as "GET" | "HEAD",
      ...(range && { headers: { Range: range } }),
      signal,
    });
    return { path: asked, answer };
  }

  try {
    let reply = await askAgain(ask, signal);
    if (reply?.answer.status === 401 && hasStream(grant)) {
      // The server's clock is ahead of ours, or it has forgotten the ticket.
      await reply.answer.body?.cancel();
      grant.stream!.expires = 0;
      reply = await ask();
    }
    if (!reply) return notFound;
    const { answer } = reply;
    if (!answer.ok) {
      await answer.body?.cancel();
      return refused(answer.status);
    }
    const fields = passedOn.flatMap((name) => {
      const value = answer.headers.get(name);
      return value === null ? [] : [[name, value]];
    });
    const known = { "Cache-Control": "private, no-store", ...Object.fromEntries(fields) };
    if (method === "HEAD") return { status: answer.status, headers: known };
    if (!/\.m3u8(\?|$)/.test(reply.path))
      return { status: answer.status, headers: known, body: answer.body ?? "" };

    const playlist = await wholeBody(answer, {
      largest: largestPlaylist,
      tooLarge: "This playlist is too large.",
      endsWhenSilent: true,
      signal,
    });
    const idOf = grant.assets.idsIn(reply.path, connection.settings.origin);
    return {
      status: 200,
      headers: {
        "Cache-Control": "private, no-store",
        "Content-Type": "application/vnd.apple.mpegurl",
      },
      body: await withAddresses(
        playlist.toString(),
        (address) => `tamwick://zezavav/server-media/${grant.key}/${idOf(address)}`,
      ),
    };
  } catch {
    return {
      status: 503,
      headers: { "Cache-Control": "no-store" },
      body: "Reconnect to your server and select this media again.",
    };
  }
}

export const notFound: AddressAnswer = { status: 404, body: "Not found" };

function refused(status: number): AddressAnswer {
  const body =
    status === 401 ? "Server connection expired." : "The server could not play this item.";
  return { status, headers: { "Cache-Control": "no-store" }, body };
}

async function askAgain<Reply>(ask: () => Promise<Reply>, signal: AbortSignal): Promise<Reply> {
  for (const wait of pauses) {
    try {
      return await ask();
    } catch (error) {
      if (signal.aborted) throw error;
      await pause(wait, undefined, { signal });
    }
  }
  return ask();
}
