// A request as the families of routes see it, and the two ways to turn one down. A
// refusal is everyday life: the file is gone, the copy is old. A breach is a request that
// no client may send, and it fails the test.

import type { IncomingHttpHeaders } from "node:http";

export type Scope = "sync" | "zezavav";

export type Device = {
  id: string;
  name: string;
  scope: Scope;
  /** When its token ends, on the server's clock. */
  expiresAt?: number;
};

export type ServerRequest = {
  /** The route it took, as the families name it: "GET /api/native/files". */
  route: string;
  method: string;
  /** Path and query, as they were asked for. */
  address: string;
  /** The pieces of the path that the route names, decoded. */
  names: Record<string, string>;
  query: URLSearchParams;
  headers: IncomingHttpHeaders;
  body: Buffer;
  device?: Device;
  /** Set by a fault: the list has changed since its last page was read. */
  listChanged: boolean;
};

export class Refusal extends Error {
  constructor(
    readonly status: number,
    message: string,
  ) {
    super(message);
  }
}

export class Breach extends Error {}

/** What an older server answers where a route is still missing. */
export function missingRoute(): never {
  throw new Refusal(404, "Not found");
}

/** Whether a value has its form. */
export type Check<Value = unknown> = (value: unknown) => value is Value;

type Checked<Fields> = {
  [Name in keyof Fields]: Fields[Name] extends Check<infer Value> ? Value : never;
};

/** The JSON object of a request. It has these fields, each in its form, and no others. */
export function jsonBody<Fields extends Record<string, Check>>(
  request: ServerRequest,
  fields: Fields,
): Checked<Fields> {
  expectHeader(request, "content-type", "application/json");
  return record(parse(request.body), fields) as Checked<Fields>;
}

function parse(body: Buffer): unknown {
  try {
    return JSON.parse(new TextDecoder("utf-8", { fatal: true }).decode(body));
  } catch {
    throw new Breach("The body is no JSON.");
  }
}

export function record<Fields extends Record<string, Check>>(
  value: unknown,
  fields: Fields,
): Checked<Fields> {
  if (!isRecord(value)) throw new Breach("The body holds something else than an object.");
  for (const name of Object.keys(value))
    if (!Object.hasOwn(fields, name)) throw new Breach(`The field "${name}" is unknown.`);
  for (const [name, isRight] of Object.entries(fields))
    if (!isRight(value[name]))
      throw new Breach(`The field "${name}" is wrong: ${JSON.stringify(value[name])}.`);
  return value as Checked<Fields>;
}

export function expectHeader(
  request: ServerRequest,
  name: string,
  value: string | undefined,
): void {
  if (request.headers[name] !== value)
    throw new Breach(`The header "${name}" is ${request.headers[name]} in place of ${value}.`);
}

/** A path that travels in a header: every byte but the plainest is percent-encoded. */
export function pathHeader(request: ServerRequest, name: string): string | undefined {
  const written = request.headers[name];
  if (written === undefined) return undefined;
  const path = decoded(String(written));
  if (encodeURIComponent(path) !== written)
    throw new Breach(`The header "${name}" isn't encoded as it must be: ${written}.`);
  return path;
}

export function decoded(text: string): string {
  try {
    return decodeURIComponent(text);
  } catch {
    throw new Breach(`"${text}" can't be decoded.`);
  }
}

/** The query has these keys in this order. Those with a "?" may be left out. */
export function expectQuery(request: ServerRequest, ...keys: string[]): URLSearchParams {
  const given = [...request.query.keys()];
  for (const key of keys) {
    const name = key.replace("?", "");
    if (given[0] === name) given.shift();
    else if (name === key) throw new Breach(`The query lacks "${name}" at its place.`);
  }
  if (given.length) throw new Breach(`The query has "${given[0]}" where it doesn't belong.`);
  return request.query;
}

export function expectNoBody(request: ServerRequest): void {
  if (request.body.length) throw new Breach("This request has no body.");
}

export function isRecord(value: unknown): value is Record<string, unknown> {
  return typeof value === "object" && value !== null && !Array.isArray(value);
}

export const isText = (value: unknown): value is string => typeof value === "string";
export const isFlag = (value: unknown): value is boolean => typeof value === "boolean";
export const isNumber = (value: unknown): value is number => Number.isFinite(value);
export const isCount = (value: unknown): value is number =>
  Number.isSafeInteger(value) && (value as number) >= 0;
export const isId = (value: unknown): value is string =>
  isText(value) && /^[\w-]{1,128}$/.test(value);
export const isDigest = (value: unknown): value is string =>
  isText(value) && /^[0-9a-f]{64}$/.test(value);

/** A text of one character up to the limit. */
export const isShortText =
  (limit: number): Check<string> =>
  (value): value is string =>
    isText(value) && value.length > 0 && value.length <= limit;

export const only =
  <const Value>(...values: Value[]): Check<Value> =>
  (value): value is Value =>
    values.includes(value as Value);

export const orNull =
  <Value>(check: Check<Value>): Check<Value | null> =>
  (value): value is Value | null =>
    value === null || check(value);

export const optional =
  <Value>(check: Check<Value>): Check<Value | undefined> =>
  (value): value is Value | undefined =>
    value === undefined || check(value);

export const listOf =
  <Value>(check: Check<Value>, longest = Infinity): Check<Value[]> =>
  (value): value is Value[] =>
    Array.isArray(value) && value.length <= longest && value.every(check);
