// Answers every request that any page makes. What is not a private address is
// refused, so pages reach nothing outside this process. So is every wish for a right,
// such as the one to use the camera.

import type { AddressAnswer, AddressHandler } from "../shell";
import type { Session } from "./protocol";
import { toPrivate, translateHeader, type Space } from "./private-addresses";

const largestSlice = 2 * 1024 * 1024; // bytes of a partial answer, which pages continue
/** In bytes. A message of 100 MiB, as base64, would end the conversation with the browser. */
const largestAnswer = 64 * 1024 * 1024;

/** What the browser's own viewer shows PDF files with. None of it comes from outside. */
const pdfViewer =
  /^chrome:\/\/resources\/|^chrome-extension:\/\/mhjfbmdgcfjbbpaeojofohoefgiehjai\//;

type PausedRequest = {
  requestId: string;
  resourceType: string;
  frameId: string;
  request: { url: string; method: string; headers: Record<string, string> };
};

export type AskedBy = { frame: string; isDocument: boolean };

type RequestRules = {
  handlerOf(space: Space): AddressHandler | undefined;
  /** Pages may not leave the address that their window was given. */
  mayLoad(address: string, asked: AskedBy): Promise<boolean>;
};

export async function answerRequests(browser: Session, rules: RequestRules) {
  browser.on<PausedRequest>("Fetch.requestPaused", (paused) => {
    const id = { requestId: paused.requestId };
    if (pdfViewer.test(paused.request.url)) {
      browser.send("Fetch.continueRequest", id).catch(() => {});
      return;
    }
    answer(paused, rules)
      .then((fields) =>
        fields
          ? browser.send("Fetch.fulfillRequest", { ...id, ...fields })
          : browser.send("Fetch.failRequest", { ...id, errorReason: "Aborted" }),
      )
      .catch(() => {
        // The page that asked is gone, or the handler failed: then the request fails too.
        browser.send("Fetch.failRequest", { ...id, errorReason: "Failed" }).catch(() => {});
      });
  });
  await Promise.all([
    browser.send("Fetch.enable", { patterns: [{ urlPattern: "*" }] }),
    // Only with a list, which may be empty, is everything else denied without a question.
    browser.send("Browser.grantPermissions", { permissions: [] }),
  ]);
}

async function answer({ request, resourceType, frameId }: PausedRequest, rules: RequestRules) {
  const target = toPrivate(request.url);
  const handler = target && rules.handlerOf(target.space);
  if (!handler) return undefined;
  const isDocument = resourceType === "Document";
  if (!(await rules.mayLoad(request.url, { frame: frameId, isDocument }))) return undefined;

  const headers = Object.entries(request.headers).map(
    ([name, value]) => [name.toLowerCase(), value] as const,
  );
  const needed = new AbortController();
  try {
    const reply = await handler({
      address: target.address.replace(/#.*$/s, ""),
      method: request.method,
      headers: new Map(
        headers.map(([name, value]) => [name, name === "range" ? slice(value) : value]),
      ),
      signal: needed.signal,
    });
    return reply === "refused" ? undefined : await responseFields(reply, target.space);
  } finally {
    needed.abort();
  }
}

/**
 * Players ask for all that is left of a film, and get a slice of it each time. A handler that
 * knows fetches no more than that.
 */
function slice(range: string): string {
  const [, first, last = Infinity] = /^bytes=(\d+)-(\d+)?$/.exec(range) ?? [];
  if (first === undefined) return range;
  return `bytes=${first}-${Math.min(Number(last), Number(first) + largestSlice - 1)}`;
}

async function responseFields(reply: AddressAnswer, space: Space) {
  const headers = new Map(
    Object.entries(reply.headers ?? {}).map(([name, value]) => [
      name.toLowerCase(),
      translateHeader(value, space),
    ]),
  );
  const range =
    reply.status === 206 && /^bytes (\d+)-\d+\/(\d+|\*)$/.exec(headers.get("content-range") ?? "");
  const body = await readBody(reply.body ?? "", range ? largestSlice : undefined);
  if (range) {
    const first = Number(range[1]);
    headers.set("content-range", `bytes ${first}-${first + body.length - 1}/${range[2]}`);
  }
  headers.set("content-length", String(body.length));
  return {
    responseCode: reply.status,
    responseHeaders: Array.from(headers, ([name, value]) => ({ name, value })),
    body: body.toString("base64"),
  };
}

/** Reads a stream up to the slice, or whole; a stream without an end fails. */
async function readBody(body: NonNullable<AddressAnswer["body"]>, slice?: number) {
  const stream = typeof body === "string" ? [Buffer.from(body)] : body;
  const parts: Uint8Array[] = [];
  let length = 0;
  for await (const part of stream instanceof Uint8Array ? [stream] : stream) {
    parts.push(part);
    length += part.length;
    if (slice && length >= slice) break; // which also ends the stream
    if (length > largestAnswer) throw new Error("This answer is too large for a page.");
  }
  return Buffer.concat(parts, Math.min(length, slice ?? length));
}
