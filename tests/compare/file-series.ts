// File actions with the real helper, while another program saves, moves, removes or replaces the
// same entry at a random moment, or puts a link in the place of a hidden folder, and the helper is
// killed at any line now and then. Whoever comes first, the next action works, nothing is left to
// settle, no file has come where the link leads, and every text that nobody removed is in a file or
// in the Trash.
// `SERIES=17 npm run compare -- file-series` plays one of them.

import {
  existsSync,
  lstatSync,
  mkdirSync,
  mkdtempSync,
  readFileSync,
  readdirSync,
  realpathSync,
  renameSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from "node:fs";
import { tmpdir } from "node:os";
import path from "node:path";
import { setTimeout as after } from "node:timers/promises";
import type { WorkspaceActionRequest } from "../../src/core/model/workspace-files";
import { randomNumbers } from "../../src/testing/random-numbers";
import { workspaceSelection } from "../../src/workspace/entry-identity";
import { moveWorkspaceEntry } from "../../src/workspace/helpers/move-entry";
import { executeRetirement } from "../../src/workspace/helpers/run-helper";
import { killedAtLine } from "../../src/workspace/helpers/testing/killed-helper";
import { WorkspaceActions } from "../../src/workspace/files/workspace-actions";
import { amount } from "../lib/trial";

const slowestMeddling = 90; // ms

const chosen = process.env.SERIES;
const first = Number(chosen ?? 1);
const count = Number(process.env.COUNT ?? (chosen ? 1 : amount(400)));

let failed = 0;
for (let seed = first; seed < first + count; seed += 1) {
  const disk = realpathSync(mkdtempSync(path.join(tmpdir(), "tamwick-files-")));
  try {
    await playSeries(disk, seed);
  } catch (error) {
    console.log(`Series ${seed}: ${(error as Error).message}`);
    failed += 1;
  } finally {
    rmSync(disk, { recursive: true });
  }
}
console.log(`${count - failed} of ${count} series left everything in order.`);
process.exitCode = failed ? 1 : 0;

async function playSeries(disk: string, seed: number) {
  const random = randomNumbers(seed);
  const pick = <Item>(items: readonly Item[]): Item => items[Math.floor(random() * items.length)]!;
  const [workspace, dataDirectory] = [path.join(disk, "Tamwick"), path.join(disk, "data")];
  const recoveryDirectory = path.join(dataDirectory, "recovery");
  for (const folder of [workspace, recoveryDirectory]) mkdirSync(folder, { recursive: true });
  const at = (file: string) => path.join(workspace, file);
  const start = (move = moveWorkspaceEntry) =>
    new WorkspaceActions(
      { workspace, dataDirectory, recoveryDirectory, sessions: new Map() },
      { coordinate: async (operation) => operation(() => {}, noSync), move },
    );
  let death = random() < 0.4 ? 60 + Math.floor(random() * 80) : 0;
  const actions = start((root, source, destination, options) => {
    const executeFile = death ? killedAtLine(death) : executeRetirement;
    death = 0;
    return moveWorkspaceEntry(root, source, destination, { ...options, executeFile });
  });
  const perform = (kind: WorkspaceActionRequest["kind"], more: Partial<WorkspaceActionRequest>) =>
    actions.perform({ kind, ...more });
  const selected = (source: string) => ({
    source,
    selection: workspaceSelection(lstatSync(at(source), { bigint: true })),
  });

  mkdirSync(at("Plans"));
  mkdirSync(at("Archive"));
  writeFileSync(at("Plans/plan.txt"), "first");
  writeFileSync(at("Plans/idea.txt"), "idea");
  const source = pick(["Plans/plan.txt", "Plans/plan.txt", "Plans"]);
  const name = path.basename(source);
  const acts = {
    rename: () => perform("rename", { ...selected(source), name: "Renamed" }),
    "change letters of": () => perform("rename", { ...selected(source), name: name.toUpperCase() }),
    move: () => perform("move", { ...selected(source), folder: "Archive" }),
    trash: () => perform("trash", selected(source)),
    copy: () => perform("copy", { ...selected(source), folder: "Archive" }),
    restore: async () => {
      const { id: trashId } = await perform("trash", selected(source));
      return perform("restore", { trashId, name });
    },
  };
  const act = pick(Object.keys(acts) as (keyof typeof acts)[]);

  const elsewhere = path.join(disk, "elsewhere");
  mkdirSync(elsewhere);
  let link: string | undefined;
  const removed = new Set<string>();
  const place = pick([source, source, `Archive/${name}`, name]);
  const file = () => (isFolder(at(place)) ? at(`${place}/plan.txt`) : at(place));
  const meddling = {
    "saves in one step": () => {
      writeFileSync(at("new.tmp"), "second");
      if (existsSync(file())) removed.add(readFileSync(file(), "utf8"));
      renameSync(at("new.tmp"), file());
    },
    "writes to": () => {
      if (existsSync(file())) removed.add(readFileSync(file(), "utf8"));
      writeFileSync(file(), "second");
    },
    "moves away": () => renameSync(at(place), at("Elsewhere")),
    removes: () => {
      for (const text of textsIn(at(place))) removed.add(text);
      rmSync(at(place), { recursive: true });
    },
    "replaces the folder of": () => {
      renameSync(path.dirname(at(place)), at("Old folder"));
      mkdirSync(path.dirname(at(place)));
    },
    "leads away a hidden folder beside": () => {
      const names = readdirSync(workspace, { recursive: true }).map(String);
      link = names.find(isPrivateFolder);
      if (!link) return;
      renameSync(at(link), at("Aside"));
      symlinkSync(elsewhere, at(link));
    },
  };
  const meddle = pick(Object.keys(meddling) as (keyof typeof meddling)[]);
  const moment = random() * slowestMeddling;
  const story = `${act} ${source}, and after ${moment.toFixed()} ms another program ${meddle} ${place}`;
  const outcomes = await Promise.allSettled([acts[act](), after(moment).then(meddling[meddle])]);
  const told = outcomes.map((each) => (each.status === "rejected" ? each.reason.message : "done"));
  if (count === 1) console.log(`  ${story}: ${told.join(" | ")}`);

  const fail = (what: string) => {
    throw new Error(`${story}. ${what}`);
  };
  if (readdirSync(elsewhere).length > 0) fail("Something has come where the link leads.");
  if (link) rmSync(at(link), { force: true });
  death = 0;
  for (const next of [actions, start()]) {
    const folder = `Next ${next === actions}`;
    await next
      .perform({ kind: "mkdir", name: folder })
      .catch((error: Error) => fail(error.message));
    const { issues } = await next.trash();
    if (issues.length > 0) fail("The Trash has something that needs attention.");
    if (await next.needsRecovery(null)) fail("Something is left to settle.");
  }
  const { items } = await actions.trash();
  const hidden = readdirSync(workspace, { recursive: true }).map(String).filter(isPrivateFolder);
  const lost = hidden.filter((folder) => !items.some(({ id }) => folder.endsWith(id)));
  if (lost.length > 0) fail(`Hidden, and not in the Trash: ${lost.join()}`);
  const texts = textsIn(workspace);
  for (const text of ["first", "idea"])
    if (!texts.includes(text) && !removed.has(text)) fail(`Lost: ${text}`);
}

const noSync = Object.assign(() => {}, {
  stateKey: null,
  assertFollows: () => {},
  copyRules: () => () => {},
  moveRules: () => {},
});

function isPrivateFolder(relative: string): boolean {
  return path.basename(relative).startsWith(".tamwick-fileop-");
}

function isFolder(place: string): boolean {
  return lstatSync(place, { throwIfNoEntry: false })?.isDirectory() === true;
}

function textsIn(place: string): string[] {
  if (!isFolder(place)) return [readFileSync(place, "utf8")];
  return readdirSync(place, { recursive: true, withFileTypes: true })
    .filter((entry) => entry.isFile())
    .map((entry) => readFileSync(path.join(entry.parentPath, entry.name), "utf8"));
}
