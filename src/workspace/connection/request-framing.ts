// How the length of a request's body is told to the server. Headers that say something
// else than the body are refused: a proxy on the way could take the rest of the body
// for a request of its own.

export type RequestBody = string | ArrayBuffer | ArrayBufferView | ReadableStream<Uint8Array>;

const pieceSize = 64 * 1024; // bytes

export function framedHeaders(
  headers: Record<string, string>,
  body: RequestBody | undefined,
): Record<string, string> {
  const given = (name: string) =>
    Object.entries(headers).find(([key]) => key.toLowerCase() === name)?.[1];
  const length = given("content-length");
  const encoding = given("transfer-encoding");
  const isLength = (text: string) =>
    /^(0|[1-9]\d*)$/.test(text) && Number.isSafeInteger(Number(text));

  if (length !== undefined && (encoding !== undefined || !isLength(length)))
    throw new Error("Invalid local HTTPS request framing.");
  if (encoding !== undefined && encoding.toLowerCase() !== "chunked")
    throw new Error("Unsupported local HTTPS transfer encoding.");

  const size = sizeOf(body);
  const isOther = length !== undefined && size !== undefined && Number(length) !== size;
  if (isOther || (body === undefined && encoding !== undefined))
    throw new Error("Local HTTPS body length does not match its content.");
  if (body === undefined || length !== undefined || encoding !== undefined) return headers;
  return size === undefined
    ? { ...headers, "Transfer-Encoding": "chunked" }
    : { ...headers, "Content-Length": String(size) };
}

/** In bytes; nothing for a stream. */
function sizeOf(body: RequestBody | undefined): number | undefined {
  if (body === undefined) return 0;
  if (typeof body === "string") return Buffer.byteLength(body);
  if (body instanceof ReadableStream) return undefined;
  if (body instanceof ArrayBuffer || ArrayBuffer.isView(body)) return body.byteLength;
  throw new Error("Unsupported local HTTPS request body.");
}

export async function* bodyPieces(body: RequestBody | undefined): AsyncGenerator<Uint8Array> {
  if (body === undefined) return;
  if (body instanceof ReadableStream) {
    yield* body;
    return;
  }
  const bytes = wholeBytes(body);
  for (let start = 0; start < bytes.length; start += pieceSize)
    yield bytes.subarray(start, start + pieceSize);
}

function wholeBytes(body: string | ArrayBuffer | ArrayBufferView): Uint8Array {
  if (typeof body === "string") return Buffer.from(body);
  if (body instanceof ArrayBuffer) return new Uint8Array(body);
  return new Uint8Array(body.buffer, body.byteOffset, body.byteLength);
}
