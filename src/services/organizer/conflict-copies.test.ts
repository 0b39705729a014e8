import { readdirSync, writeFileSync } from "node:fs";
import path from "node:path";
import { expect, test } from "vitest";
import { scratchFolder } from "../../core/files/testing/scratch-folder";
import { serverForTest } from "../../testing/server/server-for-test";
import { Computer } from "../../workspace/sync/testing/computer";
import { computerForTest } from "./testing/computer-for-test";

test("two computers that share only their files end with the rows of both", async () => {
  const server = await serverForTest();
  const computers = [1, 2].map(() => {
    const folder = scratchFolder();
    const files = new Computer(server, folder);
    return { files, folder, ...computerForTest(server, { isPaired: false }, folder) };
  });
  const [one, two] = computers.map(({ store }) => store);
  const meet = async () => {
    for (const { files, store } of [...computers, ...computers, ...computers]) {
      await files.sync();
      await store.view("contacts");
    }
  };
  const { id } = await one!.save("contacts", { name: "Ada" });
  await meet();
  await one!.save("contacts", { id, name: "Ada Summer" });
  await two!.save("contacts", { id, name: "Ada Winter" });
  await two!.save("tasks", { title: "Call" });
  await one!.draft({ subject: "Half a letter" });
  await meet();
  for (const { folder, store } of computers) {
    const names = (await store.view("contacts")).items.map(({ name }) => name);
    expect(names.sort()).toEqual(["Ada Summer", "Ada Winter"]);
    expect((await store.view("tasks")).items).toMatchObject([{ title: "Call" }]);
    expect((await store.mailView()).drafts).toMatchObject([{ subject: "Half a letter" }]);
    const files = readdirSync(path.join(folder, "Tamwick", "Organizer"));
    expect(files.filter((name) => name.startsWith("Local"))).toEqual(["Local.json"]);
  }
});

test("a conflict copy that can't be read stays", async () => {
  const { folders, store } = computerForTest(await serverForTest(), { isPaired: false });
  await store.save("contacts", { name: "Ada" });
  const folder = path.join(folders.workspace, "Organizer");
  writeFileSync(path.join(folder, "Local (conflict 1).json"), "{");
  expect((await store.view("contacts")).items).toMatchObject([{ name: "Ada" }]);
  expect(readdirSync(folder).sort()).toEqual(["Local (conflict 1).json", "Local.json"]);
});
