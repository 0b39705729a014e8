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

const passedOn = ["Content-Length", "Content-Range", "Accept-Ranges"];

type StreamRequest = {
  connection: MediaConnection;
  grant: PlaybackGrant;
  /** "main", or the id of a playlist or segment. */
  asset: string;
  request: AddressRequest;
  /** Gives the grant a new ticket. */
  renew: () => Promise<void>;
};

/** What the server said, and the path that it was asked for. */
type Reply = { path: string; answer: Response };

export async function streamAnswer(stream: StreamRequest): Promise<AddressAnswer> {
  try {
    const reply = await replyFor(stream);
    if (!reply) return notFound;
    const { path, answer } = reply;
    if (!answer.ok) {
      await answer.body?.cancel();
      return refused(answer.status);
    }
    if (stream.request.method === "GET" && /\.m3u8(\?|$)/.test(path))
      return await playlistAnswer(stream, reply);
    const headers: Record<string, string> = {
      "Cache-Control": "private, no-store",
      "Content-Type": playableType(answer.headers.get("content-type")),
      "X-Content-Type-Options": "nosniff",
    };
    for (const name of passedOn) {
      const value = answer.headers.get(name);
      if (value !== null) headers[name] = value;
    }
    return { status: answer.status, headers, body: answer.body ?? "" };
  } catch {
    return {
      status: 503,
      headers: { "Cache-Control": "no-store" },
      body: "Reconnect to your server and select this media again.",
    };
  }
}

/** Players look into the bytes. As a web page, they would have the rights of our own pages. */
function playableType(type: string | null): string {
  return type && /^(audio|video)\//i.test(type) ? type : "application/octet-stream";
}

/** Nothing for an asset that the stream doesn't have. */
async function replyFor(stream: StreamRequest): Promise<Reply | undefined> {
  const { grant, request } = stream;
  const reply = await askAgain(() => ask(stream), request.signal);
  if (reply?.answer.status !== 401) return reply;
  // The server's clock is ahead of ours, or it has forgotten the ticket.
  grant.stream!.expires = 0;
  const next = await ask(stream).catch(() => undefined);
  if (!next) return reply; // it has forgotten this computer
  await reply.answer.body?.cancel();
  return next;
}

async function ask({ connection, ...stream }: StreamRequest): Promise<Reply | undefined> {
  const { asset, grant, request, renew } = stream;
  if (!hasStream(grant)) await renew();
  const main = grant.stream!.path;
  const path = asset === "main" ? main : grant.assets.pathOf(asset, main);
  if (!path) return undefined;
  const range = request.headers.get("range");
  const answer = await connection.libraryRequest(path, {
    method: request.method as "GET" | "HEAD",
    ...(range && { headers: { Range: range } }),
    signal: request.signal,
  });
  return { path, answer };
}

async function playlistAnswer(
  { connection, grant, request }: StreamRequest,
  { path, answer }: Reply,
): Promise<AddressAnswer> {
  const playlist = await wholeBody(answer, {
    largest: largestPlaylist,
    tooLarge: "This playlist is too large.",
    endsWhenSilent: true,
    signal: request.signal,
  });
  const idOf = grant.assets.idsIn(path, connection.settings.origin);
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
