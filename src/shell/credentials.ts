// Seals texts with a key that the operating system's credential store keeps. What is
// sealed can be read only where that store is unlocked. Whoever locks it while the application runs
// loses nothing that he changes from then on: the store gives the key once, and it stays here.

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
const headLength = form.length + nonceLength + tagLength;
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

export async function sealedWith(key: Uint8Array, text: string | Uint8Array): Promise<Buffer> {
  const nonce = randomBytes(nonceLength);
  const cipher = createCipheriv("aes-256-gcm", key, nonce);
  const bytes = typeof text === "string" ? Buffer.from(text) : text;
  const sealed = Buffer.allocUnsafe(headLength + bytes.length);
  await throughCipher(cipher, bytes, sealed.subarray(headLength));
  Buffer.concat([form, nonce, cipher.getAuthTag()]).copy(sealed);
  return sealed;
}

export async function unsealedWith(key: Uint8Array, bytes: Uint8Array): Promise<string> {
  const sealed = Buffer.from(bytes.buffer, bytes.byteOffset, bytes.length);
  if (sealed.length < headLength || !sealed.subarray(0, form.length).equals(form))
    throw new Error("This text was sealed by another program.");
  const nonceEnd = form.length + nonceLength;
  const nonce = sealed.subarray(form.length, nonceEnd);
  const decipher = createDecipheriv("aes-256-gcm", key, nonce);
  decipher.setAuthTag(sealed.subarray(nonceEnd, headLength));
  const text = Buffer.allocUnsafe(sealed.length - headLength);
  await throughCipher(decipher, sealed.subarray(headLength), text);
  return text.toString();
}

/** The sealed mail of a year is large. Others have their turn after each piece. */
async function throughCipher(
  cipher: Pick<Cipher, "update" | "final">,
  bytes: Uint8Array,
  result: Uint8Array,
): Promise<void> {
  for (let at = 0; at < bytes.length; at += pieceLength) {
    result.set(cipher.update(bytes.subarray(at, at + pieceLength)), at);
    await othersTurn();
  }
  cipher.final(); // gives no more bytes, but fails where some were changed
}

let givenKey: Buffer | undefined;
let asking: Promise<Buffer> | undefined;

/** Two first uses at once must not make two keys, of which the store would lose one. */
async function sealingKey(): Promise<Buffer> {
  if (givenKey) return givenKey;
  asking ??= askForKey().finally(() => (asking = undefined));
  return (givenKey = await asking);
}

/**
 * The store still owes an answer, and may wait for a password as long as nobody types one. So does a
 * thread here, which nothing can end but the end of the process: `process.exit` waits for it, too.
 */
export const isStoreAsked = () => asking !== undefined;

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
