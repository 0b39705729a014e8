// The video window's end of its own small channel.

import type { PageChannel } from "../../../shell/shell";
import type { VideoWindowState } from "../../model/media";
import type { TamwickVideo, VideoControls } from "../tamwick";

/**
 * The compiler refuses a name here that VideoControls lacks, but not one that is left out: a new
 * control must be added by hand, or its requests fail.
 */
const controls: ReadonlySet<string> = new Set<keyof VideoControls>([
  "state",
  "status",
  "pin",
  "step",
]);

type Reply = { ok: true; value: unknown } | { ok: false; error: string };

export function createTamwickVideo(channel: PageChannel): TamwickVideo {
  async function request(command: string, payload: object = {}): Promise<unknown> {
    if (!controls.has(command)) throw new Error("Unsupported video control.");
    const reply = (await channel.request("zezavav:video-window", { command, payload })) as Reply;
    // The main process reports a failure as an ordinary reply; thrown here, it rejects the promise
    // that the caller holds.
    if (!reply.ok) throw new Error(reply.error);
    return reply.value;
  }

  return Object.freeze<TamwickVideo>({
    request: request as TamwickVideo["request"],
    onState: (callback) =>
      channel.on("zezavav:video-state", (state) => callback(state as VideoWindowState)),
  });
}
