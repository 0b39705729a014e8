import {
  lstatSync,
  mkdirSync,
  readFileSync,
  readdirSync,
  rmSync,
  symlinkSync,
  truncateSync,
  writeFileSync,
} from "node:fs";
import path from "node:path";
import { expect, test } from "vitest";
import { atEachStep, skipSyncing, systemError } from "../../core/files/testing/file-faults";
import { scratchFolder } from "../../core/files/testing/scratch-folder";
import type { WorkspaceActionRequest } from "../../core/model/workspace-files";
import { readVersionEntries } from "../../core/store/version-history";
import { entryIdentity } from "../entry-identity";
import { moveInProcess } from "./testing/move-in-process";
import { keptTexts, noted, workFolder } from "./testing/work-folder";

skipSyncing();

const stateKey = `sync-${"a".repeat(24)}.json`;
const check = () => {};

/** Files by their paths, each with its name as content. */
function filesIn(...files: string[]) {
  const work = workFolder();
  const { at } = work;
  for (const file of files) {
    mkdirSync(path.dirname(at(file)), { recursive: true });
    writeFileSync(at(file), path.basename(file));
  }
  return work;
}

test("each action does what it says", async () => {
  const { start, visible, at } = filesIn("report.txt", "Plans/Deep/a.txt", "Plans/b.txt");
  const { perform, actions } = start();
  await perform("rename", "report.txt", { name: "Report.txt" });
  await perform("copy", "Plans", { name: "Copies" });
  await perform("mkdir", undefined, { folder: "Copies", name: "New" });
  await perform("move", "Plans/Deep", { folder: "Copies/New" });
  expect(await perform("trash", "Plans")).toMatchObject({ path: null, trashed: true });
  const names = ["Copies", "Copies/Deep", "Copies/Deep/a.txt", "Copies/New", "Copies/New/Deep"];
  const shown = [...names, "Copies/New/Deep/a.txt", "Copies/b.txt", "Report.txt"];
  const own = ["Documents", "Spreadsheets", "Tasks"];
  expect(visible()).toEqual([...shown, ...own].sort());
  expect(readFileSync(at("Copies/Deep/a.txt"), "utf8")).toBe("a.txt");

  const [item] = (await actions.trash()).items;
  expect(item).toMatchObject({ name: "Plans", original: "Plans", directory: true });
  await perform("restore", undefined, { trashId: item!.id, folder: "Documents" });
  expect(visible()).toContain("Documents/Plans/b.txt");
  expect((await actions.trash()).items).toEqual([]);
  await expect(perform("restore", undefined, { trashId: item!.id })).rejects.toThrow(
    "This Trash item has already been restored or changed.",
  );
  // Nothing hidden is left behind.
  expect(readdirSync(at(".")).filter((name) => name.startsWith("."))).toEqual([]);
});

test("an earlier version is copied to a file of its own", async () => {
  const { at, save, start } = workFolder();
  await save("a.txt", "earlier", "now");
  const { store, perform } = start({ move: moveInProcess });
  const { id: version, previous } = readVersionEntries(store, at("a.txt"))[0]!;
  await perform("copy", "a.txt", { name: "b.txt", version });
  const texts = ["a.txt", "b.txt"].map((file) => readFileSync(at(file), "utf8"));
  expect(texts).toEqual(["now", "earlier"]);
  const other = { name: "c.txt", version: crypto.randomUUID() };
  await expect(perform("copy", "a.txt", other)).rejects.toThrow("version is unavailable.");
  writeFileSync(previous, "EARLIER");
  const damaged = perform("copy", "a.txt", { name: "c.txt", version });
  await expect(damaged).rejects.toThrow("This earlier version changed.");
});

type Refusal = [
  what: string,
  kind: WorkspaceActionRequest["kind"],
  source: string | undefined,
  more: Partial<WorkspaceActionRequest>,
  message: string,
];

test.each<Refusal>([
  ["its own name", "rename", "a.txt", { name: "a.txt" }, "That name already exists."],
  ["a name in other letters", "move", "a.txt", { folder: "Folder" }, "That name already exists."],
  ["a path as a name", "rename", "a.txt", { name: "b/a.txt" }, "and one filename."],
  ["a reserved name", "mkdir", undefined, { name: "con" }, "Unsafe or unsupported file name: con"],
  ["a space that nobody sees", "rename", "a.txt", { name: "b " }, "unsupported file name: b "],
  [
    "a folder that isn't there",
    "copy",
    "a.txt",
    { folder: "No" },
    "Choose an existing destination",
  ],
  [
    "a place in itself",
    "move",
    "Folder",
    { folder: "Folder/Below" },
    "outside the selected folder",
  ],
  ["a copy in itself", "copy", "Folder", { folder: "Folder/Below" }, "Choose a copy destination"],
  ["a library folder", "trash", "Documents", {}, "Keep the Tamwick library folders in place."],
  ["an older selection", "trash", "a.txt", { selection: "0" }, "The selected file changed."],
  ["a link below", "move", "Linked", { folder: "Folder" }, "links or unsupported entries"],
  ["a name that no system takes", "copy", "Odd", { name: "b" }, "unsupported file name: Odd/dot."],
  ["another kind", "burn" as "copy", "a.txt", {}, "Choose a supported local file operation."],
])("%s is refused, and nothing changes", async (_, kind, source, more, message) => {
  const files = filesIn("a.txt", "Folder/A.TXT", "Folder/Below/b.txt", "Linked/c.txt", "Odd/dot.");
  symlinkSync(scratchFolder(), files.at("Linked/link"));
  const before = files.visible();
  const { perform } = files.start({ move: moveInProcess });
  await expect(perform(kind, source, more)).rejects.toThrow(message);
  expect(files.visible()).toEqual(before);
  expect(readdirSync(files.workspace).filter((name) => name.startsWith("."))).toEqual([]);
});

test("paths that would grow too long for any other action are refused", async () => {
  const folders = Array.from({ length: 4 }, () => "f".repeat(195)).join("/");
  const { at, start } = filesIn(`Deep/${folders}/a.txt`, `${"g".repeat(150)}/b.txt`);
  const { perform, actions } = start({ move: moveInProcess });
  const move = perform("move", "Deep", { folder: "g".repeat(150) });
  await expect(move).rejects.toThrow("Unsafe or unsupported file name");
  // The Trash takes them all, and gives them back.
  await perform("rename", "Deep", { name: "D".repeat(80) });
  await perform("trash", "D".repeat(80));
  const [{ id: trashId }] = (await actions.trash()).items;
  await perform("restore", undefined, { trashId });
  expect(readFileSync(at(`${"D".repeat(80)}/${folders}/a.txt`), "utf8")).toBe("a.txt");
});

test("an open file stays in its place, also where the workspace is reached by a link", async () => {
  const { folder, workspace, start } = filesIn("Letters/a.txt");
  const linked = path.join(folder, "linked");
  symlinkSync(workspace, linked);
  const { store, perform } = start({ move: moveInProcess, workspace: linked });
  const { id } = await store.open(path.join(linked, "Letters/a.txt"));
  await expect(perform("trash", "Letters")).rejects.toThrow("Close the affected document tabs");
  store.close(id);
  await perform("trash", "Letters");
});

test("sync hears of each change once, and only under its own pairing", async () => {
  const { start } = filesIn("Plans/a.txt", "b.txt");
  const first = noted(stateKey);
  const { perform, actions } = start({ move: moveInProcess, remember: first.remember });
  await perform("move", "Plans", { folder: "Documents" });
  await perform("trash", "b.txt");
  const [{ id: trashId }] = (await actions.trash()).items;
  await perform("restore", undefined, { trashId, name: "c.txt" });
  await perform("copy", "c.txt", { name: "d.txt" });
  expect(first.changes).toMatchObject([
    { kind: "move", source: "Plans", destination: "Documents/Plans", files: ["Plans/a.txt"] },
    { kind: "trash", source: "b.txt", destination: null, files: ["b.txt"] },
    { kind: "restore", source: "b.txt", destination: "c.txt", files: ["b.txt"] },
  ]);

  // The power goes before sync has heard of a move, and then another server is paired.
  const dying = Object.assign(
    () => {
      throw new Error("killed");
    },
    { stateKey, assertFollows: () => {}, copyRules: () => () => {}, moveRules: () => {} },
  );
  await expect(
    start({ move: moveInProcess, remember: dying }).perform("trash", "d.txt"),
  ).rejects.toThrow();
  const other = noted(`sync-${"b".repeat(24)}.json`);
  expect(await start({ remember: other.remember }).recover()).toEqual([]);
  expect(other.changes).toEqual([]);
  const again = noted(stateKey);
  expect(await start({ remember: again.remember }).recover()).toEqual([]);
  expect(again.changes).toMatchObject([{ kind: "trash", source: "d.txt" }]);
});

test("what sync could not follow is refused before anything moves", async () => {
  const { start, visible } = filesIn("Plans/a.txt");
  const { remember } = noted();
  remember.assertFollows = ({ source }) => {
    throw new Error(`Rules for ${source} would stay behind.`);
  };
  const before = visible();
  const { perform, actions } = start({ remember });
  await expect(perform("trash", "Plans")).rejects.toThrow("Rules for Plans would stay behind.");
  expect(visible()).toEqual(before);
  expect(await actions.needsRecovery(null)).toBe(false);
});

test("nothing leaves its place before its sync rules hold at the new one", async () => {
  const { start, visible } = filesIn("Private/a.txt");
  const { remember } = noted();
  remember.copyRules = () => {
    throw systemError("ENOSPC");
  };
  const renamed = start({ remember }).perform("rename", "Private", { name: "Diary" });
  await expect(renamed).rejects.toThrow("The disk is full. Your files are preserved.");
  expect(visible()).toContain("Private/a.txt");
});

test("the Trash stops no action, however full it is, and whatever is missing in it", async () => {
  const { folder, start, workspace } = filesIn("a.txt", "b.txt", "c.txt");
  const { actions, perform } = start({ move: moveInProcess });
  const { id: missing } = await perform("trash", "a.txt");
  await perform("trash", "b.txt");
  rmSync(path.join(workspace, `.tamwick-fileop-${missing}`), { recursive: true });

  const journal = path.join(folder, "data/file-operations");
  const record = readFileSync(path.join(journal, `${missing}.json`), "utf8");
  for (let count = 0; count < 10_001; count += 1) {
    const id = crypto.randomUUID();
    writeFileSync(path.join(journal, `${id}.json`), record.replaceAll(missing, id));
  }
  expect(await actions.needsRecovery(null)).toBe(false);
  await perform("trash", "c.txt");
  const { items, issues } = await actions.trash();
  expect(items).toHaveLength(2);
  expect(issues).toEqual([]);
});

test("a full disk is told as such, until there is room", async () => {
  const { perform } = filesIn("a.txt", "b.txt").start({ move: moveInProcess });
  let records = 0;
  const fillDisk = (_: number, call: string) => {
    const isFull = records > 0; // there is only room to note what was begun
    if (call === "sync") records += 1;
    if (isFull && /^(write|sync)$/.test(call)) throw systemError("ENOSPC");
  };
  await atEachStep(fillDisk, async () => {
    const isTold = "The disk is full. Your files are preserved.";
    await expect(perform("copy", "a.txt", { name: "c.txt" })).rejects.toThrow(isTold);
    await expect(perform("rename", "b.txt", { name: "d.txt" })).rejects.toThrow(isTold);
  });
  await perform("rename", "b.txt", { name: "d.txt" });
});

test("an action that can't even be noted leaves nothing behind", async () => {
  const { start, workspace } = filesIn("a.txt", "Plans/b.txt");
  const { perform } = start({ move: moveInProcess });
  const before = readdirSync(workspace);
  const fillDisk = (_: number, call: string) => {
    if (/^(write|sync)$/.test(call)) throw systemError("ENOSPC");
  };
  await atEachStep(fillDisk, async () => {
    for (const action of [
      () => perform("copy", "a.txt", { name: "c.txt" }),
      () => perform("copy", "Plans", { name: "Copies" }),
      () => perform("mkdir", undefined, { name: "New" }),
      () => perform("trash", "a.txt"),
    ])
      await expect(action()).rejects.toThrow("The disk is full. Your files are preserved.");
  });
  expect(readdirSync(workspace)).toEqual(before);
});

test("a copy for which there is no room is not begun", async () => {
  const { start, at } = filesIn("Films/Regatta.mp4");
  truncateSync(at("Films/Regatta.mp4"), 2 ** 43); // 8 TiB, which take up none by themselves
  const { perform, actions } = start();
  const refuse = (_: number, call: string) => {
    if (call === "open") throw new Error("The copy was begun.");
  };
  const copy = () => perform("copy", "Films", { name: "Copies" });
  await expect(atEachStep(refuse, copy)).rejects.toThrow("The disk has no room for this copy.");
  expect((await actions.trash()).items).toEqual([]);
});

test("a file that may not be read is named where it can’t be copied", async () => {
  const { start } = filesIn("Plans/secret.txt");
  const refuse = (_: number, call: string, [file]: readonly unknown[]) => {
    if (call === "open" && String(file).endsWith("secret.txt")) throw systemError("EACCES");
  };
  const copy = () => start().perform("copy", "Plans", { name: "Copies" });
  await expect(atEachStep(refuse, copy)).rejects.toThrow("You may not open “secret.txt”.");
});

test("where nothing may change, that is told before anything is copied", async () => {
  const { start, at } = filesIn("a.txt", "Closed/b.txt");
  const { perform, actions } = start();
  const refuse = (_: number, call: string, [file]: readonly unknown[]) => {
    if (call === "accessSync" && file === at("Closed")) throw systemError("EACCES");
  };
  await atEachStep(refuse, async () => {
    for (const action of [
      () => perform("copy", "a.txt", { folder: "Closed" }),
      () => perform("mkdir", undefined, { folder: "Closed", name: "New" }),
      () => perform("trash", "Closed/b.txt"),
      () => perform("rename", "Closed", { name: "Open" }),
    ])
      await expect(action()).rejects.toThrow("You may not change files in this folder.");
  });
  expect((await actions.trash()).items).toEqual([]);
});

test("a new folder that can’t be made leaves nothing in the Trash", async () => {
  const move = () => Promise.reject(new Error("The move was stopped."));
  const { actions, perform } = workFolder().start({ move });
  await expect(perform("mkdir", undefined, { name: "New" })).rejects.toThrow("was stopped");
  expect((await actions.trash()).items).toEqual([]);
});

test("changes of the server are made once, and only an empty folder goes", async () => {
  const { at, save, start, store, visible } = workFolder();
  await save("Letters/a.txt", "a 1", "a 2");
  const { actions, perform } = start({ move: moveInProcess });
  await actions.adoptRemoteDirectory("Archive", check);
  await actions.adoptRemoteCaseDirectory("Letters", "letters", check);
  expect(await actions.adoptRemoteCaseDirectory("Letters", "letters", check)).toEqual({
    path: "letters",
    recovered: true,
  });
  await actions.adoptRemoteCasePath("letters/a.txt", "letters/A.txt", check);
  await expect(actions.adoptRemoteDirectoryMove("letters", "Letters/b", check)).rejects.toThrow(
    "Choose a folder destination outside its source.",
  );
  await actions.adoptRemoteDirectoryMove("letters", "Archive/Letters", check);
  const letters = () => entryIdentity(lstatSync(at("Archive/Letters"), { bigint: true }));
  const retire = () => actions.retireRemoteDirectory("Archive/Letters", letters(), check);
  await expect(retire()).rejects.toThrow("The local folder changed. It was preserved.");

  // The file's earlier version stays beside its old place. A save under way is something else.
  await perform("move", "Archive/Letters/A.txt");
  const underWay = at(`Archive/Letters/.tamwick-save-${crypto.randomUUID()}-abcdef`);
  mkdirSync(underWay);
  await expect(retire()).rejects.toThrow("The local folder changed. It was preserved.");
  rmSync(underWay, { recursive: true });
  await retire();
  expect(visible()).toContain("A.txt");
  expect(visible()).not.toContain("Archive/Letters");
  expect(keptTexts(store)).toEqual(["a 2 < a 1"]);
});
