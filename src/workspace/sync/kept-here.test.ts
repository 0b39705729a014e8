// What a sync rule keeps on this computer never reaches the server, whichever way its folder, or
// one around it, comes to another place. All other files go on being synced.

import { expect, test } from "vitest";
import { scratchFolder } from "../../core/files/testing/scratch-folder";
import type { SyncRule } from "../../core/model/connection-view";
import { serverForTest } from "../../testing/server/server-for-test";
import { Computer } from "./testing/computer";

const selections: SyncRule[] = [
  { path: "", mode: "two-way" },
  { path: "Home/Private", mode: "off" },
];

type Ways = [string, (computer: Computer) => Promise<unknown>, files: string[]][];

test.each<Ways[number]>([
  ["copied with its folder", (one) => one.copy("Home", "Home 2"), ["Home", "Home 2"]],
  ["copied", (one) => one.copy("Home/Private", "Copy"), ["Home"]],
  ["renamed", (one) => one.move("Home/Private", "Home/Secret"), ["Home"]],
  ["moved with its folder", (one) => one.move("Home", "House"), ["House"]],
  [
    "restored to another place",
    async (one) => one.restore(await one.trash("Home/Private"), "Private"),
    ["Home"],
  ],
  [
    "restored with its folder",
    async (one) => {
      const id = await one.trash("Home");
      await one.sync();
      await one.restore(id, "Restored");
    },
    ["Restored"],
  ],
  ["a single file that leaves it", (one) => one.move("Home/Private/a.txt", "a.txt"), ["Home"]],
])("%s", async (_, act, folders) => {
  const server = await serverForTest();
  const one = new Computer(server, scratchFolder(), { selections });
  const two = new Computer(server, scratchFolder());
  one.write("Home/Private/a.txt", "private");
  one.write("Home/b.txt", "shared");
  const syncAll = async () => {
    for (const computer of [one, two, one, two]) expect((await computer.sync()).issues).toEqual([]);
  };
  await syncAll();
  await act(one);
  await syncAll();
  two.write(`${folders[0]!}/c.txt`, "from the other computer");
  await syncAll();
  expect(one.read(`${folders[0]!}/c.txt`)).toBe("from the other computer");
  const files = server.files.files().map(({ path }) => path.replace("Tamwick Zezavav/", ""));
  expect(files.sort()).toEqual(
    [`${folders[0]!}/c.txt`, ...folders.map((folder) => `${folder}/b.txt`)].sort(),
  );
  expect(one.texts()).toContain("private");
});

/** Nothing but the folder “Projects” is synced. */
async function withProjectsAlone() {
  const server = await serverForTest();
  const one = new Computer(server, scratchFolder(), {
    selections: [
      { path: "", mode: "off" },
      { path: "Projects", mode: "two-way" },
    ],
  });
  one.write("Projects/a.txt", "shared");
  await one.sync();
  return { server, one };
}

test.each([
  ["in the window", (one: Computer) => one.move("Projects", "Work")],
  ["with another program", (one: Computer) => one.moveOutside("Projects", "Work")],
])("the only synced folder is renamed %s, and the server follows", async (_, rename) => {
  const { server, one } = await withProjectsAlone();
  const [{ id } = { id: "" }] = server.files.files();
  await rename(one);
  for (let cycle = 0; cycle < 2; cycle += 1) expect((await one.sync()).issues).toEqual([]);
  expect(server.files.files()).toMatchObject([{ id, path: "Tamwick Zezavav/Work/a.txt" }]);
  expect(one.contents()).toEqual({ Work: null, "Work/a.txt": "shared" });
});

test("the only synced folder is renamed once more before the server has answered", async () => {
  const { server, one } = await withProjectsAlone();
  await one.move("Projects", "Work");
  server.inject({ kind: "lost after the work", on: "PATCH /api/native/folders/move-path-v2" });
  await expect(one.sync()).rejects.toThrow();
  await one.move("Work", "Job");
  for (let cycle = 0; cycle < 2; cycle += 1) expect((await one.sync()).issues).toEqual([]);
  expect(server.files.files()).toMatchObject([{ path: "Tamwick Zezavav/Job/a.txt" }]);
});

test("what the server has where something private was doesn’t stay away without a word", async () => {
  const server = await serverForTest();
  const one = new Computer(server, scratchFolder(), { selections });
  const two = new Computer(server, scratchFolder());
  one.write("Home/Private/a.txt", "private");
  await one.sync();
  await one.move("Home/Private", "Secret");
  await one.sync();
  expect(one.questions()).toEqual([]);
  two.write("Home/Private/b.txt", "shared");
  for (const computer of [two, one]) await computer.sync();
  expect(one.questions()).toEqual(["Home/Private"]);
});

test("when something private moves, no other file is read again", async () => {
  const one = new Computer(await serverForTest(), scratchFolder(), { selections });
  one.write("Home/Private/a.txt", "private");
  one.write("Home/b.txt", "shared");
  await one.sync();
  const read = one.client.knowledge.fingerprints.get("Home/b.txt");
  await one.move("Home/Private", "Secret");
  await one.sync();
  expect(read).toBeDefined();
  expect(one.client.knowledge.fingerprints.get("Home/b.txt")).toBe(read);
});

test.each([true, false])(
  "another computer renames the folder around it, with a file in it: %s",
  async (hasFile) => {
    const server = await serverForTest();
    const one = new Computer(server, scratchFolder(), { selections });
    const two = new Computer(server, scratchFolder());
    one.write("Home/Private/a.txt", "private");
    if (hasFile) one.write("Home/b.txt", "shared");
    for (const computer of [one, two]) await computer.sync();
    await two.move("Home", "House");
    const renamed = two.contents();
    for (const computer of [two, one, two, one]) await computer.sync();
    expect(two.contents()).toMatchObject(renamed);
    expect(one.contents()).toMatchObject({ ...renamed, "Home/Private/a.txt": "private" });
    // The file has moved: nobody removed it.
    expect((await one.trashList()).items).toEqual([]);
  },
);
