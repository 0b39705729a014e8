// Asks servers whose addresses strangers wrote. Only public ones are asked, over HTTPS, and
// the connection goes to the very addresses that were checked: a name that means another
// computer a moment later gains nothing.

import { lookup as systemLookup } from "node:dns/promises";
import type { IncomingHttpHeaders, IncomingMessage } from "node:http";
import { request as httpsRequest } from "node:https";
import type { LookupFunction } from "node:net";
import { fail } from "../../../core/model/fail";
import { publicMailAddress } from "./public-address";

const longestAddress = 4_000; // in UTF-16 units
const longestExchange = 20_000; // ms, from looking up the name to the last byte
const usualLimit = 8 * 1024 * 1024; // bytes

type Address = { address: string; family: number };

/** Gives all addresses of a name. */
export type Lookup = (hostname: string) => Promise<Address[]>;

type PublicRequest = {
  method?: string;
  headers?: Record<string, string>;
  body?: string;
  signal?: AbortSignal | undefined;
  lookup?: Lookup;
  /** The answer's body is given as bytes instead of text. */
  binary?: boolean;
  /** Of the answer's body. */
  maxBytes?: number;
};

type PublicFetchReply = {
  status: number;
  headers: IncomingHttpHeaders;
  body: string | Buffer;
};

/** Redirects are given back like any answer. */
export async function calendarRequest(
  value: string,
  {
    method = "GET",
    headers = {},
    body = "",
    signal,
    lookup = (hostname) => systemLookup(hostname, { all: true }),
    binary = false,
    maxBytes = usualLimit,
  }: PublicRequest = {},
): Promise<PublicFetchReply> {
  const url = calendarURL(value);
  const time = AbortSignal.timeout(longestExchange);
  const ending = signal ? AbortSignal.any([signal, time]) : time;
  const addresses = await publicAddresses(url, lookup, ending);

  const answer = await new Promise<IncomingMessage>((resolve, reject) => {
    const request = httpsRequest(url, {
      method,
      headers: {
        Accept: "text/calendar,application/xml",
        "User-Agent": "Tamwick Calendar",
        ...headers,
      },
      lookup: onlyThese(addresses),
      agent: false, // no connection is kept whose address was checked for somebody else
      signal: ending,
    });
    request.on("response", resolve).on("error", reject).end(body);
  });
  const bytes = await wholeAnswer(answer, maxBytes);
  return {
    status: answer.statusCode!,
    headers: answer.headers,
    body: binary ? bytes : bytes.toString(),
  };
}

export function calendarURL(value: string): URL {
  let url: URL;
  try {
    url = new URL(String(value).replace(/^webcals?:/i, "https:"));
  } catch {
    fail(400, "Enter a valid calendar HTTPS address");
  }
  const isPlain =
    url.protocol === "https:" &&
    !url.username &&
    !url.password &&
    !url.hash &&
    !url.port && // 443 is left out
    url.href.length <= longestAddress;
  if (!isPlain) fail(400, "Calendar addresses must use HTTPS without embedded credentials");
  return url;
}

async function publicAddresses(url: URL, lookup: Lookup, ending: AbortSignal): Promise<Address[]> {
  const hostname = url.hostname.replace(/^\[|\]$/g, ""); // around an IPv6 address
  const ended = new Promise<never>((_, reject) => {
    ending.addEventListener("abort", () => reject(ending.reason as Error), { once: true });
  });
  ending.throwIfAborted();
  const addresses = await Promise.race([lookup(hostname), ended]);
  if (addresses.length === 0 || !addresses.every(({ address }) => publicMailAddress(address)))
    fail(403, "Calendar address must resolve to a public server");
  return addresses;
}

/** Stands in for the look-up that the connection would do again. */
function onlyThese(addresses: Address[]): LookupFunction {
  const [first] = addresses;
  return (_, { all }, found) =>
    all ? found(null, addresses) : found(null, first!.address, first!.family);
}

async function wholeAnswer(answer: IncomingMessage, maxBytes: number): Promise<Buffer> {
  const pieces: Buffer[] = [];
  let size = 0;
  for await (const piece of answer as AsyncIterable<Buffer>) {
    size += piece.length;
    if (size > maxBytes) throw new Error("Provider response exceeds size limit"); // ends it, too
    pieces.push(piece);
  }
  return Buffer.concat(pieces, size);
}
