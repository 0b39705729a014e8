// Pairing: a computer hands in a code that the server has shown, and gets a token of its own.

import { randomBytes } from "node:crypto";
import { isShortText, jsonBody, Refusal, type Scope } from "./requests";
import type { Routes, ServerCore } from "./server-core";

type PairedDevice = { token: string; deviceId: string };

type Offer = {
  /** "camera" stands for codes that are meant for other devices. */
  scope: Scope | "camera";
  /** For how long the code can be used, in ms. */
  lasts: number;
  /** For how long the token will be good, in ms. For ever without it. */
  tokenLasts?: number;
  /** Older servers name no device in their receipt. */
  namesNoDevice?: boolean;
};

export class Pairing {
  readonly #core: ServerCore;
  readonly #codes = new Map<string, Offer & { until: number; isUsed: boolean }>();

  constructor(core: ServerCore) {
    this.#core = core;
  }

  /** A new code, good for one computer and ten minutes. */
  code(offer: Partial<Offer> = {}): string {
    const code = randomBytes(4).toString("hex").toUpperCase();
    const { lasts = 10 * 60_000 } = offer;
    const until = this.#core.now() + lasts;
    this.#codes.set(code, { scope: "zezavav", lasts, ...offer, until, isUsed: false });
    return code;
  }

  /** Pairs without a request, for tests that begin with a paired computer. */
  pair(scope: Scope = "zezavav", name = "Test computer", expiresAt?: number): PairedDevice {
    const token = randomBytes(32).toString("base64url");
    const deviceId = randomBytes(8).toString("hex");
    this.#core.devices.set(token, { id: deviceId, name, scope, expiresAt });
    return { token, deviceId };
  }

  /** The server no longer knows this computer: its next request gets a 401. */
  disconnect(deviceId: string): void {
    for (const [token, { id }] of this.#core.devices)
      if (id === deviceId) this.#core.devices.delete(token);
  }

  readonly routes: Routes = {
    "POST /api/native/pair": (request) => {
      const { code, name } = jsonBody(request, { code: isShortText(100), name: isShortText(80) });
      const offer = this.#codes.get(code);
      if (!offer || offer.until <= this.#core.now())
        throw new Refusal(403, "This pairing code is unknown or has ended. Make a new one.");
      if (offer.isUsed) throw new Refusal(403, "This pairing code was already used.");
      offer.isUsed = true;
      const { scope, tokenLasts } = offer;
      const expiresAt = tokenLasts && this.#core.now() + tokenLasts;
      if (scope === "camera") return { json: { scope, token: randomBytes(8).toString("hex") } };
      const { token, deviceId } = this.pair(scope, name, expiresAt);
      return { json: { token, scope, expiresAt, ...(!offer.namesNoDevice && { deviceId }) } };
    },
  };
}
