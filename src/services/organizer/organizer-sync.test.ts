import { expect, test } from "vitest";
import { scratchFolder } from "../../core/files/testing/scratch-folder";
import { serverForTest } from "../../testing/server/server-for-test";
import { OrganizerComputer } from "./testing/organizer-computer";

const changes = "POST /api/native/zezavav/zezavav-organizer/:kind";
const outbox = "POST /api/native/zezavav/mail/outbox";

async function office() {
  const server = await serverForTest();
  const computer = new OrganizerComputer(server, scratchFolder());
  await computer.store.sync();
  return { server, computer, store: computer.store };
}

const titles = async ({ store }: OrganizerComputer) =>
  (await store.view("tasks")).items.map(({ title }) => title);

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

test("an edit while the change before it is on its way rests on the new version", async () => {
  const { server, store } = await office();
  const { id } = await store.save("tasks", { title: "Call" });
  const run = () => store.save("tasks", { id, title: "Write" });
  server.inject({ kind: "meanwhile", run, on: changes });
  await store.sync();
  await store.sync();
  expect(server.organizer.items("tasks")).toMatchObject([{ title: "Write" }]);
  expect((await store.view("tasks")).conflicts).toEqual([]);
});
