import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { serverForTest } from "../../testing/server/server-for-test";
import { computerForTest } from "./testing/computer-for-test";

// Or what waits here would leave by itself on a busy computer.
beforeEach(() => void vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] }));
afterEach(() => void vi.useRealTimers());

const letter = { to: "ben@example.com", subject: "Lunch", body: "At noon?" };

async function office() {
  const server = await serverForTest();
  const computer = computerForTest(server);
  const { store } = computer;
  const shown = async () => {
    const { items, pending, conflicts } = await store.view("contacts");
    const { drafts } = await store.mailView();
    const names = [...items.map(({ name }) => name), ...drafts.map(({ subject }) => subject)];
    return [...names, pending + conflicts.length];
  };
  return { server, computer, store, shown };
}

test("nobody sees what another one has written under an earlier pairing", async () => {
  const { server, computer, store, shown } = await office();
  await store.save("contacts", { name: "Ada’s" });
  await store.draft(letter, { queue: true });
  computer.pair();
  expect(await shown()).toEqual([0]);
  await store.sync();
  expect(await shown()).toEqual([0]);
  computer.pair(false);
  expect(await shown()).toEqual([0]);
  expect([server.mail.sent, server.organizer.items("contacts")]).toEqual([[], []]);
});

test("who says that it is his own gets what never reached the server, once, and nothing of others", async () => {
  const { server, computer, store, shown } = await office();
  server.organizer.save("contacts", { name: "Ben" });
  await store.sync();
  await store.save("contacts", { name: "Ada" });
  await store.draft(letter, { queue: true });
  await store.draft({ subject: "Half a letter" });
  computer.pair();
  await store.draft({ subject: "Cem’s" });
  computer.pair();
  await store.draft({}); // opened, and closed at once
  computer.pair();
  const byTime = (await store.unsentWork()).sort((one, other) => one.lastUsed - other.lastUsed);
  expect(byTime).toHaveLength(2);
  await byTime[0]!.takeOver();
  expect(await store.unsentWork()).toHaveLength(1);
  await store.sync();
  expect(server.mail.sent).toMatchObject([letter]);
  expect(await shown()).toEqual(["Ben", "Ada", "Half a letter", 0]);
});

test("what is still open when its account is taken over goes on in the next one, however often", async () => {
  const { server, computer, store } = await office();
  const { account } = await store.mailView();
  const { id } = await store.draft({ ...letter, account });
  const form = { kind: "tasks", shown: { id: "" }, item: { id: "" }, times: {}, place: 0 } as const;
  await store.keepForm("tasks", account, { ...form, account });
  for (const body of ["At one?", "At two?"]) {
    computer.pair();
    for (const work of await store.unsentWork()) await work.takeOver();
    computer.pair(false);
    await store.draft({ ...letter, id, account, body });
  }
  computer.pair();
  for (const work of await store.unsentWork()) await work.takeOver();
  expect((await store.mailView()).drafts).toMatchObject([{ body: "At two?" }]);
  await store.draft({ ...letter, id, account, body: "At three?" }, { queue: true });
  await store.sync();
  expect(server.mail.sent).toMatchObject([{ body: "At three?" }]);
  await store.keepForm("tasks", account, null); // it was saved
  expect(await store.keptForm("tasks")).toBeNull();
});

test("questions of two pairings may be answered in any order", async () => {
  const { computer, store } = await office();
  await store.draft({ subject: "Half a letter" });
  computer.pair();
  await store.draft({ subject: "Another" });
  const questions = await store.unsentWork();
  computer.pair();
  questions.unshift(...(await store.unsentWork()));
  for (const work of questions) await work.takeOver();
  const { account } = await store.mailView();
  await store.draft({ subject: "The next", account });
  const subjects = (await store.mailView()).drafts.map(({ subject }) => subject);
  expect(subjects.sort()).toEqual(["Another", "Half a letter", "The next"]);
});

test("what is changed before the work of an earlier pairing has left rests on that", async () => {
  const { server, computer, store } = await office();
  server.organizer.save("contacts", { name: "Ben" });
  const ben = async () => (await store.view("contacts")).items[0]!;
  await store.sync();
  await store.save("contacts", { id: (await ben()).id, notes: "Plays chess" });
  computer.pair();
  await store.sync();
  for (const work of await store.unsentWork()) await work.takeOver();
  await store.save("contacts", { id: (await ben()).id, phone: "1" }, { shown: await ben() });
  await store.sync();
  expect(server.organizer.items("contacts")).toMatchObject([{ notes: "Plays chess", phone: "1" }]);
});

test.each([0, 1])(
  "what two earlier pairings changed in one contact stays, also when its user goes on with it, and after %i failures",
  async (times) => {
    const { server, computer, store } = await office();
    server.organizer.save("contacts", { name: "Ben" });
    const ben = async () => (await store.view("contacts")).items[0]!;
    for (const notes of ["Plays chess", "Lives in Rome"]) {
      await store.sync();
      await store.save("contacts", { id: (await ben()).id, notes });
      computer.pair();
    }
    await store.sync();
    for (const work of await store.unsentWork()) await work.takeOver();
    await store.save("contacts", { id: (await ben()).id, phone: "1" }, { shown: await ben() });
    const on = "POST /api/native/zezavav/zezavav-organizer/:kind";
    server.inject({ kind: "status", status: 500, on, times });
    await store.sync().catch(() => {}); // the next one tries again
    await store.sync();
    const { conflicts } = await store.view("contacts");
    const kept = [...server.organizer.items("contacts"), ...conflicts.map(({ value }) => value)];
    expect(kept.map(({ notes }) => notes).sort()).toEqual(["Lives in Rome", "Plays chess"]);
  },
);

test("another server is never offered any of it", async () => {
  const { computer, store } = await office();
  await store.save("contacts", { name: "Ada" });
  const other = computerForTest(await serverForTest());
  Object.assign(computer.connection, { mediaClient: other.connection.mediaClient, generation: 9 });
  expect(await store.unsentWork()).toEqual([]);
});
