// What waits here until its user has settled it is still what both sides know: whatever happens to
// it elsewhere meanwhile, both agree again afterwards, and nothing is lost or doubled.

import { renameSync, symlinkSync, unlinkSync } from "node:fs";
import path from "node:path";
import { expect, test } from "vitest";
import { scratchFolder } from "../../core/files/testing/scratch-folder";
import { serverForTest } from "../../testing/server/server-for-test";
import { Computer } from "./testing/computer";

/** Sync follows no links, so an entry waits while there is one in its place. Gives the way back. */
function makeWait({ workspace }: Computer, entry: string) {
  const aside = path.join(scratchFolder(), "aside");
  renameSync(path.join(workspace, entry), aside);
  symlinkSync(aside, path.join(workspace, entry));
  return () => {
    unlinkSync(path.join(workspace, entry));
    renameSync(aside, path.join(workspace, entry));
  };
}

const letters = { Letters: null, "Letters/a.txt": "a", "Letters/b.txt": "b" };

test.each<[string, string, (other: Computer) => Promise<unknown>, object]>([
  ["Notes", "is renamed", (other) => other.move("Notes", "Letters"), letters],
  ["Notes", "is removed", (other) => other.trash("Notes"), {}],
  ["Notes/a.txt", "has its folder renamed", (other) => other.move("Notes", "Letters"), letters],
  ["Notes/a.txt", "has its folder removed", (other) => other.trash("Notes"), {}],
])("%s waits here, and elsewhere it %s", async (entry, _, act, expected) => {
  const server = await serverForTest();
  const [one, other] = [1, 2].map(() => new Computer(server, scratchFolder())) as [
    Computer,
    Computer,
  ];
  for (const name of ["a", "b"]) one.write(`Notes/${name}.txt`, name);
  for (const computer of [one, other]) await computer.sync();
  const settle = makeWait(one, entry);
  await one.sync();
  await act(other);
  for (const computer of [other, one, other, one])
    expect((await computer.sync()).issues).toMatchObject(computer === one ? [{ path: entry }] : []);
  settle();
  for (const computer of [one, other, one, other]) await computer.sync();
  for (const computer of [one, other]) expect(computer.contents()).toEqual(expected);
});

const tooDeep = Array(40).fill("F").join("/"); // for the server

test.each([
  ["moved into a folder that waits", "move", `${tooDeep}/a.txt`],
  ["moved there by another program", "moveOutside", `${tooDeep}/a.txt`],
  ["given a name by another program that sync can’t use", "moveOutside", "a?.txt"],
] as const)("what is %s stays on the server, and follows later", async (_, move, place) => {
  const server = await serverForTest();
  const [one, other] = [1, 2].map(() => new Computer(server, scratchFolder())) as [
    Computer,
    Computer,
  ];
  one.write("a.txt", "a");
  for (const computer of [one, other]) await computer.sync();
  one.makeFolder(tooDeep);
  await one[move]("a.txt", place);
  for (const text of ["a", "edited"]) {
    one.write(place, text);
    for (const computer of [one, other]) await computer.sync();
    expect(other.read("a.txt")).toBe("a");
  }
  await one[move](place, "b.txt");
  one.remove("F");
  for (const computer of [one, other]) await computer.sync();
  expect(other.contents()).toMatchObject({ "b.txt": "edited" });
  expect(server.files.files()).toHaveLength(1);
});
