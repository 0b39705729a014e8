// Folders that are put into the Trash under names that sync has never seen.

import { expect, onTestFinished, test } from "vitest";
import { scratchFolder } from "../../core/files/testing/scratch-folder";
import { serverForTest } from "../../testing/server/server-for-test";
import { Computer } from "./testing/computer";

const folder = "Tamwick Zezavav";

async function office() {
  const server = await serverForTest();
  const [one, other] = [1, 2].map(() => new Computer(server, scratchFolder())) as [
    Computer,
    Computer,
  ];
  onTestFinished(() => [one, other].forEach((computer) => computer.close()));
  const names = Array.from({ length: 30 }, (_, index) => `Plan/Year/${index}.txt`);
  for (const name of ["Plan/a.txt", "Box/b.txt", "c.txt", ...names]) one.write(name, name);
  for (const computer of [one, other]) await computer.sync();
  const there = () => server.files.tree(folder).map(({ path }) => path.slice(folder.length + 1));
  return { server, one, other, there };
}

test.each([
  ["a new name", "Old", "Old", ["Box", "Box/b.txt", "c.txt"]],
  ["another folder", "Box/Plan", "Box", ["c.txt"]],
])("a folder that another program gave %s goes into the Trash everywhere", async (...given) => {
  const [, place, trashed, left] = given;
  const { one, other, there } = await office();
  one.moveOutside("Plan", place);
  await one.trash(trashed);
  for (const computer of [one, other, one]) expect((await computer.sync()).issues).toEqual([]);
  expect(there().filter(Boolean).sort()).toEqual(left);
  expect(Object.keys(other.contents())).toEqual(left);
});

test("only what lies in the Trash is deleted on the server", async () => {
  const { server, one, there } = await office();
  one.remove("Plan/a.txt");
  one.moveOutside("Plan", "Old");
  await one.trash("Old");
  server.files.save(`${folder}/Plan/Year/7.txt`, "newer");
  const { news } = await one.sync();
  expect(news).toMatchObject([
    { message: expect.stringContaining("“Plan/a.txt” was no longer in") },
  ]);
  expect((await one.sync()).issues).toEqual([]);
  const left = ["Box", "Box/b.txt", "Plan", "Plan/Year", "Plan/Year/7.txt", "Plan/a.txt", "c.txt"];
  expect(there().filter(Boolean).sort()).toEqual(left);
  expect(Object.keys(one.contents())).toEqual(left);
});

test.each(["Plan", "Old", "Box/Plan"])(
  "what is restored to %s before the server has followed stays there",
  async (place) => {
    const { server, one, other } = await office();
    one.moveOutside("Plan", "Old");
    const id = await one.trash("Old");
    const fault = { kind: "status", status: 503, on: "DELETE /api/native/files/:id" } as const;
    const { lift } = server.inject(fault);
    await expect(one.sync()).rejects.toMatchObject({ status: 503 });
    lift();
    await one.restore(id, place);
    const all = one.contents();
    for (const computer of [one, other, one])
      expect(await computer.sync()).toMatchObject({ issues: [], news: [] });
    for (const computer of [one, other]) expect(computer.contents()).toEqual(all);
    expect((await other.trashList()).items).toEqual([]);
  },
);

test("a folder that had left the trashed one before stays, with what was edited in it", async () => {
  const { one, other, there } = await office();
  one.moveOutside("Plan", "Old");
  one.moveOutside("Old/Year", "Year");
  one.write("Year/7.txt", "edited");
  await one.trash("Old");
  for (const computer of [one, other, one]) expect((await computer.sync()).issues).toEqual([]);
  expect(other.read("Year/7.txt")).toBe("edited");
  expect(other.contents()).toEqual(one.contents());
  expect(there()).not.toContain("Plan");
});
