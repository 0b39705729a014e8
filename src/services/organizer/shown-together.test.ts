// Computers that share their files, while one after the other is paired with the whole server: what
// is in the folder stands beside the account.

import { readdirSync } from "node:fs";
import path from "node:path";
import { expect, test } from "vitest";
import { scratchFolder } from "../../core/files/testing/scratch-folder";
import { serverForTest } from "../../testing/server/server-for-test";
import { Computer } from "../../workspace/sync/testing/computer";
import { computerForTest } from "./testing/computer-for-test";

async function office() {
  const server = await serverForTest();
  const computer = () => {
    const folder = scratchFolder();
    const files = new Computer(server, folder);
    const organizer = computerForTest(server, { isPaired: false }, folder);
    return {
      files,
      folder: path.join(folder, "Tamwick", "Organizer"),
      organizer,
      get store() {
        return organizer.store;
      },
      names: async () =>
        (await organizer.store.view("contacts")).items
          .map(({ name, phone }) => [name, phone].join(" ").trim())
          .sort(),
      letters: async () => (await organizer.store.mailView()).drafts.map(({ body }) => body).sort(),
      async sync() {
        await files.sync();
        await organizer.store.sync();
      },
    };
  };
  const [home, work] = [computer(), computer()];
  async function meet() {
    for (const { sync } of [home, work, home, work, home, work]) await sync();
  }
  return { server, home, work, meet };
}

test("what was written before a pairing stays on all screens, and is changed where it is", async () => {
  const { server, home, work, meet } = await office();
  await home.store.save("contacts", { id: "ada", name: "Ada" });
  await home.store.save("contacts", { id: "ben", name: "Ben" });
  const { id } = await home.store.draft({ body: "Dear Ada" });
  await meet();
  work.organizer.pair();
  await work.store.save("contacts", { name: "Cem" });
  await work.store.save("contacts", { id: "ada", phone: "1" });
  await home.store.save("contacts", { id: "ada", phone: "2" });
  await work.store.save("contacts", { id: "ben" }, { remove: true });
  await work.store.draft({ id, body: "Dear Ada!" });
  await meet();
  expect(await home.names()).toEqual(["Ada 1", "Ada 2"]);
  expect(await work.names()).toEqual(["Ada 1", "Ada 2", "Cem"]);
  expect(await work.store.view("contacts")).toMatchObject({ beside: 2, conflicts: [], pending: 0 });
  for (const { letters, folder } of [home, work]) {
    expect(await letters()).toEqual(["Dear Ada!"]);
    const files = readdirSync(folder).filter((name) => name.startsWith("Local"));
    expect(files).toEqual(["Local.json"]);
  }
  expect(server.organizer.items("contacts")).toMatchObject([{ name: "Cem" }]);
});

test("all of it goes to the server once, whoever sends it, and what is refused stays", async () => {
  const { server, home, work, meet } = await office();
  for (const name of ["Ada", "Ben", "Cem"]) await home.store.save("contacts", { name });
  await meet();
  for (const { organizer } of [home, work]) organizer.pair();
  const change = "POST /api/native/zezavav/zezavav-organizer/:kind";
  server.inject({ kind: "status", status: 422, error: "No such name.", on: change });
  server.inject({ kind: "lost after the work", on: change, skip: 1 });
  await expect(work.store.sendLocalItems()).rejects.toThrow("broke off");
  await expect(work.names()).resolves.toEqual(["Ada", "Ben", "Cem"]);
  await home.store.sendLocalItems();
  await meet();
  for (const { names, store } of [home, work]) {
    expect(await names()).toEqual(["Ada", "Ben", "Cem"]);
    expect(await store.view("contacts")).toMatchObject({ beside: 0, conflicts: [], pending: 0 });
  }
});

test("what is edited or deleted while all is sent stays so, and is there once", async () => {
  const { server, home, work, meet } = await office();
  for (const name of ["Ada", "Ben", "Cem"]) await home.store.save("contacts", { name });
  await meet();
  for (const { organizer } of [home, work]) organizer.pair();
  const [ada, ben] = (await home.store.view("contacts")).items;
  const change = "POST /api/native/zezavav/zezavav-organizer/:kind";
  server.inject({ kind: "late answer", by: 200, on: change });
  const sending = home.store.sendLocalItems();
  await expect.poll(() => server.organizer.items("contacts")).toHaveLength(1);
  await home.store.save("contacts", { id: ada!.id, phone: "1" }, { shown: ada });
  await home.store.save("contacts", ben!, { shown: ben, remove: true });
  await sending;
  for (const { store } of [home, work]) await store.sync();
  expect(await work.names()).toEqual(["Ada 1", "Ben", "Cem"]); // its folder still has all three
  await meet();
  for (const { names } of [home, work]) expect(await names()).toEqual(["Ada 1", "Cem"]);
});

test("what one does with a row while another computer sends it holds for the item, too", async () => {
  const { server, home, work, meet } = await office();
  for (const name of ["Ada", "Ben", "Cem"]) await home.store.save("contacts", { name });
  await meet();
  for (const { organizer } of [home, work]) organizer.pair();
  const [ada, ben, cem] = (await work.store.view("contacts")).items;
  await home.store.sendLocalItems();
  await home.store.save("contacts", { id: cem!.id, phone: "3" }, { shown: cem });
  await work.store.save("contacts", { id: ada!.id, phone: "1" }, { shown: ada });
  for (const item of [ben!, cem!])
    await work.store.save("contacts", item, { shown: item, remove: true });
  await meet();
  for (const { names, store } of [home, work]) {
    expect(await names()).toEqual(["Ada 1", "Cem 3"]); // nobody deletes another one's words unseen
    expect(await store.view("contacts")).toMatchObject({ beside: 0, conflicts: [], pending: 0 });
  }
  expect(server.organizer.items("contacts")).toHaveLength(2);
});

test("so it is with an appointment whose times the server writes in its own way", async () => {
  const { server, home, work, meet } = await office();
  server.organizer.hasOwnTimes = true;
  const at = (hour: number) => ({
    start_time: `2026-05-01T${hour}:00:00.000Z`,
    end_time: `2026-05-01T${hour + 1}:00:00.000Z`,
  });
  for (const title of ["Dentist", "Lunch"]) await home.store.save("calendar", { title, ...at(10) });
  await meet();
  for (const { organizer } of [home, work]) organizer.pair();
  const [dentist, lunch] = (await work.store.view("calendar")).items;
  await home.store.sendLocalItems();
  await work.store.save("calendar", { id: dentist!.id, ...at(14) }, { shown: dentist });
  await work.store.save("calendar", lunch!, { shown: lunch, remove: true });
  await meet();
  for (const { store } of [home, work])
    expect((await store.view("calendar")).items).toMatchObject([
      { title: "Dentist", start_time: "2026-05-01T14:00:00+00:00" },
    ]);
});

test("what another computer sends never leaves the screen", async () => {
  const { home, work, meet } = await office();
  await home.store.save("contacts", { name: "Ada" });
  await meet();
  for (const { organizer } of [home, work]) organizer.pair();
  expect(await work.names()).toEqual(["Ada"]);
  await home.store.sendLocalItems();
  for (const { files } of [home, work]) await files.sync(); // and nobody asks the account
  expect(await work.names()).toEqual(["Ada"]);
});

test("nobody sees an item beside its later self, and deletes both with one of them", async () => {
  const { server, home, work, meet } = await office();
  for (const name of ["Ada", "Ben"]) await home.store.save("contacts", { name });
  await meet();
  for (const { organizer } of [home, work]) organizer.pair();
  const [ada, ben] = (await work.store.view("contacts")).items;
  await home.store.sendLocalItems();
  await work.store.save("contacts", { id: ada!.id, phone: "1" }, { shown: ada });
  await work.store.save("contacts", ben!, { shown: ben, remove: true });
  for (const { files } of [work, home]) await files.sync();
  const list = "GET /api/native/zezavav/zezavav-organizer/:kind";
  const fault = server.inject({ kind: "status", status: 503, on: list, times: Infinity });
  expect(await home.names()).toEqual(["Ada 1"]);
  fault.lift();
  await home.store.sync();
  expect(server.organizer.items("contacts")).toMatchObject([{ name: "Ada", phone: "1" }]);
  await meet();
  for (const { names } of [home, work]) expect(await names()).toEqual(["Ada 1"]);
});

test("a row that somebody deleted takes no later words along, also where a server has lost them", async () => {
  const { server, home, work, meet } = await office();
  await home.store.save("contacts", { name: "Ada" });
  await meet();
  for (const { organizer } of [home, work]) organizer.pair();
  await home.store.sendLocalItems();
  const returns = server.organizer.backup();
  const [ada] = (await work.store.view("contacts")).items;
  await home.store.save("contacts", { id: ada!.id, phone: "1" }, { shown: ada });
  await work.store.save("contacts", ada!, { shown: ada, remove: true });
  await meet();
  returns();
  await home.sync();
  expect(await home.names()).toEqual(["Ada 1"]);
});

test("what was sent from the folder is known when the server returns from a backup", async () => {
  const { server, home, work, meet } = await office();
  await home.store.save("contacts", { name: "Ada" });
  await meet();
  for (const { organizer } of [home, work]) organizer.pair();
  const returns = server.organizer.backup();
  const change = "POST /api/native/zezavav/zezavav-organizer/:kind";
  server.inject({ kind: "lost after the work", on: change });
  await expect(home.store.sendLocalItems()).rejects.toThrow("broke off");
  await home.sync();
  expect(await home.store.view("contacts")).toMatchObject({ beside: 0, conflicts: [] });
  returns();
  await home.sync();
  expect(await home.names()).toEqual(["Ada"]);
});

test("what was deleted after one computer had sent it isn't sent by the next", async () => {
  const { server, home, work, meet } = await office();
  await home.store.save("contacts", { name: "Ada" });
  await meet();
  for (const { organizer } of [home, work]) organizer.pair();
  await home.store.sendLocalItems();
  const [ada] = (await home.store.view("contacts")).items;
  await home.store.save("contacts", { id: ada!.id }, { remove: true });
  await home.store.sync();
  await work.store.sendLocalItems(); // which still has her in its folder
  await meet();
  for (const { names } of [home, work]) expect(await names()).toEqual([]);
  expect(server.organizer.items("contacts")).toEqual([]);
});

test("what was deleted before it was sent doesn't come back with the next pairing", async () => {
  const { server, home } = await office();
  await home.store.save("contacts", { name: "Ada" });
  home.organizer.pair();
  const change = "POST /api/native/zezavav/zezavav-organizer/:kind";
  server.inject({ kind: "lost before the work", on: change });
  await expect(home.store.sendLocalItems()).rejects.toThrow("broke off");
  const [ada] = (await home.store.view("contacts")).items;
  await home.store.save("contacts", ada!, { shown: ada, remove: true });
  home.organizer.pair();
  await home.sync();
  expect(await home.names()).toEqual([]);
});

test("a letter that two computers send goes once, and in each wording", async () => {
  const { server, home, work, meet } = await office();
  const letter = { to: "ada@example.com", body: "Dear Ada" };
  const { id } = await home.store.draft(letter);
  const { id: other } = await home.store.draft({ ...letter, body: "Dear Ben" });
  await meet();
  for (const { organizer } of [home, work]) organizer.pair();
  for (const { store } of [home, work]) await store.draft({ ...letter, id }, { queue: true });
  await home.store.draft({ ...letter, id: other, body: "Dear Ben" }, { queue: true });
  await work.store.draft({ ...letter, id: other, body: "Dear Ben!" });
  await meet();
  for (const { letters } of [home, work]) expect(await letters()).toEqual(["Dear Ben!"]);
  expect(server.mail.sent.map(({ body }) => body).sort()).toEqual(["Dear Ada", "Dear Ben"]);
});

test("one of two versions of a letter can be sent, also when it has left the folder meanwhile", async () => {
  const { server, home, work, meet } = await office();
  const { id } = await home.store.draft({ to: "ada@example.com", body: "Dear" });
  await meet();
  await home.store.draft({ id, to: "ada@example.com", body: "Dear Ada" });
  await work.store.draft({ id, to: "ada@example.com", body: "Dear all" });
  await meet();
  for (const { organizer } of [home, work]) organizer.pair();
  const { drafts } = await work.store.mailView();
  const beside = drafts.find((draft) => draft.id !== id)!;
  const { attachments: _, ...letter } = beside;
  await home.store.draft(letter, { queue: true });
  await meet();
  await work.store.draft({ ...letter, shown: beside, body: "Dear both" }, { queue: true });
  await work.store.sync();
  expect(server.mail.sent.map(({ body }) => body)).toEqual([beside.body, "Dear both"]);
});

test("what another computer changes under an open form stays beside what is saved there", async () => {
  const { home, work, meet } = await office();
  await home.store.save("contacts", { id: "ada", name: "Ada", phone: "1" });
  const { id } = await home.store.draft({ body: "Dear Ada" });
  await meet();
  work.organizer.pair();
  const { items } = await home.store.view("contacts");
  const { drafts } = await home.store.mailView();
  await work.store.save("contacts", { id: "ada", phone: "2" });
  await work.store.draft({ id, body: "Dear Ada, come" });
  await meet();
  await home.store.save("contacts", { id: "ada", phone: "3" }, { shown: items[0] });
  await home.store.draft({ id, body: "Dear Ada, write", shown: drafts[0] });
  await meet();
  for (const { letters, names } of [home, work]) {
    expect(await names()).toEqual(["Ada 2", "Ada 3"]);
    expect(await letters()).toEqual(["Dear Ada, come", "Dear Ada, write"]);
  }
});

test("what is sent while a form shows it is changed and deleted where it is by then", async () => {
  const { server, home } = await office();
  for (const name of ["Ada", "Ben"]) await home.store.save("contacts", { name });
  home.organizer.pair();
  const [ada, ben] = (await home.store.view("contacts")).items;
  await home.store.sendLocalItems();
  await home.store.save("contacts", { id: ada!.id, phone: "1" }, { shown: ada });
  await home.store.save("contacts", ben!, { shown: ben, remove: true });
  await home.store.sync();
  expect(await home.names()).toEqual(["Ada 1"]);
  expect(server.organizer.items("contacts")).toMatchObject([{ name: "Ada", phone: "1" }]);
});

test("nobody deletes words of another computer unseen", async () => {
  const { home, work, meet } = await office();
  await home.store.save("contacts", { id: "ada", name: "Ada" });
  await meet();
  const [ada] = (await home.store.view("contacts")).items;
  await work.store.save("contacts", { id: "ada", phone: "1" });
  await meet();
  const deletion = home.store.save("contacts", ada!, { shown: ada, remove: true });
  await expect(deletion).rejects.toThrow("Another computer has changed this");
  expect(await home.names()).toEqual(["Ada 1"]);
});

test("an appointment can be deleted in the moment in which it is sent", async () => {
  const { server, home } = await office();
  const lunch = { start_time: "2026-05-01T10:00:00Z", end_time: "2026-05-01T11:00:00Z" };
  const { id } = await home.store.save("calendar", { title: "Lunch", ...lunch });
  home.organizer.pair();
  const { token } = await home.store.previewCalendarDelete({ scope: "one", id });
  const sending = home.store.sendLocalItems();
  await home.store.account(); // by now it is being taken over
  expect(await home.store.confirmCalendarDelete(token)).toBe(1);
  await sending;
  await home.sync();
  expect((await home.store.view("calendar")).items).toEqual([]);
  expect(server.organizer.items("calendar")).toEqual([]);
});

test("past appointments are cleaned up in both, also when they were sent since they were shown", async () => {
  const { server, home } = await office();
  const lunch = { start_time: "2020-05-01T10:00:00Z", end_time: "2020-05-01T11:00:00Z" };
  await home.store.save("calendar", { title: "Here", ...lunch });
  server.organizer.save("calendar", { title: "There", ...lunch });
  home.organizer.pair();
  await home.sync();
  const options = { scope: "cleanup", appointments: true, tasks: false } as const;
  const { appointments, token } = await home.store.previewCalendarDelete(options);
  await home.store.sendLocalItems();
  expect([appointments, await home.store.confirmCalendarDelete(token)]).toEqual([2, 2]);
  await home.sync();
  expect((await home.store.view("calendar")).items).toEqual([]);
  expect(server.organizer.items("calendar")).toEqual([]);
});
