// People give a folder the name that another one has just left, or exchange two names.

import { expect, onTestFinished, test } from "vitest";
import { scratchFolder } from "../../core/files/testing/scratch-folder";
import { serverForTest } from "../../testing/server/server-for-test";
import { Computer } from "./testing/computer";

async function twoComputers(files: readonly string[], folders: readonly string[] = []) {
  const server = await serverForTest();
  const [one, two] = [1, 2].map(() => new Computer(server, scratchFolder())) as [
    Computer,
    Computer,
  ];
  onTestFinished(() => [one, two].forEach((computer) => computer.close()));
  for (const folder of folders) one.makeFolder(folder);
  for (const file of files) one.write(file, file);
  for (const computer of [one, two]) await computer.sync();
  return { server, one, two };
}

test("two folders exchange their names, and both computers follow", async () => {
  const { one, two } = await twoComputers(["A/a.txt", "A/same.txt", "B/same.txt"]);
  one.exchangeOutside("A", "B");
  for (const computer of [one, two, one]) expect((await computer.sync()).issues).toEqual([]);
  for (const computer of [one, two])
    expect(computer.contents()).toEqual({
      A: null,
      "A/same.txt": "B/same.txt",
      B: null,
      "B/a.txt": "A/a.txt",
      "B/same.txt": "A/same.txt",
    });
});

test.each([
  { what: "new", take: (one: Computer) => one.write("PLAN/b.txt", "Next/b.txt") },
  { what: "known", take: (one: Computer) => one.moveOutside("Next", "PLAN") },
])("a $what folder takes the name of a moved one in its own letter case", async ({ take }) => {
  const { one, two } = await twoComputers(["Plan/a.txt", "Next/b.txt"]);
  one.moveOutside("Plan", "Old");
  take(one);
  one.open("PLAN/b.txt");
  two.write("Plan/a.txt", "newer"); // so the move waits for a second cycle
  for (const computer of [two, one, one, two]) expect((await computer.sync()).issues).toEqual([]);
  for (const computer of [one, two])
    expect(computer.contents()).toMatchObject({ "Old/a.txt": "newer", "PLAN/b.txt": "Next/b.txt" });
});

test("a new file stays with its empty folder, whose name another one takes", async () => {
  const { one, two } = await twoComputers(["Next/b.txt"], ["Now"]);
  await one.move("Now", "Before");
  await one.move("Next", "Now");
  two.write("Now/new.txt", "new");
  for (const computer of [one, two, one]) expect((await computer.sync()).issues).toEqual([]);
  for (const computer of [one, two])
    expect(computer.contents()).toEqual({
      Before: null,
      "Before/new.txt": "new",
      Now: null,
      "Now/b.txt": "Next/b.txt",
    });
});

test("a folder that is too large to move as one leaves nothing behind, also where that breaks off", async () => {
  const { server, one, two } = await twoComputers(["Old/a.txt", "Old/b.txt", "Old/In/c.txt"]);
  const on = "PATCH /api/native/folders/move-path-v2";
  server.inject({ kind: "status", status: 413, on, times: Infinity });
  server.inject({ kind: "lost after the work", on: "PATCH /api/native/files/:id/path", skip: 1 });
  await one.move("Old", "New");
  await expect(one.sync()).rejects.toThrow();
  for (const computer of [one, two, one]) expect((await computer.sync()).issues).toEqual([]);
  for (const computer of [one, two])
    expect(computer.contents()).toEqual({
      New: null,
      "New/In": null,
      "New/In/c.txt": "Old/In/c.txt",
      "New/a.txt": "Old/a.txt",
      "New/b.txt": "Old/b.txt",
    });
});

test("where two folders become one and that breaks off, what is trashed stays in the Trash after a restart", async () => {
  const { server, one, two } = await twoComputers(["A/a.txt", "b.txt"]);
  await two.move("A", "B");
  two.write("c.txt", "c");
  await two.sync();
  one.makeFolder("B");
  server.inject({ kind: "status", status: 500, on: "GET /api/native/files/:id" });
  await expect(one.sync()).rejects.toThrow();
  await one.trash("b.txt");
  await one.restart();
  await one.sync();
  expect(Object.keys(one.contents())).not.toContain("b.txt");
});
