// What a sync rule keeps on this computer never reaches the server, also when its folder, or one
// around it, is renamed. All other files go on being synced.

import { expect, test } from "vitest";
import { scratchFolder } from "../../core/files/testing/scratch-folder";
import type { SyncRule } from "../../core/model/connection-view";
import { serverForTest } from "../../testing/server/server-for-test";
import { Computer } from "./testing/computer";

const selections: SyncRule[] = [
  { path: "", mode: "two-way" },
  { path: "Home/Private", mode: "off" },
];

test.each([
  ["renamed", (one: Computer) => one.move("Home/Private", "Home/Secret"), "Home"],
  ["moved with its folder", (one: Computer) => one.move("Home", "House"), "House"],
  [
    "trashed, and made again",
    async (one: Computer) => {
      await one.trash("Home/Private");
      await one.sync();
      one.write("Home/Private/a.txt", "private");
    },
    "Home",
  ],
])("%s", async (_, act, home) => {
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
  two.write(`${home}/c.txt`, "from the other computer");
  await syncAll();
  expect(one.read(`${home}/c.txt`)).toBe("from the other computer");
  const files = server.files.files().map(({ path }) => path.replace("Tamwick Zezavav/", ""));
  expect(files.sort()).toEqual([`${home}/b.txt`, `${home}/c.txt`]);
  expect(one.texts()).toContain("private");
});

test("what has made room here stays on the server when its folder is renamed", async () => {
  const server = await serverForTest();
  const one = new Computer(server, scratchFolder(), {
    selections: [
      { path: "", mode: "two-way" },
      { path: "Scans", mode: "move" },
    ],
  });
  one.write("Scans/a.txt", "a");
  await one.sync();
  await one.move("Scans", "Old scans");
  one.write("Old scans/b.txt", "b");
  for (let cycle = 0; cycle < 2; cycle += 1) expect((await one.sync()).issues).toEqual([]);
  expect(one.contents()).toEqual({ "Old scans": null });
  expect(server.files.files()).toHaveLength(2);
});

test("what is renamed and then kept here, before sync has followed, stays on the server", async () => {
  const server = await serverForTest();
  const one = new Computer(server, scratchFolder());
  one.write("Notes/a.txt", "a");
  one.write("b.txt", "b");
  await one.sync();
  await one.move("Notes", "Diary");
  await one.move("b.txt", "c.txt");
  const kept = ["Diary", "c.txt"].map((path) => ({ path, mode: "off" }) as const);
  one.rules = [{ path: "", mode: "two-way" }, ...kept];
  for (let cycle = 0; cycle < 2; cycle += 1) expect((await one.sync()).issues).toEqual([]);
  const files = server.files.files().map(({ path }) => path.replace("Tamwick Zezavav/", ""));
  expect(files.sort()).toEqual(["Notes/a.txt", "b.txt"]);
  expect(one.contents()).toMatchObject({ "Diary/a.txt": "a", "c.txt": "b" });
});

test("what is renamed and then moved to the server is there once", async () => {
  const server = await serverForTest();
  const one = new Computer(server, scratchFolder());
  one.write("a.txt", "a");
  await one.sync();
  await one.move("a.txt", "b.txt");
  one.rules = [
    { path: "", mode: "two-way" },
    { path: "b.txt", mode: "move" },
  ];
  for (let cycle = 0; cycle < 2; cycle += 1) expect((await one.sync()).issues).toEqual([]);
  expect(server.files.files()).toMatchObject([{ path: "Tamwick Zezavav/b.txt" }]);
  expect(one.contents()).toEqual({});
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

test("the only synced folder is renamed, and the server follows", async () => {
  const { server, one } = await withProjectsAlone();
  const [{ id } = { id: "" }] = server.files.files();
  await one.move("Projects", "Work");
  await one.restart();
  for (let cycle = 0; cycle < 2; cycle += 1) expect((await one.sync()).issues).toEqual([]);
  expect(server.files.files()).toMatchObject([{ id, path: "Tamwick Zezavav/Work/a.txt" }]);
  expect(server.files.at("Tamwick Zezavav/Projects")).toBeUndefined();
  expect(one.contents()).toEqual({ Work: null, "Work/a.txt": "shared" });
});

test("a name that the only synced folder didn’t get stays free for what is private", async () => {
  const { server, one } = await withProjectsAlone();
  one.meanwhile = () => {
    throw new Error("Another program uses this folder.");
  };
  await expect(one.move("Projects", "Diary")).rejects.toThrow("Another program");
  one.write("Diary/b.txt", "private");
  await one.sync();
  expect(server.files.files()).toMatchObject([{ path: "Tamwick Zezavav/Projects/a.txt" }]);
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
