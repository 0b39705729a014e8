// Reads an answer of the server that is only of use when it is complete. What grows over
// its limit is refused as soon as it does, and nobody waits for ever for the rest.

const longestSilence = 30_000; // ms

type WholeBodyOptions = {
  /** In bytes. */
  largest: number;
  tooLarge: string;
  /** Ends the reading when nothing comes for half a minute, with this sentence. */
  silent?: string;
  signal?: AbortSignal | undefined;
};

/** Empty for an answer without a body. One that fails is cancelled. */
export async function wholeBody(
  { body, headers }: Response,
  { largest, tooLarge, silent, signal }: WholeBodyOptions,
): Promise<Buffer<ArrayBuffer>> {
  if (!body) return Buffer.alloc(0);
  const reader = body.getReader();
  const pieces: Uint8Array[] = [];
  let size = 0;
  let failure: unknown;
  let timer: NodeJS.Timeout | undefined;

  function stop(reason: unknown) {
    failure ??= reason;
    reader.cancel(reason).catch(() => {}); // the reason is told already
  }
  const abort = () => stop(signal!.reason);
  signal?.addEventListener("abort", abort);
  if (signal?.aborted) abort();
  else if (Number(headers.get("content-length")) > largest) stop(new Error(tooLarge));
  try {
    while (!failure) {
      if (silent) timer = setTimeout(stop, longestSilence, new Error(silent));
      const { done, value } = await reader.read();
      clearTimeout(timer);
      if (failure || done) break;
      pieces.push(value);
      size += value.length;
      if (size > largest) stop(new Error(tooLarge));
    }
  } finally {
    clearTimeout(timer);
    signal?.removeEventListener("abort", abort);
    reader.releaseLock();
  }
  if (failure) throw failure;
  return Buffer.concat(pieces, size);
}
