import { expect, test } from "vitest";
import { serverForTest } from "../../testing/server/server-for-test";
import type { TestServer } from "../../testing/server/test-server";
import { computerForTest } from "../organizer/testing/computer-for-test";

const emails = "GET /api/native/zezavav/emails";
const bodies = "GET /api/native/zezavav/emails/cache";

async function office(letters: number) {
  const server = await serverForTest();
  for (let count = 0; count < letters; count += 1) server.mail.receive();
  const computer = computerForTest(server);
  return { server, computer, store: computer.store };
}

const offsets = (server: TestServer, since: number) =>
  server
    .requests(emails)
    .slice(since)
    .map(({ address }) => /offset=(\d+)/.exec(address)?.[1]);

test("a folder is read page by page, and only when it has changed", async () => {
  const { server, computer, store } = await office(450);
  expect((await store.refreshMail("inbox")).page).toMatchObject({ loaded: 200, total: 450 });
  expect((await store.refreshMail("inbox", { more: true })).items).toHaveLength(400);
  const { length } = server.requests(emails);
  const { asked } = computer.vault;
  server.mail.receive({ subject: "News" });
  const { items, page } = await store.refreshMail("inbox");
  expect([items[0]!.subject, items.length, page.hasMore]).toEqual(["News", 400, true]);
  expect(offsets(server, length)).toEqual([undefined, "200", undefined]);
  expect(computer.vault.asked).toBe(asked + 1); // the rows and their messages in one change
  expect((await store.refreshMail("inbox", { more: true })).page.hasMore).toBe(false);
});

test("what is kept stays when the folder changes between two pages", async () => {
  const { server, store } = await office(450);
  await store.refreshMail();
  const fault = server.inject({ kind: "changed list", on: emails, skip: 1 });
  await expect(store.refreshMail("inbox", { more: true })).rejects.toThrow("changed while older");
  expect(fault.hits).toBe(1);
  expect((await store.mailView()).items).toHaveLength(200);
});

test("a server without revisions and provider folders shows its newest mail", async () => {
  const { server, store } = await office(250);
  server.inject({ kind: "older server" });
  expect(await store.refreshMail()).toMatchObject({
    page: { loaded: 200, consistentPaging: false },
  });
  await expect(store.refreshMail("inbox", { more: true })).rejects.toThrow("Older mail needs");
});

test("the newest messages are kept for the way, and none is fetched twice", async () => {
  const { server, computer, store } = await office(250);
  const isCached = async (id: string) => (await store.account()).cache.mail.messages.has(id);
  for (let check = 0; check < 16; check += 1) await store.refreshMail();
  expect(server.requests(bodies)).toHaveLength(14); // 200 in pieces of 15
  expect([await isCached("letter-250"), await isCached("letter-50")]).toEqual([true, false]);

  const { id } = server.mail.receive();
  await store.message("letter-1"); // an old one, which the user opens
  await store.refreshMail();
  expect([await isCached(id), await isCached("letter-51")]).toEqual([true, false]);
  await store.refreshMail();
  expect(server.requests(bodies)).toHaveLength(15);
  await server.goOffline();
  computer.restart();
  expect(await computer.store.message(id)).toMatchObject({ id, body: expect.any(String) });
  await expect(computer.store.message("letter-51")).rejects.toThrow();
});

test("messages that are too large for one answer come one by one, or not at all", async () => {
  const { server, store } = await office(0);
  const huge = server.mail.receive({ html_body: "h".repeat(13 * 1024 * 1024) });
  for (let count = 0; count < 3; count += 1) server.mail.receive();
  for (let check = 0; check < 8; check += 1)
    expect((await store.refreshMail()).items).toHaveLength(4);
  const { messages } = (await store.account()).cache.mail;
  expect([...messages.keys()].sort()).toEqual(["letter-2", "letter-3", "letter-4"]);
  const { length } = server.requests(bodies);
  await store.refreshMail();
  expect(server.requests(bodies)).toHaveLength(length);
  await expect(store.message(huge.id)).rejects.toThrow("exceeds the supported size");
});

test("a moved message is gone from its folder at once", async () => {
  const { store } = await office(3);
  await store.refreshMail("inbox");
  await store.refreshMail("spam");
  await store.moveMail("letter-2", "spam");
  expect((await store.mailView("inbox")).items.map(({ id }) => id)).toEqual([
    "letter-3",
    "letter-1",
  ]);
  expect((await store.refreshMail("spam")).items.map(({ id }) => id)).toEqual(["letter-2"]);
  await expect(store.moveMail("../x", "spam")).rejects.toThrow("Invalid mail move.");
});

test("equal checks are one, and automatic ones wait for the home network", async () => {
  const { server, computer, store } = await office(1);
  const check = () => store.refreshMail("inbox", { automatic: true });
  await Promise.all([check(), check(), store.refreshMail("inbox")]);
  expect(server.requests(emails)).toHaveLength(2);
  computer.connection.settings.networkPolicy = "home";
  Object.assign(computer.connection.mediaClient!.config, { networkPolicy: "home" });
  const { length } = server.log;
  await check();
  expect(server.log).toHaveLength(length);
  await store.refreshMail("inbox"); // the user may use any network
  expect(server.log.length).toBeGreaterThan(length);
});

test("drafts stay here until a server takes them, with their files", async () => {
  const { store } = await office(0);
  const data = Buffer.alloc(1024 * 1024).toString("base64");
  const file = (id: string) => ({ id, name: `${id}.bin`, size: 1024 * 1024, data });
  const { id, attachments } = await store.draft({ body: "b", attachments: [file("a")] });
  expect(attachments).toEqual([{ id: "a", name: "a.bin", size: 1024 * 1024 }]);
  const to = "ada@example.com,".repeat(100);
  expect(await store.draft({ id, to, body: "b" })).toMatchObject({ to, attachments });
  const queue = { queue: true };
  await expect(store.draft({ id, to, body: "b" }, queue)).rejects.toThrow("1,000 characters");
  await expect(store.draft({ id, to: "a@b.c", body: " " }, queue)).rejects.toThrow("Enter recip");
  const many = { id, attachments: Array.from("abcdef", file) };
  await expect(store.draft(many)).rejects.toThrow("Choose up to five");
  expect((await store.mailView()).drafts).toMatchObject([{ to, attachments }]);
});

test("odd rows hold up neither the letters beside them nor older ones", async () => {
  const { server, store } = await office(0);
  for (let at = 0; at < 650; at += 1)
    server.mail.receive(at % 3 === 1 ? { id: `odd ${at}` } : { subject: `${at}` });
  server.mail.providerFolders.set("provider:\n", "No folder");
  const good = Array.from({ length: 650 }, (_, at) => `${649 - at}`).filter((at) => +at % 3 !== 1);
  await store.refreshMail();
  let { page } = await store.mailView();
  for (let pages = 0; page.hasMore && pages < 9; pages += 1)
    ({ page } = await store.refreshMail("inbox", { more: true }));
  server.mail.receive({ subject: "News" });
  const { items } = await store.refreshMail();
  expect(items.map(({ subject }) => subject)).toEqual(["News", ...good]);
});
