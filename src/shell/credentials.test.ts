import { expect, test, vi } from "vitest";
import { credentials } from "./credentials";

const store = vi.hoisted(() => ({
  isRunning: true,
  isUnlocked: true,
  passwords: new Map<string, string>(),
}));

vi.mock("@napi-rs/keyring", () => ({
  AsyncEntry: class {
    constructor(
      readonly service: string,
      readonly account: string,
      options?: { linux?: { store?: string } },
    ) {
      // Unless told otherwise, the real one then turns to a store that forgets everything soon.
      if (!store.isRunning && options?.linux?.store === "secret-service")
        throw new Error("NoStorageAccess");
    }
    async getPassword() {
      if (!store.isUnlocked) throw new Error("AccessDenied");
      return store.passwords.get(this.account);
    }
    async setPassword(password: string) {
      store.passwords.set(this.account, password);
    }
  },
}));

test("seals with one key that only the unlocked store gives back", async () => {
  const texts = ["tökén 😀", "", "another"];
  const sealed = await Promise.all(texts.map((text) => credentials.seal(text)));
  expect(await Promise.all(sealed.map((bytes) => credentials.unseal(bytes)))).toEqual(texts);
  expect(Buffer.from(sealed[0]).toString()).not.toContain("ken");

  const changed = sealed[0].with(-1, sealed[0].at(-1)! ^ 1);
  await expect(credentials.unseal(changed)).rejects.toThrow();
  store.isUnlocked = false; // which costs nobody what he is writing
  const later = await credentials.seal("later");
  vi.resetModules();
  const { credentials: nextStart } = await import("./credentials");
  expect(await nextStart.isAvailable()).toBe(false);
  await expect(nextStart.unseal(later)).rejects.toThrow();
  store.isUnlocked = true;
  expect(await nextStart.unseal(later)).toBe("later");
});

test("without a lasting store nothing is sealed", async () => {
  vi.resetModules();
  const { credentials } = await import("./credentials");
  Object.assign(store, { isRunning: false, isUnlocked: true });
  expect(await credentials.isAvailable()).toBe(false);
});
