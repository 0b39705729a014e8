// Whether this computer can play a film as the server has it. If it can't, the server turns
// it into another form.

type Offer = {
  format?: string;
  fingerprint?: string;
  video?: { contentType?: string; width: number; height: number; bitrate: number; fps: number };
  audio?: { contentType: string; channels: number; bitrate: number; sampleRate: number };
};

const maxBitrate = 12_000_000;

/** Nothing where there is no offer, or no telling. */
export async function decodingCapabilities(offered: unknown): Promise<object | undefined> {
  const { format, fingerprint, video, audio } = (offered ?? {}) as Offer;
  if (format !== "mp4" || !video?.contentType) return undefined;
  try {
    const { supported, smooth } = await navigator.mediaCapabilities.decodingInfo({
      type: "file",
      video: {
        contentType: video.contentType,
        width: video.width,
        height: video.height,
        bitrate: video.bitrate,
        framerate: video.fps,
      },
      ...(audio && {
        audio: {
          contentType: audio.contentType,
          channels: String(audio.channels),
          bitrate: audio.bitrate,
          samplerate: audio.sampleRate,
        },
      }),
    });
    return {
      fingerprint,
      container: true,
      video: supported && smooth,
      audio: supported,
      maxBitrate,
    };
  } catch {
    return undefined; // the browser doesn't know what the server means
  }
}
