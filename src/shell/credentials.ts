// Seals texts with a key that the operating system's credential store keeps. What is
// sealed can be read only where that store is unlocked. The store is asked each time.

import { createCipheriv, createDecipheriv, randomBytes } from "node:crypto";
import type { CredentialStore } from "./shell";

const service = "Tamwick Zezavav";
const account = "Sealing key";
const form = Buffer.from("TZ1"); // begins what this version seals
const nonceLength = 12; // bytes
const tagLength = 16;

export const credentials: CredentialStore = {
  async isAvailable() {
    try {
      await sealingKey();
      return true;
    } catch {
      return false;
    }
  },

  async seal(text) {
    const nonce = randomBytes(nonceLength);
    const cipher = createCipheriv("aes-256-gcm", await sealingKey(), nonce);
    const sealed = Buffer.concat([cipher.update(text, "utf8"), cipher.final()]);
    return Buffer.concat([form, nonce, cipher.getAuthTag(), sealed]);
  },

  async unseal(bytes) {
    const sealed = Buffer.from(bytes);
    const nonceEnd = form.length + nonceLength;
    const tagEnd = nonceEnd + tagLength;
    if (sealed.length < tagEnd || !sealed.subarray(0, form.length).equals(form))
      throw new Error("This text was sealed by another program.");
    const nonce = sealed.subarray(form.length, nonceEnd);
    const decipher = createDecipheriv("aes-256-gcm", await sealingKey(), nonce);
    decipher.setAuthTag(sealed.subarray(nonceEnd, tagEnd));
    return Buffer.concat([decipher.update(sealed.subarray(tagEnd)), decipher.final()]).toString();
  },
};

let asking: Promise<Buffer> | undefined;

/** Two first uses at once must not make two keys, of which the store would lose one. */
function sealingKey(): Promise<Buffer> {
  asking ??= askForKey().finally(() => (asking = undefined));
  return asking;
}

/** The store may ask the user to unlock it, so this can take long. */
async function askForKey(): Promise<Buffer> {
  const { AsyncEntry } = await import("@napi-rs/keyring");
  const entry = new AsyncEntry(service, account);
  const kept = await entry.getPassword();
  if (kept) return Buffer.from(kept, "base64");
  const key = randomBytes(32);
  await entry.setPassword(key.toString("base64"));
  return key;
}
