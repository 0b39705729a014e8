// Pairing: the server takes a code that the user has just read there, once, and gives
// this computer a credential for it.

import { isScope, isToken, pairedIdentity, type DeviceCredential } from "./device-credential";
import { fetchAlong, type HttpsClients } from "./https-client";
import type { NetworkRoute } from "./network-route";
import { syncReply } from "./sync-replies";

const longestName = 80; // in UTF-16 units, as the next
const longestError = 1_000;
const latestTime = 8_640_000_000_000_000; // the last moment that a date can name

type PairingRequest = {
  route: NetworkRoute & { allowed: true };
  code: string;
  /** How the server lists this computer. */
  name: string;
  signal: AbortSignal;
};

export async function requestPairing(
  clients: HttpsClients,
  { route, code, name, signal }: PairingRequest,
): Promise<DeviceCredential> {
  const answer = await fetchAlong(route, "/api/native/pair", clients, {
    method: "POST",
    headers: { "Content-Type": "application/json" },
    body: JSON.stringify({ code: code.trim(), name: name.slice(0, longestName) }),
    signal,
  });
  return receipt(await syncReply(answer, { signal }), answer.ok, route.origin);
}

/** The refusal of a code comes in the server's own words. */
function receipt(value: unknown, isPaired: boolean, origin: string): DeviceCredential {
  if (typeof value !== "object" || value === null || Array.isArray(value))
    throw new Error("The server returned an invalid pairing receipt.");
  const { error, scope, token, deviceId, expiresAt } = value as Record<string, unknown>;
  if (!isPaired)
    throw new Error(typeof error === "string" ? error.slice(0, longestError) : "Pairing failed.");
  if (!isScope(scope) || !isToken(token))
    throw new Error("Pair with a Tamwick Zezavav or file sync code, not a camera code.");
  pairedIdentity(token, deviceId);
  const isTime = Number.isSafeInteger(expiresAt) && Number(expiresAt) >= 1;
  if (expiresAt !== undefined && !(isTime && Number(expiresAt) <= latestTime))
    throw new Error("The server returned an invalid pairing expiry.");
  return {
    origin,
    scope,
    token,
    deviceId: deviceId as string | undefined,
    expiresAt: expiresAt as number | undefined,
  };
}
