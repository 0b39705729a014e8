import { chmodSync, mkdirSync, readFileSync, rmSync, statSync, writeFileSync } from "node:fs";
import path from "node:path";
import { expect, onTestFinished, test, vi } from "vitest";
import { atEachStep, countSteps, failing, systemError } from "../../core/files/testing/file-faults";
import { scratchFolder } from "../../core/files/testing/scratch-folder";
import type { SyncRule } from "../../core/model/connection-view";
import { serverForTest } from "../../testing/server/server-for-test";
import { readSyncState, writeSyncState } from "./state-file";
import type { FolderState } from "./sync-state";
import { Computer } from "./testing/computer";
import { playSeries } from "./testing/random-series";

const folder = "Tamwick Zezavav";

async function serverAndComputer(given?: ConstructorParameters<typeof Computer>[2]) {
  const server = await serverForTest();
  const computer = new Computer(server, scratchFolder(), given);
  onTestFinished(() => computer.close());
  return { server, computer };
}

test("files and folders reach the other computer, and so do their moves", async () => {
  const { server, computer: one } = await serverAndComputer();
  const other = new Computer(server, scratchFolder());
  one.write("Notes/a.txt", "a");
  one.makeFolder("Empty/Deep");
  await one.sync();
  expect(server.files.text(`${folder}/Notes/a.txt`)).toBe("a");
  await other.sync();
  expect(other.contents()).toEqual(one.contents());

  const sent = server.requests("POST /api/native/uploads").length;
  await other.move("Notes", "Letters");
  await other.move("Letters/a.txt", "Letters/b.txt");
  await other.sync();
  await one.sync();
  const moved = { Empty: null, "Empty/Deep": null, Letters: null, "Letters/b.txt": "a" };
  expect(one.contents()).toEqual(moved);
  expect(server.requests("POST /api/native/uploads")).toHaveLength(sent);

  await one.trash("Letters/b.txt");
  await one.trash("Empty");
  await one.sync();
  await other.sync();
  expect(other.contents()).toEqual({ Letters: null });
});

test.each([1, 2, 3, 4, 5, 6, 7, 8, 9, 10])("random series %i ends in agreement", async (seed) => {
  const server = await serverForTest();
  const kind = { hasOthers: seed % 3 === 0, hasPairings: seed % 4 === 0 };
  await playSeries(server, seed, { actions: 25, hasFaults: seed % 2 === 0, ...kind });
});

test.each([
  [
    "was removed",
    "GET /api/native/folders",
    (files: { remove(path: string): void }) => files.remove(`${folder}/a.txt`),
  ],
  [
    "was changed",
    "GET /api/native/files/:id",
    (files: { save(path: string, text: string): unknown }) =>
      files.save(`${folder}/a.txt`, "server"),
  ],
] as const)("what is saved while a file %s on the server stays in sight", async (_, on, change) => {
  const { server, computer } = await serverAndComputer();
  computer.write("a.txt", "first");
  await computer.sync();
  change(server.files as never);
  server.inject({ kind: "meanwhile", on, run: () => computer.write("a.txt", "newest") });
  await computer.sync();
  expect(Object.values(computer.contents())).toContain("newest");
});

test.each([
  ["goes into the Trash", "localRemove"],
  ["becomes an earlier version", "keepVersion"],
] as const)("what is saved just before a file %s stays in sight", async (_, step) => {
  const { server, computer } = await serverAndComputer();
  computer.write("a.txt", "first");
  await computer.sync();
  if (step === "localRemove") server.files.remove(`${folder}/a.txt`);
  else server.files.save(`${folder}/a.txt`, "server");
  const { options } = computer.client;
  const act = options[step] as (...change: unknown[]) => unknown;
  const lateSave = (...change: unknown[]) => {
    computer.write("a.txt", "newest");
    return act(...change);
  };
  Object.assign(options, { [step]: lateSave });
  await computer.sync();
  expect(Object.values(computer.contents())).toContain("newest");
});

test("what a cycle has moved before it was ended stays one, also when it is edited at once", async () => {
  const { server, computer } = await serverAndComputer();
  computer.write("a.txt", "first");
  await computer.sync();
  server.files.move(`${folder}/a.txt`, `${folder}/b.txt`);
  const { localFileMove } = computer.client.options;
  const endAfter: typeof localFileMove = async (...change) => {
    const moved = await localFileMove!(...change);
    computer.close();
    return moved;
  };
  Object.assign(computer.client.options, { localFileMove: endAfter });
  await computer.sync().catch(() => {});
  computer.write("b.txt", "edited");
  await computer.sync();
  expect(computer.contents()).toEqual({ "b.txt": "edited" });
  expect(server.files.text(`${folder}/b.txt`)).toBe("edited");
});

test("a folder trashed here stays on the server with the films in it, and doesn’t come back", async () => {
  const { server, computer } = await serverAndComputer();
  server.files.save(`${folder}/Films/Trip.mp4`, "film");
  server.files.save(`${folder}/Films/Notes.txt`, "notes");
  await computer.sync();
  expect(computer.contents()).toEqual({ Films: null, "Films/Notes.txt": "notes" });
  await computer.trash("Films");
  for (let cycle = 0; cycle < 3; cycle += 1) await computer.sync();
  expect(computer.contents()).toEqual({});
  expect(server.files.tree(`${folder}/Films`).map(({ path }) => path)).toEqual([
    `${folder}/Films`,
    `${folder}/Films/Trip.mp4`,
  ]);
});

test("files move to the server for good, but for open ones and those that differ there", async () => {
  const selections: SyncRule[] = [
    { path: "", mode: "two-way" },
    { path: "Archive", mode: "move" },
  ];
  const { server, computer } = await serverAndComputer({ selections });
  server.files.save(`${folder}/Archive/other.txt`, "server");
  for (const name of ["old", "open", "other"]) computer.write(`Archive/${name}.txt`, name);
  computer.open("Archive/open.txt");
  const { issues } = await computer.sync();
  expect(issues).toMatchObject([{ path: "Archive/other.txt", error: /^Server copy differs;/ }]);
  expect(Object.keys(computer.contents())).toEqual([
    "Archive",
    "Archive/open.txt",
    "Archive/other.txt",
  ]);
  expect(server.files.text(`${folder}/Archive/old.txt`)).toBe("old");
  expect(server.files.at(`${folder}/Archive/open.txt`)).toBeUndefined();
  const asked = server.requests("GET /api/native/files/:id").length;
  expect((await computer.sync()).issues).toHaveLength(1);
  expect(server.requests("GET /api/native/files/:id")).toHaveLength(asked); // it waits
});

test("a folder move whose answer was lost is asked for once more, byte for byte", async () => {
  const { server, computer } = await serverAndComputer();
  computer.write("Old/a.txt", "a");
  await computer.sync();
  await computer.move("Old", "New");
  const on = "PATCH /api/native/folders/move-path-v2";
  server.inject({ kind: "lost after the work", on });
  await expect(computer.sync()).rejects.toThrow();
  expect(computer.client.pendingFolderMove()).toBeDefined();
  await computer.restart();
  await computer.sync();
  const [first, second, ...more] = server.requests(on).map(({ text }) => text);
  expect(second).toBe(first);
  expect(more).toEqual([]);
  expect(server.files.text(`${folder}/New/a.txt`)).toBe("a");
  expect(computer.client.folderState).not.toHaveProperty("pendingMove");
});

test("a second organizer file stays on this computer until both become one", async () => {
  const { server, computer } = await serverAndComputer();
  computer.write("Organizer/Local.json", "ours");
  server.files.save(`${folder}/Organizer/Local.json`, "theirs");
  for (let cycle = 0; cycle < 2; cycle += 1) await computer.sync();
  expect(Object.keys(computer.contents())).toHaveLength(3);
  // Others would find the copy in their Trash.
  expect(server.files.tree(`${folder}/Organizer`)).toHaveLength(2);
});

test("what is saved once more while it is sent arrives as it is by then", async () => {
  const { server, computer } = await serverAndComputer();
  computer.write("a.txt", "first");
  const on = "PUT /api/native/uploads/:id";
  server.inject({ kind: "meanwhile", on, run: () => computer.write("a.txt", "newest") });
  expect((await computer.sync()).issues).toEqual([]);
  expect(server.files.text(`${folder}/a.txt`)).toBe("newest");
});

test("an upload that broke off goes on from where the server has it", async () => {
  const { server, computer } = await serverAndComputer();
  server.files.chunkSize = 4;
  computer.write("a.txt", "twelve bytes");
  const on = "PUT /api/native/uploads/:id";
  server.inject({ kind: "lost after the work", on, skip: 1 });
  await expect(computer.sync()).rejects.toThrow();
  await computer.restart();
  await computer.sync();
  expect(server.requests(on).map(({ headers }) => headers["upload-offset"])).toEqual([
    "0",
    "4",
    "8",
  ]);
  expect(server.files.text(`${folder}/a.txt`)).toBe("twelve bytes");
});

test.each([
  [413, "Too large."],
  [409, "Something is in its place."], // though the server doesn't list it
])(
  "a file refused with %i waits until it changes, and holds up no other",
  async (status, error) => {
    const { server, computer } = await serverAndComputer();
    for (const name of ["a", "b"]) computer.write(`${name}.txt`, name);
    const when = ({ body }: { body: Buffer }) => body.includes("a.txt");
    const on = "POST /api/native/uploads";
    const fault = server.inject({
      kind: "status",
      status,
      error,
      on,
      when,
      times: 9,
    });
    for (let cycle = 0; cycle < 3; cycle += 1)
      expect((await computer.sync()).issues).toEqual([{ path: "a.txt", error }]);
    expect(fault.hits).toBe(1);
    expect(server.files.text(`${folder}/b.txt`)).toBe("b");
    fault.lift();
    computer.write("a.txt", "shorter");
    expect((await computer.sync()).issues).toEqual([]);
  },
);

test.each(["server", "disk here"])(
  "a %s without room doesn’t keep new files from the other side",
  async (full) => {
    const { server, computer } = await serverAndComputer();
    const names = ["a.txt", "b.txt", "c.txt"];
    for (const name of names) {
      computer.write(`Mine/${name}`, name);
      server.files.save(`${folder}/Theirs/${name}`, name);
    }
    const refusal = { kind: "status", status: 507, on: "POST /api/native/uploads" } as const;
    if (full === "server") server.inject({ ...refusal, times: 9 });
    const fillDisk = (_: number, call: string, [file]: readonly unknown[]) => {
      if (full !== "server" && call === "open" && String(file).endsWith(".part"))
        throw systemError("ENOSPC");
    };
    for (let cycle = 0; cycle < 2; cycle += 1)
      await expect(atEachStep(fillDisk, () => computer.sync())).rejects.toThrow();
    for (const name of names)
      if (full === "server") expect(computer.read(`Theirs/${name}`)).toBe(name);
      else expect(server.files.text(`${folder}/Mine/${name}`)).toBe(name);
  },
);

test("a trashed file that the server won’t delete holds up only what has taken its name", async () => {
  const { server, computer } = await serverAndComputer();
  for (const name of ["a.txt", "b.txt"]) computer.write(name, name);
  await computer.sync();
  await computer.trash("a.txt");
  await computer.move("b.txt", "a.txt");
  computer.write("c.txt", "c.txt");
  const [on, error] = ["DELETE /api/native/files/:id", "Somebody is reading it."];
  const fault = server.inject({ kind: "status", status: 409, error, on, times: 9 });
  for (let cycle = 0; cycle < 2; cycle += 1)
    expect((await computer.sync()).issues).toEqual([{ path: "a.txt", error }]);
  expect(server.files.text(`${folder}/c.txt`)).toBe("c.txt");
  fault.lift();
  expect((await computer.sync()).issues).toEqual([]);
  expect(server.files.files()).toHaveLength(2);
  expect(server.files.text(`${folder}/a.txt`)).toBe("b.txt");
});

test("a new name that the server can’t keep ends no cycle", async () => {
  const { server, computer } = await serverAndComputer();
  computer.write("a.txt", "a");
  await computer.sync();
  await computer.move("a.txt", "b.txt");
  for (const on of ["PATCH /api/native/files/:id/path", "POST /api/native/uploads"])
    server.inject({ kind: "status", status: 422, error: "Choose another name.", on });
  const { issues } = await computer.sync();
  expect(issues).toEqual([{ path: "b.txt", error: "Choose another name." }]);
  expect(computer.contents()).toEqual({ "a.txt": "a", "b.txt": "a" });
});

test("a folder that the server can’t move as a whole goes there file by file", async () => {
  const { server, computer } = await serverAndComputer();
  for (const place of ["Old/a.txt", "Old/Deep/b.txt"]) computer.write(place, place);
  await computer.sync();
  await computer.move("Old", "New");
  const on = "PATCH /api/native/folders/move-path-v2";
  server.inject({ kind: "status", status: 422, error: "Too many files.", on, times: 9 });
  await computer.sync();
  const places = server.files.tree(folder).map(({ path }) => path.slice(folder.length + 1));
  expect(places.sort()).toEqual(["", "New", "New/Deep", "New/Deep/b.txt", "New/a.txt"]);
});

test.each(["Deep", "a.txt"])(
  "a folder with “%s” goes into a new one that has taken its old name",
  async (name) => {
    const { server, computer } = await serverAndComputer();
    if (name === "Deep") computer.makeFolder("Plan/Deep");
    else computer.write("Plan/a.txt", "a");
    await computer.sync();
    await computer.move("Plan", "Old");
    computer.makeFolder("Plan");
    await computer.move("Old", "Plan/Old");
    // Were it asked to move a folder into itself, sync would never get past the lost answer.
    const on = "PATCH /api/native/folders/move-path-v2";
    server.inject({ kind: "lost after the work", on });
    await computer.sync().catch(() => {});
    expect((await computer.sync()).issues).toEqual([]);
    const places = server.files.tree(folder).map(({ path }) => path.slice(folder.length + 1));
    expect(places.sort()).toEqual(["", "Plan", "Plan/Old", `Plan/Old/${name}`]);
  },
);

test("many files that are suddenly gone are not deleted on the server", async () => {
  const { server, computer } = await serverAndComputer();
  for (let number = 0; number < 25; number += 1) computer.write(`${number}.txt`, `${number}`);
  await computer.sync();
  for (let number = 0; number < 5; number += 1) computer.remove(`${number}.txt`);
  await computer.sync();
  expect(server.files.files()).toHaveLength(20);
  for (let number = 5; number < 11; number += 1) computer.remove(`${number}.txt`);
  server.files.save(`${folder}/new.txt`, "new");
  for (let cycle = 0; cycle < 2; cycle += 1)
    await expect(computer.sync()).rejects.toThrow("Mass deletion paused. Restore local files");
  expect(server.files.files()).toHaveLength(21);
  for (let number = 5; number < 11; number += 1) server.files.remove(`${folder}/${number}.txt`);
  expect((await computer.sync()).issues).toEqual([]);
  expect(computer.read("new.txt")).toBe("new");
});

test("files that another program moves are the same files on the server, and move elsewhere", async () => {
  const { server, computer: one } = await serverAndComputer();
  const other = new Computer(server, scratchFolder());
  onTestFinished(() => other.close());
  const names = Array.from({ length: 25 }, (_, number) => `${number}.txt`);
  for (const name of names) one.write(`Notes/${name}`, name);
  for (const computer of [one, other]) await computer.sync();
  const ids = names.map((name) => server.files.at(`${folder}/Notes/${name}`)!.id);
  one.makeFolder("Notes/Old");
  for (const name of names) one.moveOutside(`Notes/${name}`, `Notes/Old/${name}`);
  for (const computer of [other, one, other]) expect((await computer.sync()).issues).toEqual([]);
  expect(names.map((name) => server.files.at(`${folder}/Notes/Old/${name}`)?.id)).toEqual(ids);
  expect(other.contents()).toEqual(one.contents());
  expect((await other.trashList()).items).toEqual([]);
});

test("a file that takes the name of a trashed one stays who it is", async () => {
  const { server, computer: one } = await serverAndComputer();
  const other = new Computer(server, scratchFolder());
  onTestFinished(() => other.close());
  for (const name of ["old", "new"]) one.write(`${name}.txt`, name);
  for (const computer of [one, other]) await computer.sync();
  await one.trash("old.txt");
  await one.move("new.txt", "old.txt");
  other.write("new.txt", "edited");
  for (const computer of [one, other, one]) expect((await computer.sync()).issues).toEqual([]);
  for (const computer of [one, other]) expect(computer.contents()).toEqual({ "old.txt": "edited" });
});

test("files that were gone before their folder was trashed hold up nothing", async () => {
  const { server, computer } = await serverAndComputer();
  for (const place of ["Notes/a.txt", "Notes/b.txt"]) computer.write(place, place);
  for (let number = 0; number < 25; number += 1) computer.write(`Many/${number}.txt`, "");
  await computer.sync();
  computer.remove("Notes/a.txt");
  await computer.trash("Notes");
  await computer.sync();
  expect(server.files.at(`${folder}/Notes`)).toBeUndefined();

  // But so many want to be asked about, as ever.
  for (let number = 0; number < 25; number += 1) computer.remove(`Many/${number}.txt`);
  await computer.trash("Many");
  await computer.restart();
  await expect(computer.sync()).rejects.toThrow("Mass deletion paused.");
});

test("a file that is edited elsewhere comes back from a trashed folder, also when a cycle breaks off", async () => {
  const { server, computer } = await serverAndComputer();
  for (const place of ["Notes/a.txt", "Notes/b.txt"]) computer.write(place, "first");
  await computer.sync();
  await computer.trash("Notes");
  server.files.save(`${folder}/Notes/b.txt`, "newer");
  server.inject({ kind: "status", status: 503, on: "GET /api/native/folders", skip: 1 });
  await expect(computer.sync()).rejects.toThrow();
  await computer.sync();
  expect(computer.contents()).toEqual({ Notes: null, "Notes/b.txt": "newer" });
});

test("a folder that another program removed comes back to a new one, and holds up nothing", async () => {
  const { server, computer } = await serverAndComputer();
  computer.write("Notes/a.txt", "a");
  await computer.sync();
  computer.remove("Notes");
  server.files.save(`${folder}/b.txt`, "b");
  expect((await computer.sync()).issues).toMatchObject([{ path: "Notes" }]);
  expect(computer.contents()).toEqual({ "b.txt": "b" });
  expect(server.files.text(`${folder}/Notes/a.txt`)).toBe("a");
  computer.makeFolder("Notes");
  expect((await computer.sync()).issues).toEqual([]);
  expect(computer.read("Notes/a.txt")).toBe("a");

  computer.remove("Notes");
  computer.makeFolder("Notes");
  await computer.trash("Notes");
  await computer.sync();
  expect(server.files.at(`${folder}/Notes`)).toBeUndefined();
});

test("what is open in a tab moves when the tab is closed, and holds up nothing else", async () => {
  const { server, computer } = await serverAndComputer();
  const places = ["Notes/a.txt", "Notes/b.txt", "Gone/a.txt", "c.txt"];
  for (const place of places) computer.write(place, "first");
  await computer.sync();
  for (const place of ["Notes/a.txt", "Gone/a.txt", "c.txt"]) computer.open(place);
  server.files.remove(`${folder}/Gone`);
  server.files.move(`${folder}/Notes`, `${folder}/Letters`);
  server.files.move(`${folder}/c.txt`, `${folder}/C.txt`);
  server.files.save(`${folder}/new.txt`, "new");
  for (let cycle = 0; cycle < 2; cycle += 1) {
    const { issues } = await computer.sync();
    expect(issues.map(({ path }) => path)).toEqual(["Notes", "c.txt", "Gone/a.txt"]);
    computer.write("Notes/a.txt", `edit ${cycle}`);
  }
  const gone = { Gone: null, "Gone/a.txt": "first" };
  const waiting = { ...gone, Notes: null, "Notes/a.txt": "edit 1", "Notes/b.txt": "first" };
  expect(computer.contents()).toEqual({ ...waiting, "c.txt": "first", "new.txt": "new" });
  computer.closeTabs();
  expect((await computer.sync()).issues).toEqual([]);
  const moved = { Letters: null, "Letters/a.txt": "edit 1", "Letters/b.txt": "first" };
  expect(computer.contents()).toEqual({ ...moved, "C.txt": "first", "new.txt": "new" });
  expect(server.files.text(`${folder}/Letters/a.txt`)).toBe("edit 1");
});

test.skipIf(process.platform === "win32")(
  "what the server gives too long a name stays here under its old one, and holds up nothing",
  async () => {
    const { server, computer } = await serverAndComputer();
    for (const place of ["a.txt", "Notes/b.txt"]) computer.write(place, "first");
    await computer.sync();
    const long = "\u957f".repeat(86); // 258 bytes
    server.files.move(`${folder}/a.txt`, `${folder}/${long}.txt`);
    server.files.move(`${folder}/Notes`, `${folder}/${long}`);
    server.files.save(`${folder}/${long}/c.txt`, "new");
    server.files.save(`${folder}/d.txt`, "new");
    for (let cycle = 0; cycle < 2; cycle += 1) {
      const { issues } = await computer.sync();
      expect(issues.map(({ path }) => path)).toEqual([long, `${long}.txt`]);
    }
    const here = { Notes: null, "Notes/b.txt": "first", "a.txt": "first", "d.txt": "new" };
    expect(computer.contents()).toEqual(here);
    server.files.move(`${folder}/${long}.txt`, `${folder}/A.txt`);
    server.files.move(`${folder}/${long}`, `${folder}/Letters`);
    expect((await computer.sync()).issues).toEqual([]);
    const moved = { Letters: null, "Letters/b.txt": "first", "Letters/c.txt": "new" };
    expect(computer.contents()).toEqual({ ...moved, "A.txt": "first", "d.txt": "new" });
  },
);

test("a folder that lies too deep for the server is named, and not sent", async () => {
  const { computer } = await serverAndComputer();
  const tooDeep = Array(40).fill("a").join("/");
  computer.makeFolder(tooDeep);
  expect((await computer.sync()).issues).toMatchObject([{ path: tooDeep }]);
  await computer.trash("a");
  expect((await computer.sync()).issues).toEqual([]);
});

test.each(["Notes/con.txt", "Notes/A.txt"])(
  "%s of another program waits until it is renamed",
  async (odd) => {
    const { server, computer } = await serverAndComputer();
    computer.write("Notes/a.txt", "a");
    await computer.sync();
    computer.write(odd, "odd");
    server.files.save(`${folder}/b.txt`, "b");
    expect((await computer.sync()).issues).toMatchObject([{ path: odd }]);
    expect(computer.read("b.txt")).toBe("b");
    computer.moveOutside(odd, "Notes/even.txt");
    await computer.sync();
    const { files } = server;
    expect(["a", "even"].map((name) => files.text(`${folder}/Notes/${name}.txt`))).toEqual([
      "a",
      "odd",
    ]);
  },
);

test("a folder keeps its files on both sides when only its letter case changes", async () => {
  const { server, computer: one } = await serverAndComputer();
  const other = new Computer(server, scratchFolder());
  one.write("Notes/Old/a.txt", "a");
  await one.sync();
  await other.sync();
  await one.move("Notes", "NOTES");
  await one.sync();
  await other.sync();
  expect(other.contents()).toEqual({ NOTES: null, "NOTES/Old": null, "NOTES/Old/a.txt": "a" });
  expect(server.requests("POST /api/native/uploads")).toHaveLength(1);
});

test("two folders whose names differ only in letter case hold up nothing else", async () => {
  const { server, computer } = await serverAndComputer();
  server.files.save(`${folder}/PLANS/there.txt`, "there");
  computer.makeFolder("PLANS");
  computer.write("Plans/here.txt", "here");
  computer.write("letter.txt", "letter");
  expect((await computer.sync()).issues).toHaveLength(1);
  expect(server.files.text(`${folder}/letter.txt`)).toBe("letter");
  await computer.move("Plans", "Other");
  expect((await computer.sync()).issues).toEqual([]);
  expect(computer.contents()).toMatchObject({ "PLANS/there.txt": "there" });
  expect(server.files.text(`${folder}/Other/here.txt`)).toBe("here");
});

test("of names that differ only in letter case, both files stay until one has another name", async () => {
  const { server, computer } = await serverAndComputer();
  computer.write("renamed.txt", "renamed");
  await computer.sync();
  computer.moveOutside("renamed.txt", "Renamed.txt");
  computer.write("New.txt", "here");
  server.files.save(`${folder}/new.txt`, "there");
  for (let cycle = 0; cycle < 2; cycle += 1)
    expect((await computer.sync()).issues).toMatchObject([
      { path: "New.txt", error: /^Local and remote names differ only by case: New.txt/ },
    ]);
  expect(computer.contents()).toEqual({ "New.txt": "here", "Renamed.txt": "renamed" });
  await computer.move("New.txt", "Newer.txt");
  expect((await computer.sync()).issues).toEqual([]);
  const all = { "Newer.txt": "here", "Renamed.txt": "renamed", "new.txt": "there" };
  expect(computer.contents()).toEqual(all);
  expect(server.files.files()).toHaveLength(3);
});

test("a new file may have the name of a trashed one in other letters", async () => {
  const { server, computer: one } = await serverAndComputer();
  const other = new Computer(server, scratchFolder());
  onTestFinished(() => other.close());
  one.write("Plan.txt", "old");
  for (const computer of [one, other]) await computer.sync();
  await one.trash("Plan.txt");
  one.write("plan.txt", "new");
  for (const computer of [one, other, one]) expect((await computer.sync()).issues).toEqual([]);
  for (const computer of [one, other]) expect(computer.contents()).toEqual({ "plan.txt": "new" });
});

test("a file may go into a new folder that has the name of a renamed, empty one", async () => {
  const { server, computer } = await serverAndComputer();
  computer.makeFolder("Plans");
  computer.write("a.txt", "a");
  await computer.sync();
  await computer.move("Plans", "Old plans");
  computer.makeFolder("Plans");
  await computer.move("a.txt", "Plans/a.txt");
  expect((await computer.sync()).issues).toEqual([]);
  expect(
    server.files
      .tree(folder)
      .map(({ path }) => path.slice(folder.length))
      .sort(),
  ).toEqual(["", "/Old plans", "/Plans", "/Plans/a.txt"]);
});

test("what is replaced becomes an earlier version, whatever its kind and size", async () => {
  const { server, computer } = await serverAndComputer();
  const large = "x".repeat(11 * 1024 * 1024);
  computer.write("plan.pdf", "first");
  computer.write("photo.raw", large);
  await computer.sync();
  for (const text of ["second", "third"]) {
    for (const name of ["plan.pdf", "photo.raw"]) server.files.save(`${folder}/${name}`, text);
    await computer.sync();
  }
  await computer.move("photo.raw", "Photo.raw");
  expect((await computer.trashList()).items).toEqual([]);
  expect(computer.earlierVersions("plan.pdf")).toEqual(["second", "first"]);
  expect(computer.earlierVersions("Photo.raw").map(({ length }) => length)).toEqual([
    "second".length,
    large.length,
  ]);
});

test.each([
  ["free", {}],
  ["taken by then", { "second.txt": "new" }],
])("a file that two people rename has one name in the end, the other %s", async (_, taken) => {
  const { server, computer: one } = await serverAndComputer();
  const other = new Computer(server, scratchFolder());
  one.write("Notes/a.txt", "a");
  for (const computer of [one, other]) await computer.sync();
  await one.move("Notes/a.txt", "Notes/first.txt");
  for (const [name, text] of Object.entries(taken)) one.write(name, text);
  await other.move("Notes/a.txt", "second.txt");
  for (const computer of [one, other, one]) await computer.sync();
  for (const computer of [one, other])
    expect(computer.contents()).toEqual({ Notes: null, "Notes/first.txt": "a", ...taken });
});

test("a file that is renamed elsewhere keeps its earlier versions and what is written here", async () => {
  const { server, computer } = await serverAndComputer();
  computer.write("a.txt", "first");
  await computer.sync();
  server.files.save(`${folder}/a.txt`, "second");
  await computer.sync();
  computer.write("a.txt", "third");
  server.files.move(`${folder}/a.txt`, `${folder}/Notes/b.txt`);
  const asked = server.requests("GET /api/native/files/:id").length;
  await computer.sync();
  expect(computer.contents()).toEqual({ Notes: null, "Notes/b.txt": "third" });
  expect(server.files.text(`${folder}/Notes/b.txt`)).toBe("third");
  expect(server.requests("GET /api/native/files/:id")).toHaveLength(asked);
  expect(computer.earlierVersions("Notes/b.txt")).toEqual(["first"]);
});

test("a file that two computers rename at the same moment stands there once", async () => {
  const { server, computer: one } = await serverAndComputer();
  const other = new Computer(server, scratchFolder());
  one.write("a.txt", "a");
  for (const computer of [one, other]) await computer.sync();
  await one.move("a.txt", "one.txt");
  await other.move("a.txt", "other.txt");
  const on = "PATCH /api/native/files/:id/path";
  server.inject({ kind: "meanwhile", on, run: () => other.sync() });
  for (const computer of [one, one, other]) expect((await computer.sync()).issues).toEqual([]);
  for (const computer of [one, other]) expect(computer.contents()).toEqual({ "other.txt": "a" });
});

const anew = "so that the server makes the old one anew for it";
test.each([
  ["moved into", "before the server lists its folders", "GET /api/native/folders"],
  ["moved into", anew, "PATCH /api/native/files/:id/path"],
  ["made in", anew, "POST /api/native/uploads/:id/complete"],
])("a file %s a folder that is renamed elsewhere ends in that, also %s", async (how, _, on) => {
  const { server, computer: one } = await serverAndComputer();
  const other = new Computer(server, scratchFolder());
  const isMoved = how === "moved into";
  if (isMoved) one.write("a.txt", "a");
  one.write("Notes/b.txt", "b");
  await one.sync();
  await other.sync();
  const rename = async () => {
    await other.move("Notes", "Letters");
    await other.sync();
  };
  server.inject({ kind: "meanwhile", on, run: rename });
  server.inject({ kind: "lost after the work", on });
  if (isMoved) await one.move("a.txt", "Notes/a.txt");
  else one.write("Notes/a.txt", "a");
  await one.sync().catch(() => {}); // where the answer was lost
  for (const computer of [one, other, one]) expect((await computer.sync()).issues).toEqual([]);
  for (const computer of [one, other])
    expect(computer.contents()).toEqual({
      Letters: null,
      "Letters/a.txt": "a",
      "Letters/b.txt": "b",
    });
});

test.each([
  ["moved on", "a.txt", "first"],
  ["edited", "Letters/a.txt", "second"],
])(
  "a file taken out of a folder that is renamed elsewhere, and %s there, is one",
  async (...how) => {
    const [, place, text] = how;
    const { server, computer } = await serverAndComputer();
    for (const name of ["a", "b"]) computer.write(`Notes/${name}.txt`, "first");
    await computer.sync();
    await computer.move("Notes/a.txt", "c.txt");
    server.files.move(`${folder}/Notes`, `${folder}/Letters`);
    if (text === "second") server.files.save(`${folder}/${place}`, text);
    else server.files.move(`${folder}/Letters/a.txt`, `${folder}/${place}`);
    for (let cycle = 0; cycle < 2; cycle += 1) expect((await computer.sync()).issues).toEqual([]);
    const contents = Object.entries(computer.contents()).filter(([, other]) => other !== null);
    expect(contents).toHaveLength(2);
    expect(contents.map(([, other]) => other)).toContain(text);
    expect(server.files.files()).toHaveLength(2);
  },
);

test("a folder with earlier versions that another program moved can still be renamed", async () => {
  const { server, computer } = await serverAndComputer();
  computer.write("Notes/a.txt", "first");
  await computer.sync();
  server.files.save(`${folder}/Notes/a.txt`, "second");
  await computer.sync();
  computer.moveOutside("Notes", "Letters");
  await computer.move("Letters", "Papers");
  await computer.sync();
  expect(server.files.text(`${folder}/Papers/a.txt`)).toBe("second");
});

test("what is removed on the server lies in the Trash, a folder as one, and can be restored", async () => {
  const { server, computer } = await serverAndComputer();
  const latest = ["1.txt", "2.txt", "3.txt", "4.txt", "5.txt", "6.txt"];
  for (const place of ["old.txt", "Photos/d.jpg"]) computer.write(place, place);
  await computer.sync();
  for (const place of [...latest, "Notes/b.txt", "Notes/Old/c.txt"]) computer.write(place, place);
  await computer.sync();
  for (const place of [...latest, "Notes", "Photos"]) server.files.remove(`${folder}/${place}`);
  expect((await computer.sync()).issues).toEqual([]);
  // Everybody has the folders of the libraries.
  expect(computer.contents()).toEqual({ Photos: null, "old.txt": "old.txt" });
  const { items } = await computer.trashList();
  const trashed = items.map(({ original }) => original).sort();
  expect(trashed).toEqual([...latest, "Notes", "Photos/d.jpg"]);
  await computer.restart();
  for (const { id, original } of items)
    await computer.restore(id, `Back ${path.basename(original)}`);
  await computer.sync();
  expect(server.files.text(`${folder}/Back Notes/Old/c.txt`)).toBe("Notes/Old/c.txt");
});

test("a server that returns from a backup pauses sync, and takes nothing newer away", async () => {
  const { server, computer } = await serverAndComputer();
  for (const name of ["a.txt", "b.txt"]) computer.write(name, "yesterday");
  await computer.sync();
  const restore = server.files.backup();
  for (const name of ["a.txt", "new.txt"]) computer.write(name, "today");
  await computer.sync();
  restore();
  for (let cycle = 0; cycle < 2; cycle += 1) {
    await expect(computer.sync()).rejects.toThrow("Your server has come back from an earlier");
    for (const text of ["a colleague’s", "his next"]) server.files.save(`${folder}/a.txt`, text);
    await computer.restart();
  }
  expect(computer.contents()).toEqual({
    "a.txt": "today",
    "b.txt": "yesterday",
    "new.txt": "today",
  });
  computer.unpair();
  computer.pairAgain(server);
  for (let cycle = 0; cycle < 2; cycle += 1) await computer.sync();
  expect(server.files.text(`${folder}/new.txt`)).toBe("today");
  expect(Object.values(computer.contents()).filter((text) => text === "today")).toHaveLength(2);
});

test.each([
  ["Pictures", [], { Photos: null, Pictures: null, "Pictures/a.jpg": "a" }],
  [
    "photos",
    [{ path: "Photos", error: /call it “Photos”, too/ }],
    { Photos: null, "Photos/a.jpg": "a" },
  ],
])("a library folder stays when the server calls it %s", async (name, issues, contents) => {
  const { server, computer } = await serverAndComputer();
  computer.write("Photos/a.jpg", "a");
  await computer.sync();
  server.files.move(`${folder}/Photos`, `${folder}/${name}`);
  expect((await computer.sync()).issues).toMatchObject(issues);
  expect(computer.contents()).toEqual(contents);
});

test("a pairing that ends and comes back leaves only real conflicts", async () => {
  const { server, computer } = await serverAndComputer();
  for (const name of ["here", "there", "both", "none"])
    computer.write(`${name}.txt`, `first ${name}`);
  await computer.sync();
  server.pairing.disconnect(computer.deviceId);
  await expect(computer.sync()).rejects.toMatchObject({ status: 401 });
  computer.unpair();
  for (const name of ["here", "both"]) computer.write(`${name}.txt`, "edited here");
  for (const name of ["there", "both"]) server.files.save(`${folder}/${name}.txt`, "edited there");
  computer.pairAgain(server);
  await computer.sync();
  await computer.restart();
  await computer.sync();
  expect(Object.entries(computer.contents())).toEqual([
    [expect.stringMatching(/^both \(conflict .*\)\.txt$/), "edited here"],
    ["both.txt", "edited there"],
    ["here.txt", "edited here"],
    ["none.txt", "first none"],
    ["there.txt", "edited there"],
  ]);
  expect(server.files.text(`${folder}/here.txt`)).toBe("edited here");
});

test.each([
  ["into a folder that stays away from here", `${folder}/Away/a.txt`],
  ["out of the workspace", "Elsewhere/a.txt"],
])("a file that was moved %s waits, and is settled here", async (_, place) => {
  const selections: SyncRule[] = [
    { path: "", mode: "two-way" },
    { path: "Away", mode: "off" },
  ];
  const { server, computer } = await serverAndComputer({ selections });
  computer.write("a.txt", "a");
  await computer.sync();
  server.files.move(`${folder}/a.txt`, place);
  server.files.save(`${folder}/b.txt`, "b");
  expect((await computer.sync()).issues).toMatchObject([{ path: "a.txt" }]);
  expect(computer.contents()).toEqual({ "a.txt": "a", "b.txt": "b" });
  await computer.trash("a.txt");
  expect((await computer.sync()).issues).toEqual([]);
  expect(server.files.text(place)).toBe("a");
});

test("a file that is being written holds up no other, and follows when it is done", async () => {
  const { server, computer } = await serverAndComputer();
  computer.write("film.bin", "begun");
  await computer.sync();
  computer.write("film.bin", "goes on");
  computer.write("b.txt", "b");
  let size = 0;
  const write = (_: number, call: string, [file]: readonly unknown[]) => {
    if (call !== "openSync" || !String(file).endsWith("film.bin")) return;
    writeFileSync(path.join(computer.workspace, "film.bin"), "x".repeat((size += 1)));
  };
  const { issues } = await atEachStep(write, () => computer.sync(), ["openSync"]);
  expect(issues).toMatchObject([{ path: "film.bin", error: /^A file is changing/ }]);
  expect(server.files.text(`${folder}/film.bin`)).toBe("begun");
  expect(server.files.text(`${folder}/b.txt`)).toBe("b");
  expect((await computer.sync()).issues).toEqual([]);
  expect(server.files.text(`${folder}/film.bin`)).toBe("x".repeat(size));
});

test("an interrupted folder move goes on under the rules that it began with", async () => {
  const rule = (path: string, mode: SyncRule["mode"]) => ({ path, mode });
  const rules = [rule("", "two-way"), rule("Away", "off")];
  const { server, computer } = await serverAndComputer({ selections: rules });
  for (const name of ["Old/a.txt", "Away/b.txt"]) computer.write(name, "a");
  await computer.sync();
  const sent = server.requests("POST /api/native/uploads").length;
  server.inject({ kind: "lost before the work", on: "PATCH /api/native/folders/move-path-v2" });
  await computer.move("Old", "New");
  await expect(computer.sync()).rejects.toThrow();
  await computer.restart([...rules, rule("Films", "off")]);
  await expect(computer.sync()).rejects.toThrow("The saved folder move needs attention.");
  await computer.restart(rules);
  await computer.move("Away", "Private"); // its rule goes along
  await computer.sync();
  expect(server.files.files()).toMatchObject([{ path: `${folder}/New/a.txt` }]);
  expect(server.requests("POST /api/native/uploads")).toHaveLength(sent);
});

test("a replaced file keeps its access rights", async () => {
  const { server, computer } = await serverAndComputer();
  computer.write("a.txt", "a");
  await computer.sync();
  const file = path.join(computer.workspace, "a.txt");
  chmodSync(file, 0o640);
  server.files.save(`${folder}/a.txt`, "b");
  await computer.sync();
  expect(computer.read("a.txt")).toBe("b");
  expect(statSync(file).mode & 0o777).toBe(0o640);
});

test("an older server gets moved files anew, and its folders once it has learnt of them", async () => {
  const { server, computer } = await serverAndComputer();
  const older = server.inject({ kind: "older server" });
  computer.write("Notes/a.txt", "a");
  expect(await computer.sync()).toMatchObject({ folderSyncSupported: false });
  await computer.move("Notes/a.txt", "Notes/b.txt");
  await computer.sync();
  expect(server.files.files().map(({ path }) => path)).toEqual([`${folder}/Notes/b.txt`]);
  await computer.move("Notes/b.txt", "Notes/B.txt");
  await expect(computer.sync()).rejects.toThrow("This case-only rename needs the updated");

  older.lift();
  computer.makeFolder("Empty");
  expect(await computer.sync()).toMatchObject({ folderSyncSupported: true });
  expect(server.files.tree(folder).map(({ path }) => path)).toEqual(
    expect.arrayContaining([`${folder}/Notes/B.txt`, `${folder}/Empty`]),
  );
});

test("the record of an older version is taken over", async () => {
  const { server, computer } = await serverAndComputer();
  computer.write("Notes/a.txt", "a");
  await computer.sync();
  computer.close();
  const { statePath } = computer.client.config;
  const { selections: _, ...state } = readSyncState(statePath)!;
  const files = state.files as Record<string, object>;
  Object.assign(files["Notes/a.txt"]!, { time: 1 });
  const { entries, ...now } = state.folderState as FolderState;
  const { version: _2, identityOnly: _3, generation: _4, ...head } = now;
  const { birthNs: _5, ...receipt } = entries.Notes!;
  const folderState = { ...head, version: 1, entries: { Notes: receipt } };
  writeSyncState(statePath, { ...state, mode: "two-way", folderState });
  rmSync(`${statePath}.log`, { force: true });

  await computer.restart();
  await computer.move("Notes", "Letters");
  await computer.sync();
  expect(computer.client.folderState).toMatchObject({ version: 2, rootId: head.rootId });
  expect(server.requests("PATCH /api/native/folders/move-path-v2")).toHaveLength(1);
  expect(server.files.text(`${folder}/Letters/a.txt`)).toBe("a");
});

/** As older states have it. */
function nameDisk(statePath: string) {
  const state = readFileSync(statePath, "utf8");
  writeFileSync(statePath, state.replace(/(?<="identity":")/g, "77:"));
}

test("a disk that has another number after a start is still known", async () => {
  const { server, computer } = await serverAndComputer();
  computer.write("Notes/a.txt", "a");
  await computer.sync();
  computer.close();
  nameDisk(computer.statePath);
  await computer.restart();
  await computer.move("Notes", "Letters");
  expect((await computer.sync()).issues).toEqual([]);
  expect(server.requests("PATCH /api/native/folders/move-path-v2")).toHaveLength(1);
  server.files.remove(`${folder}/Letters`);
  await computer.sync();
  expect(computer.contents()).toEqual({});
});

test("names that are no proper text are told of, and hold up nothing", async () => {
  const { server, computer } = await serverAndComputer();
  const place = (name: string) =>
    Buffer.concat([Buffer.from(`${computer.workspace}/`), Buffer.from(name, "latin1")]);
  mkdirSync(place("B\u00fccher"));
  writeFileSync(place("M\u00fcller.txt"), "text");
  computer.write("Old/a.txt", "a");
  await computer.sync();
  server.files.move(`${folder}/Old`, `${folder}/New`);
  const { issues } = await computer.sync();
  expect(issues.map(({ path }) => path).sort()).toEqual(["B\ufffdcher", "M\ufffdller.txt"]);
  expect(computer.read("New/a.txt")).toBe("a");
});

test("a file that may not be read is named, and isn’t taken for a deleted one", async () => {
  const { server, computer } = await serverAndComputer();
  computer.write("Letters/a.txt", "a");
  await computer.sync();
  computer.write("Letters/a.txt", "changed");
  const refuse = (_: number, call: string, [file]: readonly unknown[]) => {
    if (call === "openSync" && String(file).endsWith("a.txt")) throw systemError("EACCES");
  };
  const { issues } = await atEachStep(refuse, () => computer.sync());
  expect(issues).toMatchObject([
    {
      path: "Letters/a.txt",
      error: /^You may not open “Letters\/a.txt”. Change its access rights/,
    },
  ]);
  expect(server.files.text(`${folder}/Letters/a.txt`)).toBe("a");
});

test("a folder that may only be listed waits, and holds up nothing else", async () => {
  const { server, computer } = await serverAndComputer();
  computer.write("Letters/a.txt", "a");
  await computer.sync();
  computer.write("b.txt", "b");
  const refuse = (_: number, call: string, [file]: readonly unknown[]) => {
    if (call === "lstatSync" && String(file).endsWith("/a.txt")) throw systemError("EACCES");
  };
  const { issues } = await atEachStep(refuse, () => computer.sync());
  expect(issues).toMatchObject([
    { path: "Letters", error: /^You may not open “Letters”. Change its access rights/ },
  ]);
  expect(server.files.text(`${folder}/Letters/a.txt`)).toBe("a");
  expect(server.files.text(`${folder}/b.txt`)).toBe("b");
});

test("what happens to a file on its way to the server is told in words, or known already", async () => {
  const selections: SyncRule[] = [{ path: "", mode: "move" }];
  const { server, computer } = await serverAndComputer({ selections });
  computer.write("a.txt", "a");
  let isClosed = false;
  const on = "GET /api/native/files/:id";
  server.inject({ kind: "meanwhile", on, run: () => void (isClosed = true) });
  const refuse = (_: number, call: string, [file]: readonly unknown[]) => {
    const isFile = call === "lstatSync" && String(file).endsWith("/a.txt");
    if (isFile && isClosed) throw systemError("EACCES");
  };
  const { issues } = await atEachStep(refuse, () => computer.sync());
  expect(issues).toMatchObject([{ path: "a.txt", error: /^You may not change files/ }]);

  computer.write("b.txt", "b");
  const place = path.join(computer.workspace, "b.txt");
  server.inject({ kind: "meanwhile", on, run: () => rmSync(place, { force: true }) });
  expect((await computer.sync()).issues).toEqual([]);
});

test("a folder in which nothing may change holds up nothing else", async () => {
  const { server, computer } = await serverAndComputer();
  computer.write("Closed/a.txt", "a");
  computer.write("Old/b.txt", "b");
  await computer.sync();
  server.files.makeFolder(`${folder}/Closed/New`);
  server.files.save(`${folder}/Closed/a.txt`, "changed");
  server.files.move(`${folder}/Old`, `${folder}/New`);
  server.files.save(`${folder}/c.txt`, "c");
  const closed = ["Closed", "Old"].map((name) => path.join(computer.workspace, name));
  const refuse = (_: number, call: string, [file]: readonly unknown[]) => {
    if (call === "accessSync" && closed.includes(file as string)) throw systemError("EACCES");
  };
  const { issues } = await atEachStep(refuse, () => computer.sync());
  expect(issues.map(({ path }) => path).sort()).toEqual(["Closed", "Closed/a.txt", "Old"]);
  expect(computer.contents()).toMatchObject({
    "Closed/a.txt": "a",
    "Old/b.txt": "b",
    "c.txt": "c",
  });

  await computer.restart();
  expect((await computer.sync()).issues).toEqual([]);
  expect(computer.contents()).toMatchObject({
    "Closed/New": null,
    "Closed/a.txt": "changed",
    "New/b.txt": "b",
  });
});

test("a damaged record deletes nothing, and both sides are compared anew", async () => {
  const { server, computer } = await serverAndComputer();
  computer.write("a.txt", "a");
  await computer.sync();
  const { statePath } = computer.client.config;
  const state = { ...readSyncState(statePath), files: { "a.txt": { id: 5 } } };
  writeSyncState(statePath, state);
  rmSync(`${statePath}.log`, { force: true });
  rmSync(path.join(computer.workspace, "a.txt"));
  await computer.restart();
  expect((await computer.sync()).issues).toEqual([]);
  expect(computer.contents()).toEqual({ "a.txt": "a" });
  expect(server.files.text(`${folder}/a.txt`)).toBe("a");
});

test("a change of the network ends a transfer", async () => {
  let address = "";
  const netmask = "255.255.255.0";
  const { server, computer } = await serverAndComputer({
    localAddress: "10.9.8.7",
    interfaces: () => ({ home: [{ family: "IPv4", internal: false, address, netmask } as never] }),
  });
  server.files.save(`${folder}/a.txt`, "a long text");
  const on = "GET /api/native/files/:id";
  server.inject({ kind: "stalled body", after: 3, on });
  const cycle = expect(computer.sync()).rejects.toThrow("Network changed.");
  await expect.poll(() => server.requests(on)[0]?.sent).toBe(3);
  address = "10.9.8.1";
  await cycle;
  address = "";
  await new Promise((resolve) => setTimeout(resolve, 100)); // the way to the server is looked up again
  await computer.sync();
  expect(computer.contents()).toEqual({ "a.txt": "a long text" });
});

test("an ended cycle stops at once, and the next one needn’t read the files again", async () => {
  const { server, computer } = await serverAndComputer();
  computer.write("Notes/a.txt", "a");
  const on = "GET /api/native/files";
  server.inject({ kind: "late answer", by: 500, on });
  const cycle = computer.sync();
  await expect.poll(() => server.requests(on)).toHaveLength(1);
  computer.close();
  await expect(cycle).rejects.toThrow("Zezavav sync stopped. Local files remain saved.");
  await computer.sync();
  const hashed = computer.client.knowledge.fingerprints.get("Notes/a.txt");
  await computer.move("Notes", "Letters");
  await computer.sync();
  expect(hashed).toBeDefined();
  expect(computer.client.knowledge.fingerprints.get("Letters/a.txt")).toBe(hashed);
});

test("while the server has no list, no scan goes on beside the next one", async () => {
  const { server, computer } = await serverAndComputer();
  await computer.sync();
  writeFileSync(path.join(computer.workspace, "film.bin"), Buffer.alloc(32 * 1024 * 1024));
  const noted = vi.spyOn(computer.client.knowledge.fingerprints, "set");
  server.inject({ kind: "status", status: 503, on: "GET /api/native/files", times: 3 });
  for (let cycle = 0; cycle < 3; cycle += 1) await expect(computer.sync()).rejects.toThrow();
  await computer.sync();
  const timesHashed = new Set(noted.mock.calls.map(([, file]) => file)).size;
  expect(timesHashed).toBe(1);
});

test("a folder that the server spells unlike its rule is told, though nothing is in it", async () => {
  const { server, computer } = await serverAndComputer({
    selections: [
      { path: "", mode: "off" },
      { path: "Projects/Alpha", mode: "two-way" },
    ],
  });
  server.files.makeFolder(`${folder}/projects`);
  computer.makeFolder("Projects/Alpha");
  computer.write("Projects/Alpha/a.txt", "a");
  const { issues } = await computer.sync();
  expect(issues).toMatchObject([
    { path: "projects", error: /^There is a sync rule for “Projects\/Alpha”/ },
  ]);
  expect(server.files.files()).toEqual([]);
});

/** What takes a file from one place to another. */
const moves = ["linkSync", "mkdirSync", "renameSync", "rmSync", "rmdirSync"] as const;

test("killed at any step, sync finds every file whole and goes on", async () => {
  vi.spyOn(console, "error").mockImplementation(() => {}); // the file actions tell of it, too
  const server = await serverForTest();
  let remoteFolder = "";
  async function prepared(step: number) {
    remoteFolder = `Step ${step}`;
    const computer = new Computer(server, scratchFolder(), { remoteFolder });
    for (const place of ["a.txt", "b.txt", "Old/c.txt"]) computer.write(place, `first ${place}`);
    await computer.sync();
    server.files.save(`${remoteFolder}/a.txt`, "second a.txt");
    server.files.remove(`${remoteFolder}/b.txt`);
    server.files.move(`${remoteFolder}/Old`, `${remoteFolder}/New`);
    await computer.move("Old/c.txt", "c.txt");
    computer.write("d.txt", "first d.txt");
    return computer;
  }
  const sample = await prepared(0);
  const steps = await countSteps(() => sample.sync(), moves);
  for (let step = 1; step <= steps; step += 1) {
    const computer = await prepared(step);
    await atEachStep(failing(step, "EIO", true), () => computer.sync().catch(() => {}), moves);
    await computer.restart();
    await computer.sync();
    await computer.sync();
    expect(computer.contents(), `killed at step ${step}`).toEqual(sample.contents());
    const texts = computer.texts();
    for (const place of ["a.txt", "b.txt", "Old/c.txt"]) expect(texts).toContain(`first ${place}`);
    computer.close();
  }
});
