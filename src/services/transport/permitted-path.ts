// Which paths of the server the libraries may ask for. Some come from the server itself,
// as the address of a stream: none may lead to anything but the libraries.

import { parseUrl } from "../../core/model/parse-url";

const libraries = "/api/native/zezavav/";

/** A ticket in the query opens these. The pairing's own token never goes there. */
const ticketRoutes = [
  /^\/api\/video\/stream$/,
  /^\/api\/video\/(hls|demand)\/[\w-]+\/[\w.-]+$/,
  /^\/api\/music\/demand\/[\w-]+\/[\w.-]+$/,
];

const longestPath = 4_096; // in UTF-16 units

export function isLibraryPath(path: string): boolean {
  return path.startsWith(libraries);
}

/** Gives the path with its query as it is sent. */
export function permittedMediaPath(value: unknown, origin: string): string {
  const isPath =
    typeof value === "string" &&
    value.length <= longestPath &&
    /^\/(?!\/)[^\u0000-\u0020\\]*$/.test(value);
  const address = isPath ? parseUrl(value, origin) : undefined;
  const isOnServer = address?.origin === new URL(origin).origin;
  if (!isOnServer || address.href.includes("#") || address.pathname.includes(".."))
    throw new Error("Invalid server media address.");
  const { pathname, search } = address;
  if (!isLibraryPath(pathname) && !ticketRoutes.some((route) => route.test(pathname)))
    throw new Error("This server address is not a permitted library operation.");
  return pathname + search;
}
