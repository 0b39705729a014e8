import { mkdirSync, readFileSync, symlinkSync, writeFileSync } from "node:fs";
import path from "node:path";
import { expect, test, vi } from "vitest";
import type { Task } from "../model/task";
import type { WorkspaceMutation } from "../services/workspace";
import { fake, testZezavav } from "../testing/test-zezavav";

function taskList() {
  const parts = testZezavav();
  const file = path.join(parts.store.workspace, "Tasks", "Tasks.json");
  const stored = (): Task[] => JSON.parse(readFileSync(file, "utf8"));
  return { ...parts, file, stored };
}

test("a task is written, edited in its place, archived and brought back", async () => {
  const { run, stored } = taskList();
  const [first] = await run("taskSave", { title: `  ${"a".repeat(400)}` });
  expect(first).toMatchObject({ title: "a".repeat(300), done: false, revision: 1 });
  await run("taskSave", { title: "Second" });
  const { id } = first;
  expect(await run("taskSave", { id, revision: 1, done: true })).toMatchObject([
    { id, title: first.title, done: true, revision: 2 },
    { title: "Second" },
  ]);
  expect(await run("taskArchive", { id, revision: 2 })).toHaveLength(1);
  expect(stored()).toHaveLength(2);
  expect(await run("taskSave", { id, revision: 3 })).toHaveLength(2);
});

test("an edit of an older state, or without a title, changes nothing", async () => {
  const { run, stored } = taskList();
  const [{ id }] = await run("taskSave", { title: "First" });
  const before = stored();
  await expect(run("taskSave", { id, revision: 0, title: "Late" })).rejects.toThrow(
    "This task changed. Reload tasks before editing.",
  );
  await expect(run("taskSave", { title: " " })).rejects.toThrow("Enter a task title.");
  expect(stored()).toEqual(before);
});

test("a list never grows beyond what can be read again", async () => {
  const { file, run } = taskList();
  const task = { title: "字".repeat(300), done: false, archived: false, revision: 1, updated: 0 };
  const tasks = Array.from({ length: 4_200 }, (_, index) => ({ id: `${index}`, ...task }));
  writeFileSync(file, JSON.stringify(tasks));
  const before = readFileSync(file);
  const refusal = await run("taskSave", { title: task.title }).catch(
    (error: Error) => error.message,
  );
  expect(refusal.slice(0, 30)).toBe("This task list is full.");
  expect(readFileSync(file).equals(before)).toBe(true);
});

test.each(["[{", "{}", '[{"title":"First"},null]'])(
  "a damaged list is refused and stays as it is: %s",
  async (content) => {
    const { file, run } = taskList();
    writeFileSync(file, content);
    await expect(run("tasks", {})).rejects.toThrow("Task file could not be read.");
    await expect(run("taskSave", { title: "New" })).rejects.toThrow("Task file could not be read.");
    expect(readFileSync(file, "utf8")).toBe(content);
  },
);

test("a new task never takes the place of one that another program wrote without an id", async () => {
  const { file, run } = taskList();
  writeFileSync(file, '[{"title":"First"}]');
  expect(await run("taskSave", { title: "Second" })).toMatchObject([
    { title: "First" },
    { title: "Second" },
  ]);
});

test("folders come first, and neither links nor private files are listed", async () => {
  const { run, store } = testZezavav();
  const folder = path.join(store.workspace, "Documents");
  for (const name of ["b.txt", "a.txt", ".tamwick-note"])
    writeFileSync(path.join(folder, name), "1");
  mkdirSync(path.join(folder, "Z"));
  symlinkSync("/etc", path.join(folder, "link"));
  expect(await run("files", { path: "Documents" })).toEqual([
    { name: "Z", path: "Documents/Z", directory: true, size: 0 },
    { name: "a.txt", path: "Documents/a.txt", directory: false, size: 1 },
    { name: "b.txt", path: "Documents/b.txt", directory: false, size: 1 },
  ]);
});

/** A connection, and file actions with a journal that may need recovery. */
function connected({ needsRecovery }: { needsRecovery: boolean }) {
  const pair = vi.fn();
  const recover = vi.fn(async () => ["unsettled"]);
  const connection = {
    pair,
    view: () => ({ status: { state: "syncing" } }),
    questions: () => [],
    syncNow: () => ({ scheduled: false }),
    withWorkspaceMutation: (operation: WorkspaceMutation<unknown>) =>
      operation(
        () => {},
        Object.assign(() => {}, {
          stateKey: null,
          assertFollows: () => {},
          copyRules: () => () => {},
          moveRules: () => {},
        }),
      ),
  };
  const workspaceActions = {
    recover,
    needsRecovery: () => needsRecovery,
    trash: () => ({ items: [], issues: ["unsettled"] }),
  };
  const organizer = { context: () => ({ key: "local" }), unsentWork: async () => [] };
  const parts = testZezavav({
    services: {
      connection: fake(connection as object),
      organizer: fake(organizer as object),
      workspaceActions: fake(workspaceActions),
    },
  });
  return { ...parts, pair, recover };
}

test("sync and the Trash interrupt a running sync only when there is something to recover", async () => {
  const settled = connected({ needsRecovery: false });
  expect(await settled.run("sync", {})).toEqual({ scheduled: false });
  expect((await settled.run("workspaceTrash", {})).issues).toEqual(["unsettled"]);
  expect(settled.recover).not.toHaveBeenCalled();

  const unsettled = connected({ needsRecovery: true });
  unsettled.recover.mockRejectedValueOnce(new Error("The local workspace changed."));
  expect(await unsettled.run("sync", {})).toEqual({ scheduled: true });
  expect((await unsettled.run("workspaceTrash", {})).issues).toEqual(["unsettled"]);
  expect(unsettled.recover).toHaveBeenCalledTimes(2);
});

test("nothing is paired while secrets can't be sealed", async () => {
  const { pair, recover, run, shell } = connected({ needsRecovery: true });
  shell.credentialsAreUnlocked = false;
  await expect(run("pair", { code: "1234" })).rejects.toThrow(/credential store before pairing/);
  expect(pair).not.toHaveBeenCalled();

  shell.credentialsAreUnlocked = true;
  await run("pair", { code: "1234" });
  expect(pair).toHaveBeenCalledWith("1234", "Tamwick Zezavav");
  expect(recover).toHaveBeenCalledOnce();
});

test("what an earlier pairing left unsent comes back only to who says that it is his", async () => {
  const [ada, ben] = [vi.fn(), vi.fn()];
  const unsentWork = async () => [ada, ben].map((takeOver) => ({ lastUsed: 0, takeOver }));
  const { run, shell } = testZezavav({
    services: {
      connection: fake({ view: () => ({}), pair: vi.fn() } as object),
      organizer: fake({ unsentWork }),
    },
  });
  shell.answerDialog("ask", 1);
  shell.answerDialog("ask", 0);
  await run("pair", { code: "1234" });
  expect([ada.mock.calls.length, ben.mock.calls.length]).toEqual([0, 1]);
});
