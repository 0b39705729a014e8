import { readdirSync, writeFileSync } from "node:fs";
import path from "node:path";
import { expect, test } from "vitest";
import { scratchFolder } from "../../core/files/testing/scratch-folder";
import { serverForTest } from "../../testing/server/server-for-test";
import { Computer } from "../../workspace/sync/testing/computer";
import { computerForTest } from "./testing/computer-for-test";

/** Two computers that are paired for files only, and a day on which they meet now and then. */
async function home() {
  const server = await serverForTest();
  const computers = [1, 2].map(() => {
    const folder = scratchFolder();
    const files = new Computer(server, folder);
    const organizer = computerForTest(server, { isPaired: false }, folder);
    return { files, organizer, store: organizer.store, folder };
  });
  async function meet() {
    for (const { files, store } of [...computers, ...computers, ...computers]) {
      await files.sync();
      await store.view("contacts");
      await (await store.account()).mutate(() => {}); // after what was still being written
    }
  }
  const names = () =>
    Promise.all(
      computers.map(async ({ store }) =>
        (await store.view("contacts")).items.map(({ name }) => name).sort(),
      ),
    );
  const [one, two] = computers.map(({ store }) => store);
  async function edit(store: typeof one, named: string, name?: string) {
    const shown = (await store!.view("contacts")).items.find((item) => item.name === named)!;
    await store!.save("contacts", { ...shown, name }, { shown, remove: name === undefined });
  }
  return { computers, one: one!, two: two!, meet, names, edit };
}

test("two computers that share only their files end with the same contacts, tasks and drafts", async () => {
  const { computers, one, two, meet, names, edit } = await home();
  await one.save("contacts", { name: "Ada" });
  await two.save("contacts", { name: "Ben" });
  await two.draft({ subject: "Half a letter" });
  await meet();
  expect(await names()).toEqual([
    ["Ada", "Ben"],
    ["Ada", "Ben"],
  ]);

  await edit(one, "Ada");
  await edit(one, "Ben", "Benno");
  await two.save("contacts", { name: "Cem" });
  await two.save("tasks", { title: "Call" });
  await meet();
  expect(await names()).toEqual([
    ["Benno", "Cem"],
    ["Benno", "Cem"],
  ]);

  await edit(one, "Cem", "Cem Winter");
  await edit(two, "Cem", "Cem Summer");
  await edit(two, "Benno");
  await meet();
  expect(await names()).toEqual([
    ["Cem Summer", "Cem Winter"],
    ["Cem Summer", "Cem Winter"],
  ]);
  for (const { folder, store } of computers) {
    expect((await store.mailView()).drafts).toMatchObject([{ subject: "Half a letter" }]);
    expect((await store.view("tasks")).items).toMatchObject([{ title: "Call" }]);
    const files = readdirSync(path.join(folder, "Tamwick", "Organizer"));
    expect(files.filter((name) => name.startsWith("Local"))).toEqual(["Local.json"]);
  }
});

test("what an earlier conflict copy holds comes back, and one that can't be read stays", async () => {
  const { computers, one } = await home();
  for (const name of ["Ada", "Cem"]) await one.save("contacts", { id: name, name });
  await one.save("contacts", { id: "Cem" }, { remove: true });
  const folder = path.join(computers[0]!.folder, "Tamwick", "Organizer");
  const mail = { folders: {}, messages: {}, drafts: [], outbox: [] };
  const lists = { calendar: [], tasks: [], pending: [], conflicts: [] };
  const contacts = ["Ada", "Ben", "Cem"].map((name) => ({ id: name, name }));
  const other = { version: 1, contacts, ...lists, mail };
  writeFileSync(path.join(folder, "Local (conflict 1).json"), JSON.stringify(other));
  writeFileSync(path.join(folder, "Local (conflict 2).json"), "{");
  computers[0]!.organizer.restart();
  const { store } = computers[0]!.organizer;
  const { items } = await store.view("contacts");
  expect(items.map(({ name }) => name)).toEqual(["Ada", "Ben"]);
  await (await store.account()).mutate(() => {});
  expect(readdirSync(folder).sort()).toEqual(["Local (conflict 2).json", "Local.json"]);
});
