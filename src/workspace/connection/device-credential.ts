// What the server gives this computer at pairing. The token opens the user's files and
// mail to whoever has it: it is kept sealed, and never shown or logged.

import { existsSync, rmSync } from "node:fs";
import path from "node:path";
import { atomicFile } from "../../core/files/atomic-file";
import { sha256 } from "../../core/files/sha256";
import type { ConnectionSettings } from "../../core/model/connection-view";
import { connectionBytes, largestConnectionFile } from "./connection-files";

export type PairingScope = "sync" | "zezavav";

/** In the order in which the fields are stored. */
export type DeviceCredential = {
  /** The server that it is for. */
  origin: string;
  /** Only files, or also mail, photos, music and video. */
  scope: PairingScope;
  token: string;
  deviceId?: string | undefined;
  /** Milliseconds since 1970. */
  expiresAt?: number | undefined;
};

export function isToken(value: unknown): value is string {
  return typeof value === "string" && /^[\w-]{43}$/.test(value);
}

export function isScope(value: unknown): value is PairingScope {
  return value === "sync" || value === "zezavav";
}

/** What tells this pairing from every other one. */
export function pairedIdentity(token: unknown, deviceId: unknown): [kind: string, id: string] {
  if (!isToken(token)) throw new Error("The server returned an invalid pairing receipt.");
  if (deviceId === undefined) return ["legacy-credential", sha256(token)];
  if (typeof deviceId !== "string" || !/^[\w-]{1,128}$/.test(deviceId))
    throw new Error("The server returned an invalid pairing device identity.");
  return ["paired-device", deviceId];
}

/** Each pairing, server, server folder and workspace has a sync state of its own. */
export function syncStateName(
  { origin, remoteFolder, workspace }: ConnectionSettings,
  { scope, token, deviceId }: Omit<DeviceCredential, "origin">,
): string {
  const identity = pairedIdentity(token, deviceId);
  const key = ["paired-state-v2", origin, remoteFolder, workspace, scope, ...identity];
  return `sync-${sha256(JSON.stringify(key)).slice(0, 24)}.json`;
}

type Vault = {
  /** Both ask the operating system's credential store, and through it perhaps the user. */
  seal(text: string): Promise<Uint8Array>;
  unseal(bytes: Uint8Array): Promise<string>;
};

/** The one credential that is kept, as a file of the data directory. */
export class CredentialFile {
  readonly #filename: string;
  readonly #vault: Vault;

  constructor(dataDirectory: string, vault: Vault) {
    this.#filename = path.join(dataDirectory, "device.bin");
    this.#vault = vault;
  }

  exists(): boolean {
    return existsSync(this.#filename);
  }

  /** As it was written, unchecked. */
  async read(): Promise<Partial<DeviceCredential> | null> {
    return JSON.parse(await this.#vault.unseal(connectionBytes(this.#filename)));
  }

  /** `check` runs when the credential is sealed, right before it is written. */
  async write(credential: DeviceCredential, check: () => void): Promise<void> {
    const sealed: unknown = await this.#vault.seal(JSON.stringify(credential));
    check();
    if (!(sealed instanceof Uint8Array) || sealed.length > largestConnectionFile)
      throw new Error("The protected connection record could not be saved.");
    atomicFile(this.#filename, sealed);
  }

  /** Answers whether it is gone. */
  forget(): boolean {
    try {
      rmSync(this.#filename, { force: true });
      return true;
    } catch {
      return false;
    }
  }
}
