// People give a folder the name that another one has just left, or exchange two names, while a
// colleague goes on working in them. Whatever the colleague does stays with its folder.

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

test.each(["who renames", "who works in them"])(
  "two folders exchange their names, and %s is first",
  async (first) => {
    const { one, two } = await twoComputers(["A/a.txt", "A/old.txt", "A/same.txt", "B/same.txt"]);
    one.exchangeOutside("A", "B");
    two.write("A/a.txt", "edited");
    two.write("A/same.txt", "edited, too");
    two.write("B/new.txt", "new");
    await two.move("A/old.txt", "A/renamed.txt");
    const inTurn = first === "who renames" ? [one, two, two, one] : [two, one, two];
    for (const computer of inTurn) expect((await computer.sync()).issues).toEqual([]);
    for (const computer of [one, two])
      expect(computer.contents()).toEqual({
        A: null,
        "A/new.txt": "new",
        "A/same.txt": "B/same.txt",
        B: null,
        "B/a.txt": "edited",
        "B/renamed.txt": "A/old.txt",
        "B/same.txt": "edited, too",
      });
  },
);

const whole = "PATCH /api/native/folders/move-path-v2";
const empty = "PATCH /api/native/folders/move-path";
test.each([
  { on: whole, skip: 0, files: ["A/a.txt", "B/b.txt"] },
  { on: whole, skip: 1, files: ["A/a.txt", "B/b.txt"] },
  { on: whole, skip: 2, files: ["A/a.txt", "B/b.txt"] },
  { on: empty, skip: 0, files: ["B/b.txt"] },
  { on: empty, skip: 1, files: ["B/b.txt"] },
])(
  "folders exchange names, also where answer $skip to $on is lost",
  async ({ on, skip, files }) => {
    const { server, one, two } = await twoComputers(files, ["A"]);
    one.exchangeOutside("A", "B");
    server.inject({ kind: "lost after the work", skip, on });
    await expect(one.sync()).rejects.toThrow();
    for (const computer of [two, one, two]) expect((await computer.sync()).issues).toEqual([]);
    const exchanged = files.map((file) => [(file[0] === "A" ? "B" : "A") + file.slice(1), file]);
    for (const computer of [one, two])
      expect(computer.contents()).toEqual({ A: null, B: null, ...Object.fromEntries(exchanged) });
  },
);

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
