// Large folders of the workspace: listing and moving them, and a Trash that is full. The
// comparisons are what other programs take for a single look at the same files.

import { lstatSync, mkdirSync, writeFileSync } from "node:fs";
import path from "node:path";
import type { WorkspaceActionRequest } from "../../src/core/model/workspace-files";
import type { Remember } from "../../src/core/services/workspace";
import { DocumentStore } from "../../src/core/store/document-store";
import { fakeFormats } from "../../src/core/store/testing/fake-formats";
import { scratchFolder } from "../../src/testing/open-application";
import { WorkspaceFiles } from "../../src/workspace/catalog/workspace-files";
import { workspaceSelection } from "../../src/workspace/entry-identity";
import { moveInProcess } from "../../src/workspace/files/testing/move-in-process";
import { WorkspaceActions } from "../../src/workspace/files/workspace-actions";
import type { MoveEntry } from "../../src/workspace/helpers/move-entry";
import { commandTime, milliseconds, printFigure, timed } from "./lib/figures";
import { amount } from "../lib/trial";

measureListing();
await measureMove();
await measureTrash();

function measureListing() {
  const workspace = scratchFolder();
  for (let number = 0; number < amount(200_000, 1_000); number += 1)
    writeFileSync(path.join(workspace, `Report ${number} of the year.txt`), "");
  const script = `import os; sorted(entry.name for entry in os.scandir(${JSON.stringify(workspace)}))`;
  const comparison = commandTime("/usr/bin/python3", ["-c", script]);
  const files = () => new WorkspaceFiles(workspace);
  printFigure("first page of 200,000 entries, beside Python’s scandir and sort", {
    time: milliseconds((files) => files.list({}), files, 5),
    comparison,
    mark: 10,
  });
  const open = files();
  const { next: cursor } = open.list({});
  printFigure("a later page", {
    time: milliseconds(
      () => open.list({ cursor }),
      () => {},
      5,
    ),
    comparison,
    mark: 4,
  });
}

async function measureMove() {
  const { workspace, perform } = actionsIn(scratchFolder());
  makeFiles(path.join(workspace, "Project 0"), amount(50_000));
  const comparison = commandTime("find", [workspace, "-printf", "%p %i %m %s %T@ %C@\\n"]);
  let moves = 0;
  const rename = () =>
    perform({ kind: "rename", source: `Project ${moves}`, name: `Project ${(moves += 1)}` });
  printFigure("move a folder of 50,000 files, beside find with every status", {
    ...(await timed(rename, 5)),
    comparison,
    mark: 10,
  });
}

async function measureTrash() {
  const folder = scratchFolder();
  const { workspace, perform } = actionsIn(folder, moveInProcess); // which is faster
  makeFiles(path.join(workspace, "Large"), amount(100_000));
  await perform({ kind: "trash", source: "Large" });
  for (let item = 1; item < amount(2_000); item += 1) {
    writeFileSync(path.join(workspace, `${item}.txt`), "");
    await perform({ kind: "trash", source: `${item}.txt` });
  }
  const [empty, full] = [actionsIn(scratchFolder()), actionsIn(folder)];
  const renaming = ({ workspace, perform }: typeof full) => {
    let renames = 0;
    writeFileSync(path.join(workspace, "0.txt"), "");
    return () =>
      perform({ kind: "rename", source: `${renames}.txt`, name: `${(renames += 1)}.txt` });
  };
  const { time: comparison } = await timed(renaming(empty), 21);
  printFigure("a file action with 2,000 items in the Trash, beside an empty one", {
    ...(await timed(renaming(full), 21)),
    comparison,
    mark: 1.5,
  });
}

/** The file actions of a paired computer. */
function actionsIn(folder: string, move?: MoveEntry) {
  const workspace = path.join(folder, "workspace");
  const store = new DocumentStore(path.join(folder, "data"), workspace, fakeFormats);
  const remember: Remember = Object.assign(() => {}, {
    stateKey: `sync-${"0".repeat(24)}.json`,
    assertFollows: () => {},
    copyRules: () => () => {},
    moveRules: () => {},
  });
  const actions = new WorkspaceActions(store, {
    coordinate: async (operation) => operation(() => {}, remember),
    ...(move && { move }),
  });
  const perform = (request: WorkspaceActionRequest) => {
    const status = lstatSync(path.join(workspace, request.source!), { bigint: true });
    return actions.perform({ ...request, selection: workspaceSelection(status) });
  };
  return { workspace, perform };
}

function makeFiles(folder: string, count: number) {
  for (let number = 0; number < count; number += 1) {
    const place = path.join(folder, `Part ${Math.floor(number / 100)}`);
    if (number % 100 === 0) mkdirSync(place, { recursive: true });
    writeFileSync(path.join(place, `Page ${number}.txt`), "");
  }
}
