import { readFileSync, readdirSync, rmSync, writeFileSync } from "node:fs";
import path from "node:path";
import { expect, test, vi } from "vitest";
import { atEachStep, changes } from "../../core/files/testing/file-faults";
import { scratchFolder } from "../../core/files/testing/scratch-folder";
import { serverForTest } from "../../testing/server/server-for-test";
import { statuses } from "../../workspace/connection/connection-status";
import { AccountFile } from "./account-file";
import { cacheText } from "./cache-text";
import { emptyCache, type CacheEdit } from "./organizer-cache";
import { computerForTest } from "./testing/computer-for-test";
import type { OrganizerComputer } from "./testing/organizer-computer";

async function computer({ isPaired = true } = {}) {
  const server = await serverForTest();
  return computerForTest(server, { isPaired });
}

const names = async ({ store }: OrganizerComputer) =>
  (await store.view("contacts")).items.map(({ name }) => name);

test("each pairing begins empty, and without one the computer's own organizer is back", async () => {
  const office = await computer({ isPaired: false });
  await office.store.save("contacts", { name: "At home" });
  office.pair();
  expect(await names(office)).toEqual([]);
  await office.store.save("contacts", { name: "At work" });
  const { mediaClient } = office.connection;
  office.pair(false);
  expect(await office.store.view("contacts")).toMatchObject({ local: true, pending: 0 });
  expect(await office.store.sync()).toEqual({ local: true });
  expect(await names(office)).toEqual(["At home"]);
  Object.assign(office.connection, { mediaClient, generation: 7 });
  expect(await names(office)).toEqual(["At work"]);
});

test("what sync brings while a change is written stays, also when a screen has read it by then", async () => {
  const place = path.join(scratchFolder(), "Local.json");
  const brought = cacheText({ ...emptyCache, contacts: [{ id: "ben", name: "Ben" }] });
  let bring = async () => {
    writeFileSync(place, brought);
    await file.read();
  };
  const file = new AccountFile(place, {
    async seal(text) {
      await bring();
      bring = async () => {};
      return Buffer.from(text);
    },
    unseal: async (bytes) => Buffer.from(bytes).toString(),
  });
  const ada = { id: "ada", name: "Ada" };
  await file.change((cache) => (cache.contacts = [...cache.contacts, ada]));
  expect(file.cache.contacts.map(({ name }) => name)).toEqual(["Ben", "Ada"]);
});

test("a local file that sync replaces is read again, and one that is gone comes with the next change", async () => {
  const office = await computer({ isPaired: false });
  const file = path.join(office.folders.workspace, "Organizer", "Local.json");
  await office.store.save("contacts", { id: "a", name: "Ada" });
  const earlier = readFileSync(file);
  await office.store.save("contacts", { id: "b", name: "Ben" });
  writeFileSync(file, earlier);
  expect(await names(office)).toEqual(["Ada"]);
  writeFileSync(file, earlier.toString().replace("Ada", "Eve"));
  await office.store.save("contacts", { id: "c", name: "Cem" });
  expect(await names(office)).toEqual(["Eve", "Cem"]);

  rmSync(file);
  await office.store.save("contacts", { id: "d", name: "Dora" });
  office.restart();
  expect(await names(office)).toEqual(["Eve", "Cem", "Dora"]);
});

test("an item is on the disk under its name when it is called saved", async () => {
  const { store } = await computer({ isPaired: false });
  const calls: string[] = [];
  const save = () => store.save("contacts", { name: "Ada" });
  await atEachStep((_, call) => void calls.push(call), save, changes);
  expect(calls.lastIndexOf("fsyncSync")).toBeGreaterThan(calls.lastIndexOf("renameSync"));
});

test("a change that can't be kept leaves memory and file as they were", async () => {
  const office = await computer();
  const { store } = office;
  await store.save("contacts", { name: "Ada" });
  office.vault.isLocked = true;
  await expect(store.save("contacts", { name: "Ben" })).rejects.toThrow("Unlock");
  office.vault.isLocked = false;

  const tooMuch = (cache: CacheEdit) => {
    cache.contacts = [{ id: "a", notes: "n".repeat(25 * 1024 * 1024) }];
  };
  await expect((await store.account()).mutate(tooMuch)).rejects.toThrow("cache is full");
  expect((await store.account()).cache.contacts).toMatchObject([{ name: "Ada" }]);
});

test("what is written while its pairing ends stays with it, sealed, and leaves only from there", async () => {
  const office = await computer();
  const { folders, store } = office;
  const { account } = await store.mailView();
  const letter = { account, to: "ada@example.com", subject: "Lunch", body: "At noon?" };
  const { id } = await store.draft(letter);
  const change = store.save("contacts", { name: "Cem" });
  office.pair(false);
  await change;
  await store.save("contacts", { name: "Dora" }, { account });
  await store.draft({ ...letter, id, body: "At one?" });
  await expect(store.draft({ ...letter, id }, { queue: true })).rejects.toThrow("account changed");
  expect(await names(office)).toEqual([]);
  expect((await store.mailView()).drafts).toEqual([]);
  expect(readdirSync(folders.workspace)).toEqual([]);
  office.restart();
  const { cache } = await office.store.account(account);
  expect(cache.contacts.map(({ name }) => name)).toEqual(["Cem", "Dora"]);
  expect(cache).toMatchObject({ pending: [{}, {}], mail: { drafts: [{ body: "At one?" }] } });
});

test("pages open no other files than those of accounts", async () => {
  const { store } = await computer();
  await expect(store.draft({ account: "/../../x" })).rejects.toThrow("Invalid account.");
});

test("a locked credential store asks its user again only when he wants something of his account", async () => {
  const office = await computer();
  const { connection, store } = office;
  await store.save("contacts", { name: "At work" });
  const { mediaClient } = connection;
  office.pair(false);
  const start = vi.fn();
  Object.assign(connection, { isPairingAwaited: true, status: statuses.locked, start });
  await expect(store.view("contacts")).rejects.toThrow("are locked");
  await expect(store.refreshMail("inbox", { automatic: true })).rejects.toThrow("are locked");
  await expect(store.save("contacts", { name: "Meanwhile" })).rejects.toThrow("are locked");
  expect(start).not.toHaveBeenCalled();
  await expect(store.sync()).rejects.toThrow("is still locked");
  connection.start = async () =>
    Object.assign(connection, { mediaClient, isPairingAwaited: false }) as never;
  expect(await store.sync()).toEqual({ synced: true });
  expect(await names(office)).toEqual(["At work"]);
});

test("who has paired only his files has this computer's organizer, whatever is locked", async () => {
  const office = await computer({ isPaired: false });
  Object.assign(office.connection, { isPairingAwaited: true });
  await office.store.save("contacts", { name: "At home" });
  expect(await names(office)).toEqual(["At home"]);
});

test("a full cache gives up mail that the server still has, never what was written here", async () => {
  const office = await computer();
  const { store } = office;
  const body = "b".repeat(1024 * 1024);
  const rows = Array.from({ length: 300 }, (_, at) => ({ id: `row-${at}` }));
  await (
    await store.account()
  ).mutate(({ mail }) => {
    mail.messages = new Map(
      Array.from({ length: 23 }, (_, at) => [`${at}`, { id: `${at}`, html_body: body }]),
    );
    mail.folders = new Map([["inbox", rows]]);
  });
  const data = Buffer.alloc(10 * 1024 * 1024).toString("base64");
  const attachments = [{ id: "a", name: "a.bin", size: 10 * 1024 * 1024, data }];
  await store.draft({ to: "ada@example.com", attachments });
  office.restart();
  const { mail } = (await office.store.account()).cache;
  expect([...mail.messages.keys()]).toEqual(Array.from({ length: 10 }, (_, at) => `${at + 13}`));
  expect(mail.folders.get("inbox")).toHaveLength(300);
  expect(mail.drafts).toMatchObject([{ to: "ada@example.com", attachments }]);
});

test("then rows behind the first page go, unless nobody else has them any more", async () => {
  const { store } = await computer();
  const rows = Array.from({ length: 300 }, (_, at) => ({ id: `${at}`, note: "n".repeat(32_000) }));
  await (
    await store.account()
  ).mutate(({ mail }) => {
    mail.folderList = [{ folder: "provider:gone", label: "Gone", cached: true }];
    mail.folders = new Map(["provider:gone", "inbox", "sent"].map((folder) => [folder, rows]));
  });
  const { folders } = (await store.account()).cache.mail;
  expect([...folders.values()].map(({ length }) => length)).toEqual([300, 200, 200]);
});

test.each([
  ["no JSON", "{"],
  ["another version", '{"version":2}'],
  ["a row without id", '{"version":1,"mail":{},"contacts":[7]}'],
])("a file with %s is left alone", async (_, text) => {
  const office = await computer({ isPaired: false });
  await office.store.save("contacts", { name: "Ada" });
  const file = path.join(office.folders.workspace, "Organizer", "Local.json");
  writeFileSync(file, text);
  const saving = office.store.save("contacts", { name: "Ben" });
  await expect(saving).rejects.toThrow("The organizer cache cannot be read.");
  expect(readFileSync(file, "utf8")).toBe(text);
});
