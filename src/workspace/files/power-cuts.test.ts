// The process dies at every step of every file action. The next start finds each file whole
// in one place, with its versions, and the next action works.

import { cpSync, mkdirSync, rmSync } from "node:fs";
import path from "node:path";
import { expect, test, vi } from "vitest";
import type { WorkspaceActionRequest } from "../../core/model/workspace-files";
import { atEachStep, failing, skipSyncing } from "../../core/files/testing/file-faults";
import { scratchFolder } from "../../core/files/testing/scratch-folder";
import { killedAtLine } from "../helpers/testing/killed-helper";
import { moveWorkspaceEntry, type MoveEntry } from "../helpers/move-entry";
import { moveInProcess } from "./testing/move-in-process";
import { keptTexts, noted, workFolder } from "./testing/work-folder";

skipSyncing();
vi.spyOn(console, "error").mockImplementation(() => {}); // a dead process has nothing to say

/** Between these steps, only the content of files that nobody reads yet changes. */
const steps = ["mkdirSync", "openSync", "renameSync", "rmdirSync"] as const;

const stateKey = `sync-${"0".repeat(24)}.json`;

/**
 * Gives the same workspace as often as it is asked for: a project with versions. One of its
 * letters was moved out of it, and left its versions there.
 */
async function projects() {
  const [folder, copy] = [path.join(scratchFolder(), "used"), path.join(scratchFolder(), "copy")];
  const work = workFolder(folder);
  await work.save("Documents/Project/plan.txt", "plan 1", "plan 2", "plan 3");
  await work.save("Documents/Project/Notes/idea.txt", "idea 1", "idea 2");
  await work.save("Documents/Project/letter.txt", "letter 1", "letter 2");
  await work.save("Documents/old.txt", "old 1", "old 2");
  mkdirSync(path.join(work.workspace, "Archive"));
  await work
    .start({ move: moveInProcess })
    .perform("move", "Documents/Project/letter.txt", { folder: "Archive" });
  // Where the next file of this name will be, versions of an earlier one lie.
  await work.save("Archive/restored.txt", "gone 1", "gone 2");
  rmSync(path.join(work.workspace, "Archive/restored.txt"));
  cpSync(folder, copy, { recursive: true, preserveTimestamps: true });

  return async () => {
    rmSync(folder, { recursive: true });
    cpSync(copy, folder, { recursive: true, preserveTimestamps: true });
    const { actions, perform } = work.start({ move: moveInProcess });
    await perform("trash", "Documents/old.txt");
    const [{ id: trashId }] = (await actions.trash()).items;
    return { ...work, trashId };
  };
}

/** A process that is dead, or a disk that fails once. */
const faults = {
  "power cut": (at: number) => failing(at, "killed", true),
  "disk error": (at: number) => failing(at, "EIO"),
};

type Action = [
  fault: keyof typeof faults,
  kind: WorkspaceActionRequest["kind"],
  source?: string,
  more?: Partial<WorkspaceActionRequest>,
];

const project2026 = { folder: "Archive", name: "2026" };

test.each<Action>([
  ["power cut", "rename", "Documents/Project/plan.txt", { name: "Plan.txt" }],
  ["power cut", "move", "Documents/Project", project2026],
  ["disk error", "move", "Documents/Project", project2026],
  ["power cut", "trash", "Documents/Project"],
  ["power cut", "restore", undefined, { folder: "Archive", name: "restored.txt" }],
  ["power cut", "copy", "Documents/Project", { folder: "Archive" }],
  ["power cut", "mkdir", undefined, { folder: "Archive", name: "New" }],
])("%s at any step: %s %s", async (fault, kind, source, more) => {
  const project = await projects();
  let last = 0;
  for (let at = 0; at <= last; at += 1) {
    const { start, store, trashId, visible } = await project();
    const before = keptTexts(store);
    const { changes: told, remember } = noted(stateKey);
    const first = start({ move: moveInProcess, remember });
    const act = () => first.perform(kind, source, { ...more, trashId });
    const count = (step: number) => void (last = step);
    // The first round is for counting alone.
    await atEachStep(at === 0 ? count : faults[fault](at), act, steps).catch(() => {});

    const next = start({ move: moveInProcess, remember });
    const place = `step ${at}`;
    expect(await next.recover(), place).toEqual([]);
    expect(await next.actions.needsRecovery(stateKey)).toBe(false);
    const after = keptTexts(next.store);
    if (kind === "copy") expect(after, place).toEqual(expect.arrayContaining(before));
    else expect(after, place).toEqual(before);
    expect((await next.actions.trash()).issues, place).toEqual([]);
    // Sync hears exactly of what has moved.
    const hasMoved = !source || !visible().includes(source);
    if (kind !== "copy" && source) expect(new Set(told.map(({ id }) => id)).size).toBe(+hasMoved);
    await next.perform("mkdir", undefined, { name: "Next" });
  }
});

test.each([
  ["a folder", "Documents/Project", false],
  ["a file, on a disk that would replace another", "Documents/Project/plan.txt", true],
])("a move helper that dies at any line: %s", async (_, source, isPlainDisk) => {
  const name = path.basename(source);
  const project = await projects();
  const outcomes = new Set<string>();
  for (let line = 60; !outcomes.has("done"); line += 1) {
    const { start, store, visible } = await project();
    const before = keptTexts(store);
    const move: MoveEntry = (workspace, source, destination, options) =>
      moveWorkspaceEntry(workspace, source, destination, {
        ...options,
        executeFile: killedAtLine(line, { isPlainDisk }),
      });
    const action = start({ move }).perform("move", source, { folder: "Archive" });
    const outcome = await action.then(
      () => "done",
      (error: { code: string }) => error.code,
    );
    const next = start();
    expect(await next.recover(), `line ${line}`).toEqual([]);
    expect(keptTexts(next.store), `line ${line}`).toEqual(before);
    outcomes.add(outcome).add(visible().find((each) => path.basename(each) === name)!);
    await next.perform("mkdir", undefined, { name: "Next" });
  }
  expect(outcomes).toContain("WORKSPACE_MOVE_RECOVERY");
  expect(outcomes).toContain(source);
  expect(outcomes).toContain(`Archive/${name}`);
});
