import { afterEach, beforeEach, expect, onTestFinished, test, vi } from "vitest";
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

test("a change reaches the server once, also when its answer is lost and it goes on", async () => {
  const { server, computer, store } = await office();
  const { id } = await store.save("tasks", { title: "Call" });
  server.inject({ kind: "lost after the work", on: changes });
  await expect(store.sync()).rejects.toThrow();
  await store.save("tasks", { id, title: "Call Ada" });
  computer.restart();
  await computer.store.save("tasks", { id, title: "Call Ada today" });
  await expect(computer.store.sync()).resolves.toEqual({ synced: true });
  expect(server.organizer.items("tasks")).toMatchObject([{ id, title: "Call Ada today" }]);
  expect(await computer.store.view("tasks")).toMatchObject({ conflicts: [], pending: 0 });
});

test("an edit during a run waits for the change before it, of which nobody knows", async () => {
  const { server, computer, store } = await office();
  await store.save("tasks", { title: "First" });
  const { id } = await store.save("tasks", { title: "Call" });
  server.inject({ kind: "status", status: 500, on: changes });
  server.inject({ kind: "lost after the work", on: changes, skip: 1 });
  await expect(store.sync()).rejects.toThrow();
  computer.restart();
  const run = () => computer.store.save("tasks", { id, title: "Call Ada" });
  server.inject({ kind: "meanwhile", run, on: changes });
  await computer.store.sync();
  const titles = server.organizer.items("tasks").map(({ title }) => title);
  expect(titles.sort()).toEqual(["Call Ada", "First"]);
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

test("an edit that is still being written when the one before it leaves is no conflict", async () => {
  const { server, store } = await office();
  const { id } = await store.save("tasks", { title: "Call" });
  server.inject({ kind: "lost after the work", on: changes });
  const saved = store.save("tasks", { id, title: "Write" });
  await store.sync().catch(() => {});
  await saved;
  await store.sync();
  expect(server.organizer.items("tasks")).toMatchObject([{ title: "Write" }]);
  expect(await store.view("tasks")).toMatchObject({ conflicts: [], pending: 0 });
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

  await store.resolve([conflicts[0]!.operationId], "copy");
  await store.sync();
  expect(server.organizer.items("contacts")).toMatchObject([{ phone: "2" }, { phone: "3" }]);
  expect((await store.view("contacts")).items).toHaveLength(2);
});

test.each([
  ["Call her.", 1],
  ["", 0], // as a server writes what nobody has filled in
])("a deletion asks about notes that its user hasn’t seen: %j", async (notes, questions) => {
  const { server, store } = await office();
  const { id } = server.organizer.save("contacts", { name: "Ada" });
  await store.sync();
  const [shown] = (await store.view("contacts")).items;
  server.organizer.save("contacts", { id, notes });
  await store.sync();
  await store.save("contacts", shown!, { shown, remove: true });
  await store.sync();
  expect((await store.view("contacts")).conflicts).toHaveLength(questions);
  expect(server.organizer.items("contacts")).toHaveLength(questions);
});

test("who goes on with what was deleted elsewhere is told that the server has none", async () => {
  const { server, store } = await office();
  const { id } = server.organizer.save("tasks", { title: "Call" });
  await store.sync();
  server.organizer.remove("tasks", id);
  await store.save("tasks", { id, description: "At noon" });
  await store.sync();
  const { conflicts } = await store.view("tasks");
  expect(conflicts).toMatchObject([{ value: { description: "At noon", updated_at: undefined } }]);
});

const words = { error: "No phone of this kind." };

test.each<[string, Trouble, { isNext: boolean; pending: number; conflict?: string }]>([
  [
    "409",
    { kind: "status", status: 409, ...words },
    { isNext: true, pending: 0, conflict: words.error },
  ],
  [
    "422",
    { kind: "status", status: 422, ...words },
    { isNext: true, pending: 0, conflict: `Never: ${words.error}` },
  ],
  ["a proxy's 403", { kind: "status", status: 403, text: "<p>No" }, { isNext: true, pending: 1 }],
  ["500", { kind: "status", status: 500 }, { isNext: true, pending: 1 }],
  ["503", { kind: "status", status: 503 }, { isNext: false, pending: 2 }],
  ["no answer", { kind: "lost before the work" }, { isNext: false, pending: 2 }],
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
  const told = conflicts.map(({ cause, error }) =>
    cause === "refused" ? `Never: ${error}` : error,
  );
  expect(told).toEqual(outcome.conflict ? [outcome.conflict] : []);
  expect([items.length, pending, status]).toEqual([2, outcome.pending, failure]);
});

test("what the server's rules refused is corrected, and still rests on the version it began with", async () => {
  const { server, store } = await office();
  const { id } = server.organizer.save("contacts", { name: "Ada", phone: "1" });
  await store.sync();
  const [shown] = (await store.view("contacts")).items;
  await store.save("contacts", { id, phone: "two" }, { shown });
  await store.save("contacts", { name: "Ben", phone: "two" });
  const refusal = { kind: "status", status: 422, ...words, on: changes, times: 2 } as const;
  server.inject(refusal);
  await store.sync();
  const { conflicts } = await store.view("contacts");
  expect(conflicts).toHaveLength(2);

  server.organizer.save("contacts", { id, phone: "3" });
  for (const { value } of conflicts)
    await store.save("contacts", { id: value.id, phone: "2" }, { shown: value });
  await store.sync();
  expect(server.organizer.items("contacts")).toMatchObject([{ phone: "3" }, { phone: "2" }]);
  expect((await store.view("contacts")).conflicts).toMatchObject([{ id, error: /another device/ }]);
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
  const { drafts, outbox: shown } = await store.mailView();
  expect(drafts).toMatchObject([
    { id, queued: false, error: /too large/ },
    { to: "Ben", queued: false, error: '"Ben" isn\'t an e-mail address.' },
  ]);
  expect(shown.map(({ error }) => error)).toEqual([...drafts.map(({ error }) => error), undefined]);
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
  expect(await store.sendLast()).toMatchObject({ waiting: [], refused: [] });
  expect([server.mail.sent.length, server.organizer.items("contacts").length]).toEqual([2, 1]);
});

test("a letter doesn't wait for lists that take their time", async () => {
  const { server, store } = await office();
  server.inject({
    kind: "late answer",
    by: Infinity,
    on: "GET /api/native/zezavav/zezavav-organizer/:kind",
  });
  store.sync().catch(() => {});
  await store.draft(ada, { queue: true });
  await vi.waitFor(() => expect(server.mail.sent).toHaveLength(1), { timeout: 5_000 });
});

test("a letter that finds no way is tried again soon, and when the network is back", async () => {
  const { server, computer, store } = await office();
  const { settings } = computer.connection;
  settings.networkPolicy = "home";
  await store.draft(ada, { queue: true });
  await vi.advanceTimersByTimeAsync(2_000);
  settings.networkPolicy = "any";
  await vi.waitFor(() => expect(server.mail.sent).toHaveLength(1), { timeout: 5_000 });

  settings.networkPolicy = "home";
  await store.draft(ada, { queue: true });
  // Until only whole runs try any more.
  while (vi.getTimerCount() > 0) await vi.advanceTimersByTimeAsync(60_000);
  settings.networkPolicy = "any";
  store.networkIsBack();
  await vi.waitFor(() => expect(server.mail.sent).toHaveLength(2), { timeout: 5_000 });
});

test("a letter that stays as the window closes says why, and is asked about once", async () => {
  const { server, computer, store } = await office();
  const { id } = await store.draft(ada, { queue: true });
  server.inject({ kind: "late answer", by: Infinity, on: outbox });
  expect(await store.sendLast()).toEqual({
    waiting: [id],
    refused: [],
    reason: expect.stringMatching(/under way/),
  });
  computer.restart();
  computer.connection.settings.networkPolicy = "home";
  expect(await computer.store.sendLast()).toMatchObject({
    waiting: [id],
    reason: expect.stringMatching(/your home network/),
  });
  computer.connection.settings.networkPolicy = "any";
  await server.goOffline();
  expect(await computer.store.sendLast()).toMatchObject({
    waiting: [id],
    reason: expect.stringMatching(/Your server doesn’t/),
  });
  await computer.store.lettersTold({ waiting: [id] });
  computer.restart();
  expect((await computer.store.sendLast()).waiting).toEqual([]);
  await server.goOnline();
  await computer.store.refreshMail("inbox", { automatic: true }); // as each start does at once
  await vi.waitFor(() => expect(server.mail.sent).toHaveLength(1));
});

test("closing doesn't wait for a credential store that doesn't answer", async () => {
  const { computer, store } = await office();
  await store.draft(ada);
  computer.restart();
  computer.connection.unseal = () => new Promise(() => {});
  expect(await computer.store.sendLast()).toMatchObject({ waiting: [], refused: [] });
});

test("a letter that comes back as the window closes is news until its user has read of it", async () => {
  const { computer, store } = await office();
  const { id } = await store.draft({ ...ada, to: "Ben" }, { queue: true });
  const refused = [{ id, error: '"Ben" isn\'t an e-mail address.', isNews: true }];
  expect(await store.sendLast()).toMatchObject({ waiting: [], refused });
  computer.restart();
  expect((await computer.store.mailView()).outbox).toMatchObject(refused);
  await computer.store.lettersTold({ refused: [id] });
  expect((await computer.store.sendLast()).refused).toEqual([]);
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

test("a server that returns from a backup takes nothing away that is newer here", async () => {
  const { server, store } = await office();
  const { id } = server.organizer.save("contacts", { name: "Ada", phone: "1" });
  await store.sync();
  const returns = server.organizer.backup();
  await store.save("contacts", { id, phone: "2" });
  await store.save("tasks", { title: "Call" });
  await store.sync();
  returns();
  await store.sync();
  const { conflicts, items } = await store.view("contacts");
  expect(conflicts).toMatchObject([{ value: { phone: "2" }, cause: "held" }]);
  expect(items).toMatchObject([{ phone: "2" }]);
  await store.sendHeldWork();
  await store.sync();
  expect(server.organizer.items("contacts")).toMatchObject([{ phone: "2" }]);
  expect(server.organizer.items("tasks")).toMatchObject([{ title: "Call" }]);
});

test("what a server takes just before it returns from a backup stays", async () => {
  const { server, store } = await office();
  server.organizer.save("contacts", { name: "Ada" });
  const run = server.organizer.backup();
  await store.save("tasks", { title: "Call" });
  const lists = "GET /api/native/zezavav/zezavav-organizer/:kind";
  server.inject({ kind: "meanwhile", run, on: lists });
  await store.sync();
  const { conflicts } = await store.view("tasks");
  expect(conflicts).toMatchObject([{ value: { title: "Call" }, cause: "held" }]);
});

test("an edit of what a returned server has lost doesn't take its place without a question", async () => {
  const { server, store } = await office();
  const { id } = server.organizer.save("contacts", { name: "Ada", phone: "1" });
  await store.sync();
  const returns = server.organizer.backup();
  await store.save("contacts", { id, phone: "2" });
  await store.sync();
  server.organizer.save("contacts", { id, name: "Ada Winter" });
  await store.sync();
  expect(await store.view("contacts")).toMatchObject({ conflicts: [] }); // it knows both
  await store.save("contacts", { id, phone: "3" });
  await store.sync();
  returns();
  server.organizer.save("contacts", { id, name: "Ada Summer" });
  await store.sync();
  const { conflicts } = await store.view("contacts");
  expect(conflicts).toMatchObject([{ value: { phone: "3" }, error: /another device/ }]);
});

test("of what is missing on the server, only what it has forgotten is asked about", async () => {
  const { server, store } = await office();
  const returns = server.organizer.backup();
  const { id } = await store.save("tasks", { title: "Call" });
  await store.sync();
  server.organizer.remove("tasks", id);
  await store.sync();
  expect(await store.view("tasks")).toMatchObject({ items: [], conflicts: [] });

  for (const title of ["Write", "Go"]) await store.save("tasks", { title });
  await store.sync();
  returns();
  await store.sync();
  const { conflicts } = await store.view("tasks");
  expect(conflicts.map(({ cause, value }) => cause === "held" && value.title)).toEqual([
    "Write",
    "Go",
  ]);
  expect(server.organizer.items("tasks")).toEqual([]);
});

test.each([
  ["the pairing", false],
  ["the one after it", true],
])("a server that returns before a first sync ends takes nothing from %s", async (_, isNext) => {
  const server = await serverForTest();
  const computer = computerForTest(server);
  server.organizer.save("contacts", { name: "Ada" });
  const returns = server.organizer.backup();
  await computer.store.save("tasks", { title: "Call" });
  server.inject({ kind: "no JSON", on: "GET /api/native/zezavav/zezavav-organizer/:kind" });
  await expect(computer.store.sync()).rejects.toThrow();
  expect(server.organizer.items("tasks")).toHaveLength(1);
  returns();
  if (isNext) computer.pair();
  await computer.store.sync();
  const { conflicts } = await computer.store.view("tasks");
  expect(conflicts).toMatchObject([{ value: { title: "Call" }, cause: "held" }]);
});

test("what a returned server has lost is known to the one who typed it, also after a lost answer", async () => {
  const { server, computer, store } = await office();
  server.organizer.save("contacts", { name: "Ada" });
  const returns = server.organizer.backup();
  await store.save("contacts", { name: "Ben" });
  server.inject({ kind: "lost after the work", on: changes });
  await expect(store.sync()).rejects.toThrow();
  computer.pair();
  for (const _ of [1, 2]) await store.sync();
  expect(await store.view("contacts")).toMatchObject({ conflicts: [], pending: 0 });
  returns();
  vi.setSystemTime(Date.now() + 30 * 24 * 60 * 60_000);
  onTestFinished(() => void vi.useRealTimers());
  await store.sync();
  const { conflicts } = await store.view("contacts");
  expect(conflicts).toMatchObject([{ value: { name: "Ben" }, cause: "held" }]);
});

test.each([
  ["a few of the latest items are deleted elsewhere, and nobody is asked", 4, {}, 0],
  ["so is a new series, which is one thing", 12, { series_id: "standup" }, 0],
  ["a returned server has lost more, and they stay until somebody decides", 5, {}, 5],
])("%s", async (_, count, fields, held) => {
  const { server, store } = await office();
  server.organizer.save("contacts", { name: "Ada" });
  const returns = server.organizer.backup();
  for (let made = 0; made < count; made += 1)
    server.organizer.save("calendar", { title: "Call", ...fields });
  await store.sync();
  returns();
  await store.sync();
  const { conflicts, items } = await store.view("calendar");
  expect([items.length, conflicts.length]).toEqual([held, held]);
});

test.each([
  ["and knows it, has no edit of his own", true, []],
  ["and has gone on, reads that it was changed", false, [{ cause: "changed" }]],
])("who syncs when another computer has sent lost words %s", async (_, isKnown, conflicts) => {
  const { server, computer, store } = await office();
  const other = computerForTest(server);
  const { id } = server.organizer.save("contacts", { name: "Ada" });
  await store.sync();
  const returns = server.organizer.backup();
  await store.save("contacts", { id, phone: "1" });
  for (const { store } of [computer, other]) await store.sync();
  returns();
  for (const { store } of [computer, other]) await store.sync();
  await store.sendHeldWork();
  await store.sync();
  if (isKnown) await other.store.sync();
  server.organizer.save("contacts", { id, phone: "2" });
  await other.store.sync();
  expect(await other.store.view("contacts")).toMatchObject({ conflicts, pending: 0 });
});

test("two computers that send the same lost words again ask nobody about them later", async () => {
  const { server, computer, store } = await office();
  const other = computerForTest(server);
  const returns = server.organizer.backup();
  const { id } = await store.save("contacts", { name: "Ada" });
  await store.save("contacts", { name: "Ben" });
  for (const { store } of [computer, other]) await store.sync();
  returns();
  for (const { store } of [computer, other, computer, other]) await store.sync();
  for (const { store } of [computer, other, computer]) {
    await store.sendHeldWork();
    await store.sync();
  }
  server.organizer.save("contacts", { id, name: "Ada Winter" });
  for (const { store } of [computer, other]) {
    await store.sync();
    expect(await store.view("contacts")).toMatchObject({ conflicts: [], pending: 0 });
  }
});

test.each([1, 2, 3, 4, 5, 6])(
  "a busy day of two computers ends in agreement (%i)",
  async (seed) => {
    vi.useRealTimers(); // the server's late answers need them
    await playOffice(await serverForTest(), seed, { steps: 40, isPairedLate: seed % 2 === 0 });
  },
);
