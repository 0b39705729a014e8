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
  return { one, two };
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
