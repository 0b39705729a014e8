// Seals texts with a key that the operating system's credential store keeps. What is
// sealed can be read only where that store is unlocked. The store is asked each time.

import { createCipheriv, createDecipheriv, randomBytes, type Cipher } from "node:crypto";
import { setImmediate as othersTurn } from "node:timers/promises";
import type { CredentialStore } from "./shell";

const service = "Tamwick Zezavav";
const account = "Sealing key";
/** Linux would also offer a store that forgets the key, and with it all mail, at the next start. */
const lasting = { linux: { store: "secret-service" } } as const;
const form = Buffer.from("TZ1"); // begins what this version seals
const nonceLength = 12; // bytes
const tagLength = 16;
const pieceLength = 4 * 1024 * 1024;

export const credentials: CredentialStore = {
  async isAvailable() {
    try {
      await sealingKey();
      return true;
    } catch {
      return false;
    }
  },

  seal: async (text) => sealedWith(await sealingKey(), text),
  unseal: async (bytes) => unsealedWith(await sealingKey(), bytes),
};

export async function sealedWith(key: Uint8Array, text: string): Promise<Buffer> {
  const nonce = randomBytes(nonceLength);
  const cipher = createCipheriv("aes-256-gcm", key, nonce);
  const sealed = await throughCipher(cipher, Buffer.from(text));
  return Buffer.concat([form, nonce, cipher.getAuthTag(), ...sealed]);
}

export async function unsealedWith(key: Uint8Array, bytes: Uint8Array): Promise<string> {
  const sealed = Buffer.from(bytes.buffer, bytes.byteOffset, bytes.length);
  const nonceEnd = form.length + nonceLength;
  const tagEnd = nonceEnd + tagLength;
  if (sealed.length < tagEnd || !sealed.subarray(0, form.length).equals(form))
    throw new Error("This text was sealed by another program.");
  const nonce = sealed.subarray(form.length, nonceEnd);
  const decipher = createDecipheriv("aes-256-gcm", key, nonce);
  decipher.setAuthTag(sealed.subarray(nonceEnd, tagEnd));
  return Buffer.concat(await throughCipher(decipher, sealed.subarray(tagEnd))).toString();
}

/** The sealed mail of a year is large. Others have their turn after each piece. */
async function throughCipher(
  cipher: Pick<Cipher, "update" | "final">,
  bytes: Buffer,
): Promise<Buffer[]> {
  const pieces: Buffer[] = [];
  for (let at = 0; at < bytes.length; at += pieceLength) {
    pieces.push(cipher.update(bytes.subarray(at, at + pieceLength)));
    await othersTurn();
  }
  return [...pieces, cipher.final()];
}

let asking: Promise<Buffer> | undefined;

/** Two first uses at once must not make two keys, of which the store would lose one. */
function sealingKey(): Promise<Buffer> {
  asking ??= askForKey().finally(() => (asking = undefined));
  return asking;
}

/** The store may ask the user to unlock it, so this can take long. */
async function askForKey(): Promise<Buffer> {
  const { AsyncEntry } = await import("@napi-rs/keyring");
  const entry = new AsyncEntry(service, account, lasting);
  const kept = await entry.getPassword();
  if (kept) return Buffer.from(kept, "base64");
  const key = randomBytes(32);
  await entry.setPassword(key.toString("base64"));
  return key;
}
