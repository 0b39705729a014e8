// One request to the test server, sent as it stands: for tests of the server itself, and for
// those that need a client without rules of its own.

import { Agent, request } from "node:https";
import type { IncomingHttpHeaders } from "node:http";
import type { TestServer } from "./test-server";

export type Reply = {
  status: number;
  headers: IncomingHttpHeaders;
  bytes: Buffer;
  text: string;
  json: any; // eslint-disable-line @typescript-eslint/no-explicit-any
};

type Question = {
  token?: string;
  json?: unknown;
  bytes?: Uint8Array;
  headers?: Record<string, string>;
};

/** The address is a whole path: "GET /api/native/files". Fails when the connection breaks. */
export function ask(
  server: TestServer,
  address: string,
  { token, json, bytes, headers }: Question = {},
): Promise<Reply> {
  const [method, path] = address.split(" ");
  const body = json === undefined ? bytes : Buffer.from(JSON.stringify(json));
  return new Promise((resolve, reject) => {
    const sent = request(server.origin + path, {
      method,
      agent: new Agent(),
      ca: server.certificate,
      headers: {
        ...(body && { "Content-Length": body.length }),
        ...(token && { Authorization: `Bearer ${token}` }),
        ...(json !== undefined && { "Content-Type": "application/json" }),
        ...(bytes && { "Content-Type": "application/octet-stream" }),
        ...headers,
      },
    });
    sent.on("error", reject);
    sent.on("response", async (response) => {
      try {
        const whole = Buffer.concat(await response.toArray());
        const text = whole.toString();
        const isJson = response.headers["content-type"]?.startsWith("application/json");
        resolve({
          status: response.statusCode!,
          headers: response.headers,
          bytes: whole,
          text,
          json: isJson && text ? JSON.parse(text) : undefined,
        });
      } catch (error) {
        reject(error);
      }
    });
    sent.end(body);
  });
}
