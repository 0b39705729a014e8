// Reads an answer of the server that is only of use when it is complete. What grows over
// its limit is refused as soon as it does, and nobody waits for ever for the rest.

export const longestSilence = 30_000; // ms
export const noAnswer = "The server did not respond. Try again when connected.";

type WholeBodyOptions = {
  /** In bytes. */
  largest: number;
  /** That failure carries the answer's `status`. */
  tooLarge: string;
  /** Ends the reading with `noAnswer` when nothing comes for half a minute. */
  endsWhenSilent?: boolean;
  signal?: AbortSignal | undefined;
};

/** Empty for an answer without a body. One that fails is cancelled. */
export async function wholeBody(
  { body, headers, status }: Response,
  { largest, tooLarge, endsWhenSilent, signal }: WholeBodyOptions,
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
  const refuse = () => stop(Object.assign(new Error(tooLarge), { status }));
  const abort = () => stop(signal!.reason);
  signal?.addEventListener("abort", abort);
  if (signal?.aborted) abort();
  else if (Number(headers.get("content-length")) > largest) refuse();
  try {
    while (!failure) {
      if (endsWhenSilent) timer = setTimeout(stop, longestSilence, new Error(noAnswer));
      const { done, value } = await reader.read();
      clearTimeout(timer);
      if (failure || done) break;
      pieces.push(value);
      size += value.length;
      if (size > largest) refuse();
    }
  } finally {
    clearTimeout(timer);
    signal?.removeEventListener("abort", abort);
    reader.releaseLock();
  }
  if (failure) throw failure;
  return Buffer.concat(pieces, size);
}
