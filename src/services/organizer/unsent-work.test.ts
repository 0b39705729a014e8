import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { serverForTest } from "../../testing/server/server-for-test";
import { computerForTest } from "./testing/computer-for-test";

const outbox = "POST /api/native/zezavav/mail/outbox";
const ada = { to: "ada@example.com", subject: "Lunch", body: "At noon?" };

// Or what waits here would leave by itself on a busy computer.
beforeEach(() => void vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] }));
afterEach(() => void vi.useRealTimers());

async function office() {
  const server = await serverForTest();
  const computer = computerForTest(server, { isPaired: false });
  const names = async () => (await computer.store.view("contacts")).items.map(({ name }) => name);
  const letters = async () =>
    (await computer.store.mailView()).drafts.map(({ subject }) => subject);
  return { server, computer, names, letters };
}

test("what never reached the server comes along to the next pairing, and waits for a word", async () => {
  const { server, computer, names, letters } = await office();
  await computer.store.draft({ subject: "Begun alone" });
  computer.pair();
  expect(await letters()).toEqual(["Begun alone"]);
  const ben = server.organizer.save("contacts", { name: "Ben" });
  const eve = server.organizer.save("contacts", { name: "Eve" });
  await computer.store.sync();
  await computer.store.save("contacts", { name: "Ada" });
  await computer.store.save("contacts", { id: ben.id, name: "Benno" });
  await computer.store.save("contacts", { id: eve.id }, { remove: true });
  await computer.store.draft(ada, { queue: true });
  await computer.store.draft({ subject: "Half a letter" });

  computer.pair();
  expect(await names()).toEqual(["Ada", "Benno"]);
  await computer.store.sync();
  expect(await names()).toEqual(["Ada", "Benno"]);
  expect(await letters()).toEqual(["Begun alone", "Lunch", "Half a letter"]);
  expect(await computer.store.unsentWork()).toMatchObject({ held: { letters: 1, changes: 3 } });
  expect([server.mail.sent, server.organizer.items("contacts")]).toEqual([[], [ben, eve]]);

  computer.restart();
  await computer.store.sendHeldWork();
  await computer.store.sync();
  expect(server.mail.sent).toMatchObject([ada]);
  const there = server.organizer.items("contacts").map(({ name }) => name);
  expect(there.sort()).toEqual(["Ada", "Benno"]);
  expect(await letters()).toEqual(["Begun alone", "Half a letter"]);

  computer.pair();
  expect(await letters()).toEqual(["Begun alone", "Half a letter"]); // of both, those that are left
  expect(await computer.store.unsentWork()).toMatchObject({ held: { letters: 0, changes: 0 } });
  computer.pair(false);
  computer.store.leaveAccount();
  expect(await letters()).toEqual(["Begun alone"]); // others may still be writing it there
});

test("what is held back can go by itself, and a letter with other words is another one", async () => {
  const { server, computer } = await office();
  computer.pair();
  await computer.store.save("tasks", { title: "Call" });
  const { id } = await computer.store.save("tasks", { title: "Write" });
  await computer.store.draft(ada, { queue: true });
  server.inject({ kind: "lost after the work", on: outbox });
  await expect(computer.store.sync()).rejects.toThrow();
  await computer.store.save("tasks", { id, title: "Write to Ada" });

  computer.pair();
  const { conflicts } = await computer.store.view("tasks");
  expect(conflicts).toMatchObject([{ value: { title: "Write to Ada" }, cause: "held" }]);
  await computer.store.resolve([conflicts[0]!.operationId], "send");
  const sendAnew = async (body: string) => {
    const [letter] = (await computer.store.mailView()).drafts;
    expect(letter).toMatchObject({ error: /was waiting/, queued: false });
    await computer.store.draft({ ...letter!, body, attachments: [] }, { queue: true });
  };
  await sendAnew("At one?");
  server.inject({ kind: "lost after the work", on: outbox });
  await expect(computer.store.sync()).rejects.toThrow();
  computer.pair();
  await sendAnew("At two?");
  await computer.store.sync();
  expect(server.mail.sent.map(({ body }) => body)).toEqual(["At noon?", "At one?", "At two?"]);
  const titles = server.organizer.items("tasks").map(({ title }) => title);
  expect(titles).toEqual(["Call", "Write to Ada"]);
});

test("a user who begins with the server gets nothing of the one before him unasked", async () => {
  const { server, computer, names } = await office();
  const begins = server.organizer.backup();
  computer.pair();
  await computer.store.save("contacts", { name: "Ada" });
  await computer.store.sync();
  begins();
  computer.pair();
  await computer.store.sync();
  await computer.store.sync();
  expect(server.organizer.items("contacts")).toEqual([]);
  expect(await names()).toEqual(["Ada"]);
  expect(await computer.store.unsentWork()).toMatchObject({ held: { changes: 1 } });
});

test("another server finds nothing of it", async () => {
  const { computer, names } = await office();
  computer.pair();
  await computer.store.save("contacts", { name: "Ada" });
  const other = computerForTest(await serverForTest());
  Object.assign(computer.connection, { mediaClient: other.connection.mediaClient, generation: 9 });
  expect(await names()).toEqual([]);
  computer.pair();
  expect(await names()).toEqual(["Ada"]);
});

test("a new account takes the place of an ended one only once it has its work", async () => {
  const { computer, names } = await office();
  computer.pair();
  await computer.store.save("contacts", { name: "Ada" });
  computer.pair();
  await computer.store.account();
  computer.restart(); // before the new account was written
  computer.pair(false);
  expect(await names()).toEqual(["Ada"]);
});
