// How an answer leaves: as JSON or as a content from disk, whole or in part, and with the
// faults that were asked for. What has left is counted piece by piece.

import { createReadStream } from "node:fs";
import type { ServerResponse } from "node:http";
import { byteRange, type Content } from "./contents";
import type { Fault } from "./faults";
import { Breach, type ServerRequest } from "./requests";

export type Answer = {
  status?: number;
  headers?: Record<string, string>;
  json?: unknown;
  text?: string;
  content?: Content;
};

type Body = { length: number; pieces: AsyncIterable<Uint8Array> };

/** Resolves once everything has left, or the client has gone. */
export async function send(
  response: ServerResponse,
  request: ServerRequest,
  answer: Answer,
  faults: Fault[],
  logged: { status: number; sent: number },
): Promise<void> {
  const spoilt = faults.some(({ kind }) => kind === "no JSON") ? webPage(answer) : answer;
  const { status, headers, body } = prepare(request, spoilt);
  logged.status = status;
  response.writeHead(status, { ...headers, ...length(body, status, faults) });
  if (request.method !== "HEAD" && hasBody(status)) {
    response.flushHeaders();
    const pieces = faults.reduce((all, fault) => troubled(all, fault, response), body.pieces);
    for await (const piece of pieces) {
      if (!(await hasBeenWritten(response, piece))) return;
      logged.sent += piece.length;
    }
  }
  response.end();
}

/** Waits, but no longer than the client does. */
export function pause(milliseconds: number, response: ServerResponse): Promise<void> {
  return new Promise((resolve) => {
    const timer = milliseconds === Infinity ? undefined : setTimeout(end, milliseconds);
    response.once("close", end);
    function end() {
      clearTimeout(timer);
      response.off("close", end);
      resolve();
    }
  });
}

const hasBody = (status: number) => status !== 204 && status !== 304;

function webPage({ status }: Answer): Answer {
  const text = "<!doctype html><title>Gateway</title><p>Please come back later.";
  return { status, text, headers: { "Content-Type": "text/html" } };
}

function prepare(request: ServerRequest, { status = 200, headers, ...answer }: Answer) {
  if (answer.content) return prepareContent(request, answer.content, status, headers);
  const text = answer.text ?? (answer.json === undefined ? "" : JSON.stringify(answer.json));
  const type = answer.text === undefined ? "application/json" : "text/plain";
  return {
    status,
    headers: { "Content-Type": `${type}; charset=utf-8`, ...headers },
    body: whole(Buffer.from(text)),
  };
}

function prepareContent(
  request: ServerRequest,
  { file, size, type }: Content,
  status: number,
  more?: Record<string, string>,
) {
  const headers = { "Content-Type": type, "Accept-Ranges": "bytes", ...more };
  const asked = request.headers.range;
  if (asked === undefined)
    return { status, headers, body: { length: size, pieces: fromDisk(file, 0, size - 1) } };
  if (!/^bytes=(\d+-\d*|-\d+)$/.test(asked)) throw new Breach(`"${asked}" isn't one range.`);
  const range = byteRange(asked, size);
  if (!range)
    return {
      status: 416,
      headers: { ...headers, "Content-Range": `bytes */${size}` },
      body: whole(Buffer.alloc(0)),
    };
  const { first, last } = range;
  return {
    status: 206,
    headers: { ...headers, "Content-Range": `bytes ${first}-${last}/${size}` },
    body: { length: last - first + 1, pieces: fromDisk(file, first, last) },
  };
}

/** Opens the file only when its bytes are wanted. */
async function* fromDisk(file: string, start: number, end: number) {
  if (end >= start) yield* createReadStream(file, { start, end }) as AsyncIterable<Buffer>;
}

function whole(bytes: Buffer): Body {
  return {
    length: bytes.length,
    pieces: (async function* () {
      if (bytes.length) yield bytes;
    })(),
  };
}

function length(body: Body, status: number, faults: Fault[]): Record<string, number> {
  if (!hasBody(status)) return {};
  const long = faults.find((fault) => fault.kind === "long body");
  if (!long) return { "Content-Length": body.length };
  return long.announced ? { "Content-Length": body.length + long.extra } : {};
}

async function* troubled(
  pieces: AsyncIterable<Uint8Array>,
  fault: Fault,
  response: ServerResponse,
): AsyncGenerator<Uint8Array> {
  if (fault.kind === "late body") await pause(fault.by, response);
  let left = fault.kind === "stalled body" || fault.kind === "cut body" ? fault.after : Infinity;
  for await (const piece of pieces) {
    if (fault.kind === "slow body") {
      yield* slowly(piece, fault.bytesPerSecond, response);
    } else if (piece.length > left) {
      if (left) yield piece.subarray(0, left);
      if (fault.kind === "stalled body") await pause(Infinity, response);
      response.destroy();
      return;
    } else {
      yield piece;
    }
    left -= piece.length;
  }
  if (fault.kind === "long body")
    for (let extra = fault.extra; extra > 0; extra -= 65_536)
      yield Buffer.alloc(Math.min(extra, 65_536), " ");
}

/** Ten pieces a second. */
async function* slowly(piece: Uint8Array, bytesPerSecond: number, response: ServerResponse) {
  const step = Math.max(1, Math.round(bytesPerSecond / 10));
  for (let at = 0; at < piece.length && !response.closed; at += step) {
    await pause((1000 * step) / bytesPerSecond, response);
    yield piece.subarray(at, at + step);
  }
}

/** False when the client has gone. */
function hasBeenWritten(response: ServerResponse, piece: Uint8Array): Promise<boolean> {
  return new Promise((resolve) => {
    if (response.destroyed) return resolve(false);
    const gone = () => resolve(false);
    response.once("close", gone);
    response.write(piece, (error) => {
      response.off("close", gone);
      resolve(!error);
    });
  });
}
