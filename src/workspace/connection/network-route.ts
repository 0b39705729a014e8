// Whether the server may be reached now, and how. At home the computer connects to the
// server's own address there, while the certificate is still checked for its public
// name. Away from home the user decides whether traffic waits. Interfaces are looked at
// for every answer, so a changed network shows at once.

import { networkInterfaces, type NetworkInterfaceInfo } from "node:os";
import type { ConnectionSettings } from "../../core/model/connection-view";
import { parseUrl } from "../../core/model/parse-url";

export type NetworkInterfaces = Record<string, readonly NetworkInterfaceInfo[] | undefined>;

export type NetworkRoute =
  | {
      allowed: true;
      mode: ConnectionSettings["networkPolicy"];
      /** Without a slash at the end and without the usual port. */
      origin: string;
      /** The server's address in the home network; `null` for the way everyone takes. */
      address: string | null;
    }
  /** `reason` is a sentence for the person who waits. */
  | { allowed: false; mode: ConnectionSettings["networkPolicy"]; reason: string };

type RouteSettings = Partial<Pick<ConnectionSettings, "origin" | "localAddress" | "networkPolicy">>;

export function syncRoute(
  { origin = "", localAddress = "", networkPolicy: mode = "home" }: RouteSettings,
  interfaces: NetworkInterfaces = networkInterfaces(),
): NetworkRoute {
  if (mode !== "home" && mode !== "any")
    throw new Error("Choose Home network only or Any network.");
  const server = bareOrigin(origin);
  if (server?.protocol !== "https:")
    throw new Error("Zezavav sync requires a trusted HTTPS server address.");

  const isHome = privateAddress(localAddress) && onLink(localAddress, interfaces);
  if (mode === "home" && !isHome)
    return {
      allowed: false,
      mode,
      reason: "Waiting for your home network. Local changes remain saved on this computer.",
    };
  return { allowed: true, mode, origin: server.origin, address: isHome ? localAddress : null };
}

/** Requests under way end when the route they took is no longer the same. */
export function isSameRoute(one: NetworkRoute, other: NetworkRoute): boolean {
  return (
    one.allowed &&
    other.allowed &&
    one.mode === other.mode &&
    one.origin === other.origin &&
    one.address === other.address
  );
}

/** Gives back the same text. Plain HTTP is for this computer and private addresses alone. */
export function validOrigin(value: string): string {
  const server = bareOrigin(value);
  const isTrusted =
    server?.protocol === "https:" ||
    (server?.protocol === "http:" &&
      (["localhost", "127.0.0.1"].includes(server.hostname) || privateAddress(server.hostname)));
  if (!isTrusted || server.origin !== value)
    throw new Error(
      "Use HTTPS, localhost, or a private IPv4 HTTP address on your trusted home network.",
    );
  return value;
}

/** An address that names a server and nothing else. */
function bareOrigin(value: string): URL | undefined {
  const address = parseUrl(value);
  if (!address) return undefined;
  const { username, password, pathname, search, hash } = address;
  const isBare = pathname === "/" && ![username, password, search, hash].some(Boolean);
  return isBare ? address : undefined;
}

/** IPv4 addresses that only home and office networks use. */
export function privateAddress(value: string | undefined): boolean {
  const parts = ipv4Parts(value);
  if (!parts) return false;
  const [first, second] = parts;
  return (
    first === 10 ||
    (first === 172 && second! >= 16 && second! <= 31) ||
    (first === 192 && second === 168)
  );
}

/** A run of ones, then zeros. */
export function validMask(value: string): boolean {
  const mask = ipv4Number(value);
  if (!mask) return false;
  const host = ~mask >>> 0;
  return (host & (host + 1)) === 0;
}

/** Whether an interface of this computer is in the same network as the address. */
function onLink(address: string, interfaces: NetworkInterfaces): boolean {
  const wanted = ipv4Number(address);
  if (wanted === undefined) return false;
  return Object.values(interfaces)
    .flatMap((entries) => entries ?? [])
    .some((entry) => {
      // Some systems give the family as a number.
      const isIPv4 = entry?.family === "IPv4" || (entry?.family as unknown) === 4;
      if (!isIPv4 || entry.internal) return false;
      if (!privateAddress(entry.address) || !validMask(entry.netmask)) return false;
      return ((ipv4Number(entry.address)! ^ wanted) & ipv4Number(entry.netmask)!) === 0;
    });
}

/** As 32 bits without a sign. */
function ipv4Number(value: string): number | undefined {
  return ipv4Parts(value)?.reduce((number, part) => number * 256 + part, 0);
}

/** A leading zero is refused: some programs would read such a part as octal. */
function ipv4Parts(value: string | undefined): number[] | undefined {
  const parts = (value ?? "").split(".");
  const isAddress =
    parts.length === 4 &&
    parts.every((part) => /^(0|[1-9]\d{0,2})$/.test(part) && Number(part) <= 255);
  return isAddress ? parts.map(Number) : undefined;
}
