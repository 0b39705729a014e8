// Asks the server's music and film library, for one connection at a time.

import type { LibraryRequest } from "../../../core/services/workspace";
import { mediaJson } from "../../transport/media-json";

/** What the library needs of the connection manager. */
export type MediaConnection = {
  /** Raised with each change of the connection. */
  readonly generation: number;
  readonly settings: { readonly origin: string };
  libraryRequest(path: string, options?: LibraryRequest): Promise<Response>;
};

export const libraries = "/api/native/zezavav";

/** An answer that comes once the connection has changed is for nobody. */
export async function askLibrary(
  connection: MediaConnection,
  route: string,
  options?: LibraryRequest,
): Promise<unknown> {
  const { generation } = connection;
  const reply = await mediaJson(await connection.libraryRequest(libraries + route, options));
  if (generation !== connection.generation)
    throw new Error("The connection changed. Open the library again.");
  return reply;
}

/** The status with which the server refused, where that is what failed. */
export function refusal(error: unknown): number | undefined {
  return (error as { status?: number } | undefined)?.status;
}

/** A field of something that came from outside. */
export function field(value: unknown, name: string): unknown {
  return typeof value === "object" && value !== null && Object.hasOwn(value, name)
    ? (value as Record<string, unknown>)[name]
    : undefined;
}

export const isItemId = (id: unknown): id is string =>
  typeof id === "string" && /^[\w-]{1,160}$/.test(id);
