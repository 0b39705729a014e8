import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { Trouble } from "../../testing/server/faults";
import { serverForTest } from "../../testing/server/server-for-test";
import { computerForTest } from "./testing/computer-for-test";
import { playOffice } from "./testing/random-office";

const changes = "POST /api/native/zezavav/zezavav-organizer/:kind";
const outbox = "POST /api/native/zezavav/mail/outbox";

// Or a change would leave by itself on a busy computer, before its test goes on.
beforeEach(() => void vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] }));
afterEach(() => void vi.useRealTimers());

async function office() {
  const server = await serverForTest();
  const computer = computerForTest(server);
  await computer.store.sync();
  return { server, computer, store: computer.store };
}

const ada = { to: "ada@example.com", subject: "Lunch", body: "At noon?" };

test("a change reaches the server once, also when its answer is lost", async () => {
  const { server, computer, store } = await office();
  const { id } = await store.save("tasks", { title: "Call" });
  server.inject({ kind: "lost after the work", on: changes });
  await expect(store.sync()).rejects.toThrow();
  computer.restart();
  await expect(computer.store.sync()).resolves.toEqual({ synced: true });
  expect(server.organizer.items("tasks")).toMatchObject([{ id, title: "Call" }]);
  expect(await computer.store.view("tasks")).toMatchObject({ conflicts: [], pending: 0 });
});

test("an edit while the change before it is on its way rests on the new version", async () => {
  const { server, store } = await office();
  const { id } = await store.save("tasks", { title: "Call" });
  const run = () => store.save("tasks", { id, title: "Write" });
  server.inject({ kind: "meanwhile", run, on: changes });
  await store.sync();
  expect(server.organizer.items("tasks")).toMatchObject([{ title: "Call" }]);
  await store.sync();
  expect(server.organizer.items("tasks")).toMatchObject([{ title: "Write" }]);
});

test("a form saves over other fields that changed underneath, but never over the same", async () => {
  const { server, store } = await office();
  const { id } = server.organizer.save("contacts", { name: "Ada", phone: "1", email: "a@b.c" });
  await store.sync();
  const [shown] = (await store.view("contacts")).items;
  server.organizer.save("contacts", { id, phone: "2" });
  await store.sync();
  await store.save("contacts", { id, name: "Ada Winter" }, { shown });
  await store.sync();
  expect(server.organizer.items("contacts")).toMatchObject([{ name: "Ada Winter", phone: "2" }]);

  await store.save("contacts", { id, phone: "3" }, { shown });
  await store.sync();
  const { conflicts, items } = await store.view("contacts");
  expect(conflicts).toMatchObject([{ value: { phone: "3" }, error: /another device/ }]);
  expect(items).toMatchObject([{ phone: "3" }]);
  await expect(store.save("contacts", { id, phone: "4" })).rejects.toThrow("Resolve this item’s");

  await store.resolve(conflicts[0]!.operationId, "copy");
  await store.sync();
  expect(server.organizer.items("contacts")).toMatchObject([{ phone: "2" }, { phone: "3" }]);
  expect((await store.view("contacts")).items).toHaveLength(2);
});

const words = { error: "No phone of this kind." };
const conflicting = { isNext: true, pending: 0, conflicts: [words.error] };

test.each<[string, Trouble, { isNext: boolean; pending: number; conflicts: string[] }]>([
  ["409", { kind: "status", status: 409, ...words }, conflicting],
  ["422", { kind: "status", status: 422, ...words }, { ...conflicting, pending: 1, conflicts: [] }],
  ["500", { kind: "status", status: 500 }, { isNext: true, pending: 1, conflicts: [] }],
  ["503", { kind: "status", status: 503 }, { isNext: false, pending: 2, conflicts: [] }],
  ["no answer", { kind: "lost before the work" }, { isNext: false, pending: 2, conflicts: [] }],
])("after %s the next change is sent, unless nobody answers", async (_, trouble, outcome) => {
  const { server, store } = await office();
  await store.save("contacts", { name: "First" });
  await store.save("contacts", { name: "Next" });
  server.inject({ ...trouble, on: changes });
  const failure = await store.sync().then(
    () => "Up to date.",
    ({ message }: Error) => message,
  );
  const { conflicts, items, pending, status } = await store.view("contacts");
  expect(server.organizer.items("contacts")).toHaveLength(outcome.isNext ? 1 : 0);
  expect(conflicts.map(({ error }) => error)).toEqual(outcome.conflicts);
  expect([items.length, pending, status]).toEqual([2, outcome.pending, failure]);
});

test("what is deleted stays so, also when a proxy has no server behind it at that moment", async () => {
  const { server, store } = await office();
  const { id } = server.organizer.save("contacts", { name: "Ada" });
  server.organizer.connectTask({ id: "shop", title: "Shop" });
  await store.sync();
  await store.save("contacts", { id }, { remove: true });
  const fault = { kind: "status", status: 404, text: "page not found", times: Infinity } as const;
  const proxy = server.inject(fault);
  await expect(store.sync()).rejects.toThrow("invalid library response");
  await expect(store.deleteProviderTask("shop")).rejects.toThrow("invalid library response");
  proxy.lift();
  await store.sync();
  expect((await store.view("contacts")).items).toEqual([]);
  server.organizer.connectedTasks.clear(); // elsewhere
  await store.deleteProviderTask("shop");
  expect((await store.view("tasks")).items).toEqual([]);
});

test("odd rows hold up nothing else, and none leads out of its route", async () => {
  const { server, store } = await office();
  server.organizer.connectTask({ id: "..", title: "Odd" });
  server.organizer.connectTask({ id: "a/b", title: "Shop" });
  server.organizer.connectTask({ id: "c", title: "No account", provider: "nobody" });
  server.organizer.save("contacts", { name: "Ada" });
  server.inject({
    kind: "odd answer",
    on: "GET /api/native/zezavav/zezavav-organizer/:kind",
    change(list) {
      const odd = { id: "odd", name: "Ben", updated_at: { toString: "odd" } };
      return { items: [null, { name: "No id" }, odd, ...(list as { items: [] }).items] };
    },
  });
  await store.draft(ada, { queue: true });
  await store.sync();
  expect(server.mail.sent).toMatchObject([ada]);
  expect((await store.view("contacts")).items).toMatchObject([{ name: "Ben" }, { name: "Ada" }]);
  const { items } = await store.view("tasks");
  expect(items.map(({ title }) => title)).toEqual(["Odd", "Shop"]);
  await expect(store.deleteProviderTask("..")).rejects.toThrow("in its connected account");
  await store.deleteProviderTask("a/b");
  expect([...server.organizer.connectedTasks.keys()]).toEqual(["..", "c"]);
  await expect(store.save("tasks", { id: "..", title: "Mine" })).rejects.toThrow(
    "Edit this task in",
  );
});

test("a letter that the server refuses can be edited, and holds up no other", async () => {
  const { server, store } = await office();
  server.inject({ kind: "status", status: 413, text: "<p>Too large", on: outbox });
  const { id } = await store.draft(ada, { queue: true });
  await expect(store.draft({ id, ...ada }, {})).rejects.toThrow("This message is queued.");
  await store.draft({ ...ada, to: "Ben" }, { queue: true });
  await store.draft({ ...ada, subject: "Dinner" }, { queue: true });
  await store.sync();
  expect(server.mail.sent).toMatchObject([{ subject: "Dinner" }]);
  expect((await store.mailView()).drafts).toMatchObject([
    { id, queued: false, error: /too large/ },
    { to: "Ben", queued: false, error: '"Ben" isn\'t an e-mail address.' },
  ]);
  await store.draft({ id, ...ada }, { queue: true });
  await store.sync();
  expect(server.mail.sent).toHaveLength(2);
});

test("what is sent leaves by itself, also when the window closes at once", async () => {
  const { server, store } = await office();
  const requests = server.log.length;
  await store.draft(ada, { queue: true });
  await vi.waitFor(() => expect(server.mail.sent).toHaveLength(1), { timeout: 5_000 });
  expect(server.log).toHaveLength(requests + 1); // no list is read for it
  await store.draft(ada, { queue: true });
  await store.save("contacts", { name: "Ada" });
  await store.close();
  expect([server.mail.sent.length, server.organizer.items("contacts").length]).toEqual([2, 1]);
});

test("a run that finds nothing new writes nothing, and waits for the home network", async () => {
  const { server, computer, store } = await office();
  for (const kind of ["contacts", "calendar", "tasks"] as const)
    server.organizer.save(kind, { name: "Ada", title: "Lunch" });
  const choir = ["2026-05-01", "2026-05-08"].map((start_time) => ({ id: "choir", start_time }));
  server.organizer.connectedCalendar.push(...choir); // it meets each week
  await store.sync();
  const { asked } = computer.vault;
  await store.sync();
  expect(computer.vault.asked).toBe(asked);
  expect((await store.view("calendar")).items.slice(1)).toEqual(choir);

  const requests = server.log.length;
  computer.connection.settings.networkPolicy = "home";
  expect(await store.sync()).toEqual({ paused: true });
  expect((await store.view("tasks")).status).toMatch("Waiting for your home network.");
  expect(server.log).toHaveLength(requests);
});

test.each([1, 2, 3, 4, 5, 6])(
  "a busy day of two computers ends in agreement (%i)",
  async (seed) => {
    vi.useRealTimers(); // the server's late answers need them
    await playOffice(await serverForTest(), seed, { steps: 40, sharesFiles: seed % 2 === 0 });
  },
);
