// Computers that share their files, while one after the other is paired with the whole server.

import { readdirSync } from "node:fs";
import path from "node:path";
import { expect, test } from "vitest";
import { scratchFolder } from "../../core/files/testing/scratch-folder";
import { serverForTest } from "../../testing/server/server-for-test";
import { Computer } from "../../workspace/sync/testing/computer";
import { OrganizerComputer } from "./testing/organizer-computer";

async function office() {
  const server = await serverForTest();
  const computer = () => {
    const folder = scratchFolder();
    const files = new Computer(server, folder);
    const organizer = new OrganizerComputer(server, folder, { isPaired: false });
    return {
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

test("what was begun before a pairing is on all screens, and leaves none", async () => {
  const { server, home, work, meet } = await office();
  await home.store.save("contacts", { id: "ada", name: "Ada" });
  const { id } = await home.store.draft({ body: "Dear Ada" });
  await work.store.save("contacts", { id: "ben", name: "Ben" });
  await work.store.save("contacts", { id: "cem", name: "Cem" });
  await work.store.save("tasks", { title: "Call" });
  await work.store.draft({ body: "Dear Ben" });
  work.organizer.pair();
  await meet();
  expect(await work.names()).toEqual(["Ada", "Ben", "Cem"]);
  expect(await home.names()).toEqual(["Ada", "Ben", "Cem"]);
  for (const { letters, folder } of [home, work]) {
    expect(await letters()).toEqual(["Dear Ada", "Dear Ben"]);
    const files = readdirSync(folder).filter((name) => name.startsWith("Local"));
    expect(files).toEqual(["Local.json"]);
  }
  expect(server.organizer.items("contacts")).toHaveLength(3);
  expect(server.organizer.items("tasks")).toMatchObject([{ title: "Call" }]);

  await home.store.draft({ id, body: "Dear Ada, how are you?" });
  await home.store.save("contacts", { id: "ada", phone: "1" });
  await home.store.save("contacts", { id: "cem", phone: "2" });
  await work.store.save("contacts", { id: "cem", phone: "3" });
  await work.store.save("contacts", { id: "ben" }, { remove: true });
  await meet();
  expect(await work.names()).toEqual(["Ada 1", "Cem 2", "Cem 3"]);
  await home.store.save("contacts", { id: "cem", phone: "22" });
  await meet();
  expect(await home.names()).toEqual(["Ada 1", "Ben", "Cem 22"]);
  expect(await work.names()).toEqual(["Ada 1", "Cem 22", "Cem 3"]);
  expect(await work.letters()).toEqual(["Dear Ada, how are you?", "Dear Ben"]);

  await work.store.save("contacts", { id: "ada", phone: "4" });
  await work.store.sync();
  home.organizer.pair();
  await meet();
  for (const { names, letters, store } of [home, work]) {
    expect(await names()).toEqual(["Ada 4", "Cem 22", "Cem 3"]);
    expect(await letters()).toEqual(["Dear Ada, how are you?", "Dear Ben"]);
    expect((await store.view("contacts")).conflicts).toEqual([]);
  }
});

test("two computers that are paired at the same time send the same contacts, and nobody is asked", async () => {
  const { server, home, work, meet } = await office();
  const save = server.organizer.save.bind(server.organizer);
  server.organizer.save = (kind, fields) => save(kind, { ...fields, owner: "me" });
  await home.store.save("contacts", { name: "Ada" });
  await home.store.save("contacts", { name: "Ben" });
  await meet();
  home.organizer.pair();
  work.organizer.pair();
  expect(await work.names()).toEqual(["Ada", "Ben"]); // before anything was sent
  expect(await home.names()).toEqual(["Ada", "Ben"]);
  await meet();
  for (const { names, store } of [home, work]) {
    expect(await names()).toEqual(["Ada", "Ben"]);
    expect(await store.view("contacts")).toMatchObject({ conflicts: [], pending: 0 });
  }
});

test("what another computer has brought to the server meanwhile doesn't go there twice", async () => {
  const { server, home, work, meet } = await office();
  const { id } = await home.store.save("contacts", { name: "Ada" });
  await meet();
  work.organizer.pair();
  await work.store.save("contacts", { id, phone: "2" });
  work.organizer.pair(false);
  await home.store.save("contacts", { id, phone: "3" });
  await meet();
  work.organizer.restart();
  expect(await work.names()).toEqual(["Ada 2", "Ada 3"]);
  home.organizer.pair();
  await meet();
  work.organizer.pair();
  await work.store.sendHeldWork();
  await meet();
  expect(server.organizer.items("contacts")).toMatchObject([{ id, phone: "3" }]);
  const { conflicts } = await work.store.view("contacts");
  expect(conflicts).toMatchObject([{ id, value: { phone: "2" } }]);
});

test("what waits beside an edited item gets to the server, also when it was refused at first", async () => {
  const { server, home, work, meet } = await office();
  const { id } = await home.store.save("contacts", { name: "Ada" });
  work.organizer.pair();
  await meet();
  await work.store.save("contacts", { id, phone: "2" });
  await work.store.sync();
  await home.store.save("contacts", { id, phone: "3" });
  server.inject({
    kind: "status",
    status: 500,
    times: 2,
    on: "POST /api/native/zezavav/zezavav-organizer/:kind",
  });
  await home.sync();
  await expect(work.sync()).rejects.toThrow();
  await expect(work.sync()).rejects.toThrow();
  await work.sync();
  const phones = server.organizer.items("contacts").map(({ phone }) => phone);
  expect(phones.sort()).toEqual(["2", "3"]);
});

test.each([true, false])(
  "a letter that was sent is no draft elsewhere, unless somebody wrote on (paired before: %s)",
  async (isPairedBefore) => {
    const { server, home, work, meet } = await office();
    const letter = { to: "ada@example.com", body: "Dear Ada" };
    const { id } = await home.store.draft(letter);
    const { id: other } = await home.store.draft({ ...letter, body: "Dear Ben" });
    await meet();
    home.organizer.pair();
    if (isPairedBefore) work.organizer.pair();
    await meet();
    expect(await work.letters()).toEqual(["Dear Ada", "Dear Ben"]);
    await work.store.draft({ ...letter, id: other, body: "Dear Ben!" });
    await home.store.draft({ ...letter, id }, { queue: true });
    await home.store.draft({ ...letter, id: other, body: "Dear Ben" }, { queue: true });
    await meet();
    if (!isPairedBefore) work.organizer.pair();
    await meet();
    expect(await work.letters()).toEqual(["Dear Ben!"]);
    expect(server.mail.sent).toHaveLength(2);
  },
);
