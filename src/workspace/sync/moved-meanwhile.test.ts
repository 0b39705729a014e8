// People go on tidying up while sync is at work: what they take elsewhere after it has looked is
// followed in its next round, and doesn't come back to its old place.

import path from "node:path";
import { expect, onTestFinished, test } from "vitest";
import { atEachStep } from "../../core/files/testing/file-faults";
import { scratchFolder } from "../../core/files/testing/scratch-folder";
import { serverForTest } from "../../testing/server/server-for-test";
import type { TestServer } from "../../testing/server/test-server";
import { Computer } from "./testing/computer";

test.each([
  { what: "a file", from: "Notes/a.txt", to: "Notes/b.txt", on: "GET /api/native/files/:id" },
  { what: "a folder", from: "Notes", to: "Letters", on: "GET /api/native/files/:id" },
  { what: "a file", from: "Notes/new.txt", to: "b.txt", on: "POST /api/native/uploads" },
])("$what that is moved during $on stays one", async ({ from, to, on }) => {
  const server = await serverForTest();
  const one = new Computer(server, scratchFolder());
  const two = new Computer(server, scratchFolder());
  onTestFinished(() => [one, two].forEach((computer) => computer.close()));
  one.write("Notes/a.txt", "first");
  for (const computer of [one, two]) await computer.sync();
  two.write("Notes/a.txt", "newest");
  two.write("Notes/c.txt", "of the other");
  await two.sync();
  one.write("Notes/new.txt", "new");
  const before = Object.entries({ ...one.contents(), ...two.contents() });

  server.inject({ kind: "meanwhile", on, run: () => one.moveOutside(from, to) });
  for (const computer of [one, one, one, two, one])
    expect((await computer.sync()).issues).toEqual([]);
  const after = Object.fromEntries(before.map(([path, text]) => [path.replace(from, to), text]));
  for (const computer of [one, two]) expect(computer.contents()).toEqual(after);
});

test.each([
  { what: "a folder", from: "Plans", act: (two: Computer) => two.move("Plans", "Letters") },
  { what: "a file", from: "a.txt", act: (two: Computer) => two.write("a.txt", "edited") },
])("$what that is renamed just as sync looks for it stays one", async ({ from, act }) => {
  const server = await serverForTest();
  const one = new Computer(server, scratchFolder());
  const two = new Computer(server, scratchFolder());
  onTestFinished(() => [one, two].forEach((computer) => computer.close()));
  for (const name of ["Plans/b.txt", "a.txt"]) one.write(name, name);
  for (const computer of [one, two]) await computer.sync();
  await act(two);
  await two.sync();

  let isThere = true;
  const rename = (_step: number, _call: string, [place]: readonly unknown[]) => {
    if (!isThere || place !== path.join(one.client.root, from)) return;
    isThere = false;
    one.moveOutside(from, `New ${from}`);
  };
  await atEachStep(rename, () => one.sync(), ["lstatSync"]);
  for (const computer of [one, one, two, one]) await computer.sync();
  expect(isThere).toBe(false);
  for (const computer of [one, two])
    expect(Object.values(computer.contents()).filter(Boolean)).toHaveLength(2);
});

test("a file that is moved here just as its move elsewhere arrives has one name in the end", async () => {
  const server = await serverForTest();
  const one = new Computer(server, scratchFolder());
  onTestFinished(() => one.close());
  one.write("a.txt", "text");
  await one.sync();
  server.files.move("Tamwick Zezavav/a.txt", "Tamwick Zezavav/b.txt");
  server.inject({
    kind: "meanwhile",
    on: "GET /api/native/folders",
    run: () => one.moveOutside("a.txt", "c.txt"),
  });
  for (let cycle = 0; cycle < 3; cycle += 1) expect((await one.sync()).issues).toEqual([]);
  expect(one.contents()).toEqual({ "b.txt": "text" });
  expect(server.files.files()).toHaveLength(1);
});

test.each([
  { what: "moved", act: (one: Computer) => one.moveOutside("a.txt", "b.txt"), texts: ["edited"] },
  {
    what: "edited",
    act: (one: Computer) => one.write("a.txt", "edited, too"),
    texts: ["edited", "edited, too"],
  },
])("what is $what elsewhere while its edit is sent loses neither", async ({ act, texts }) => {
  const server = await serverForTest();
  const one = new Computer(server, scratchFolder());
  const two = new Computer(server, scratchFolder());
  onTestFinished(() => [one, two].forEach((computer) => computer.close()));
  one.write("a.txt", "first");
  for (const computer of [one, two]) await computer.sync();
  act(one);
  two.write("a.txt", "edited");
  const on = "POST /api/native/uploads/:id/complete";
  server.inject({ kind: "meanwhile", on, run: () => one.sync() });
  for (const computer of [two, two, two, one]) await computer.sync();
  expect(Object.values(two.contents()).sort()).toEqual(texts);
  expect(one.contents()).toEqual(two.contents());
});

test("an edited file that goes elsewhere to a folder that was removed here stays one", async () => {
  const server = await serverForTest();
  const one = new Computer(server, scratchFolder());
  onTestFinished(() => one.close());
  one.write("Notes/a.txt", "first");
  one.makeFolder("Old");
  await one.sync();
  one.remove("Old");
  one.write("Notes/a.txt", "edited");
  server.files.move("Tamwick Zezavav/Notes/a.txt", "Tamwick Zezavav/Old/a.txt");
  for (let cycle = 0; cycle < 2; cycle += 1) expect((await one.sync()).issues).toEqual([]);
  expect(one.contents()).toEqual({ Notes: null, Old: null, "Old/a.txt": "edited" });
  expect(server.files.text("Tamwick Zezavav/Old/a.txt")).toBe("edited");
});

test("what is removed offline stays so when the folder around it is renamed", async () => {
  const server = await serverForTest();
  const [one, two] = [1, 2].map(() => new Computer(server, scratchFolder())) as [
    Computer,
    Computer,
  ];
  onTestFinished(() => [one, two].forEach((computer) => computer.close()));
  for (const name of ["a", "b", "c", "Old/d"]) one.write(`Projects/${name}.txt`, name);
  for (const computer of [one, two]) await computer.sync();
  await one.trash("Projects/a.txt");
  await one.trash("Projects/Old");
  one.remove("Projects/c.txt"); // with another program
  await two.move("Projects", "Projects 2026");
  for (const computer of [two, one, two]) expect((await computer.sync()).issues).toEqual([]);
  for (const computer of [one, two])
    expect(computer.contents()).toEqual({ "Projects 2026": null, "Projects 2026/b.txt": "b" });
});

test("what is written anew after people have removed it on both sides stays", async () => {
  const server = await serverForTest();
  const one = new Computer(server, scratchFolder());
  onTestFinished(() => one.close());
  for (const name of ["a.txt", "b.txt"]) one.write(name, "from a template");
  await one.sync();
  for (const name of ["a.txt", "b.txt"]) {
    await one.trash(name);
    server.files.remove(`Tamwick Zezavav/${name}`);
  }
  one.write("a.txt", "from a template");
  one.write("b.txt", "new");
  for (let cycle = 0; cycle < 2; cycle += 1) await one.sync();
  expect((await one.trashList()).items).toHaveLength(2);
  expect(one.contents()).toEqual({ "a.txt": "from a template", "b.txt": "new" });
});

test("sync looks while an editor saves, and the other one’s newer text stays in its place", async () => {
  const server = await serverForTest();
  const one = new Computer(server, scratchFolder());
  onTestFinished(() => one.close());
  one.write("Letter.txt", "first");
  await one.sync();
  server.files.save("Tamwick Zezavav/Letter.txt", "of the other");
  one.moveOutside("Letter.txt", "~WRL1.tmp");
  await one.sync();
  one.write("Letter.txt", "saved");
  one.remove("~WRL1.tmp");
  for (let cycle = 0; cycle < 2; cycle += 1) await one.sync();
  expect(one.read("Letter.txt")).toBe("of the other");
  expect(Object.values(one.contents()).sort()).toEqual(["of the other", "saved"]);
});

test.each([413, 422])("a %i after an accepted folder move ends one cycle only", async (status) => {
  const server = await serverForTest();
  const one = new Computer(server, scratchFolder());
  onTestFinished(() => one.close());
  one.write("Old/a.txt", "a");
  await one.sync();
  await one.move("Old", "New");
  server.inject({ kind: "status", status, on: "GET /api/native/files", skip: 1 });
  await expect(one.sync()).rejects.toThrow();
  expect((await one.sync()).issues).toEqual([]);
  expect(server.files.text("Tamwick Zezavav/New/a.txt")).toBe("a");
});

const work = "Tamwick Zezavav/Work";

test.each([
  {
    where: "in",
    replace({ files }: TestServer) {
      files.move(`${work}/Plans/Old`, `${work}/Plans/Older`);
      files.makeFolder(`${work}/Plans/Old`);
    },
  },
  {
    where: "around",
    replace({ files }: TestServer) {
      files.move(`${work}/Plans`, "Plans");
      files.remove(work);
      files.move("Plans", `${work}/Plans`);
    },
  },
])("a folder is renamed here when another one has taken a name $where it", async ({ replace }) => {
  const server = await serverForTest();
  const one = new Computer(server, scratchFolder());
  onTestFinished(() => one.close());
  one.write("Work/Plans/Old/a.txt", "a");
  await one.sync();
  replace(server);
  await one.move("Work/Plans", "Work/Letters");
  for (let cycle = 0; cycle < 2; cycle += 1) expect((await one.sync()).issues).toEqual([]);
  const [file, ...more] = server.files.files();
  expect(file!.path).toMatch(/\/Work\/Letters\/Old(er)?\/a\.txt$/);
  expect(more).toEqual([]);
});
