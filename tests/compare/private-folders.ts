// People rename and move private folders, and the folders around them, again and again while sync
// runs, and the application starts anew now and then: with as many sync rules as there may be, and
// with either workspace default. Nothing private may ever reach the server, and everything else must.

import {
  lstatSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  realpathSync,
  rmSync,
  writeFileSync,
} from "node:fs";
import { tmpdir } from "node:os";
import path from "node:path";
import { setTimeout as after } from "node:timers/promises";
import { entryAt } from "../../src/core/files/entry-at";
import type { SyncRule } from "../../src/core/model/connection-view";
import { randomNumbers } from "../../src/testing/random-numbers";
import { startServer } from "../../src/testing/server/test-server";
import { ConnectionManager } from "../../src/workspace/connection/connection-manager";
import { httpsClients } from "../../src/workspace/connection/https-client";
import { workspaceSelection } from "../../src/workspace/entry-identity";
import { moveInProcess } from "../../src/workspace/files/testing/move-in-process";
import { WorkspaceActions } from "../../src/workspace/files/workspace-actions";
import { makeWorkspaceSync } from "../../src/workspace/sync/workspace-sync-client";
import { amount } from "../lib/trial";

const count = Number(process.env.COUNT ?? amount(200));
const seed = Number(process.env.SERIES ?? 1);
const mostRules = 64;

/** Answers what went wrong. */
async function playDays(usual: SyncRule["mode"]): Promise<string[]> {
  const disk = realpathSync(mkdtempSync(path.join(tmpdir(), "tamwick-private-")));
  const [workspace, dataDirectory] = [path.join(disk, "Tamwick"), path.join(disk, "data")];
  const recoveryDirectory = path.join(dataDirectory, "recovery");
  for (const folder of [workspace, recoveryDirectory]) mkdirSync(folder, { recursive: true });
  const at = (place: string) => path.join(workspace, place);
  const server = await startServer();
  const random = randomNumbers(seed);

  const actions: WorkspaceActions = new WorkspaceActions(
    { dataDirectory, recoveryDirectory, workspace, sessions: new Map() },
    { coordinate: (operation) => manager.withWorkspaceMutation(operation), move: moveInProcess },
  );
  const open = () =>
    new ConnectionManager({
      dataDirectory,
      workspace,
      seal: async (text) => Buffer.from(text),
      unseal: async (bytes) => Buffer.from(bytes).toString(),
      ...httpsClients({ ca: server.certificate }),
      makeSync: makeWorkspaceSync,
      clientOptions: {
        localDirectoryMove: (...change) => actions.adoptRemoteDirectoryMove(...change),
        localDirectoryCreate: (...change) => actions.adoptRemoteDirectory(...change),
        localDirectoryRemove: (...change) => actions.retireRemoteDirectory(...change),
        localFileMove: (...change) => actions.adoptRemoteFileMove(...change),
        localRemove: (...change) => actions.retireRemoteEntry(...change),
      },
    });
  let manager = open();
  await manager.configure({ origin: server.origin, networkPolicy: "any" });
  await manager.pair(server.pairing.code());
  for (const folder of ["Home/Private", "Desk"]) mkdirSync(at(folder), { recursive: true });
  writeFileSync(at("Home/diary.txt"), "private");
  const selections: SyncRule[] = [
    { path: "", mode: usual },
    { path: "Home", mode: "two-way" },
    { path: "Home/Private", mode: "off" },
    { path: "Home/diary.txt", mode: "off" },
  ];
  while (selections.length < mostRules) {
    const other = `Kept ${selections.length}.txt`;
    writeFileSync(at(other), "private");
    selections.push({ path: other, mode: "off" });
  }
  await manager.configure({ ...manager.settings, selections });

  // Sync moves folders, too: where these are is looked up each time.
  const [home, secret] = ["Home", "Home/Private"].map((folder) => lstatSync(at(folder)).ino);
  const folderIn = (folder: string, ino: number | undefined) =>
    readdirSync(at(folder)).find((name) => lstatSync(at(`${folder}/${name}`)).ino === ino)!;
  const places = () => {
    const around = folderIn("", home);
    return { around, inside: `${around}/${folderIn(around, secret)}` };
  };
  const faults: string[] = [];
  const leaked = new Set<string>();
  for (let round = 1; round <= count; round += 1) {
    const { around, inside } = places();
    writeFileSync(at(`${inside}/private ${round}.txt`), "private");
    writeFileSync(at(`${around}/shared ${round}.txt`), `shared ${round}`);
    writeFileSync(at(`Desk/brought ${round}.txt`), `brought ${round}`);
    manager.syncNow();
    await after(random() * 150);
    await move(`Desk/brought ${round}.txt`, `${places().around}/brought ${round}.txt`);
    // Few names, so that the rules of earlier places are met again.
    const name = `${random() < 0.5 ? "Letters" : "Private"}${Math.floor(random() * 6)}`;
    const now = places();
    const [from, to] = random() < 0.5 ? [now.around, name] : [now.inside, `${now.around}/${name}`];
    if (!entryAt(at(to))) await move(from, to);
    if (random() < 0.2) {
      await manager.close();
      manager = open();
      await manager.start();
    }
    lookForPrivateTexts(`Round ${round}, ${from} to ${to}`);
  }

  const texts = () => server.files.files().map(({ path }) => server.files.text(path));
  const isWhole = () => ["shared", "brought"].every((word) => countOf(word) >= count);
  const countOf = (word: string) => new Set(texts().filter((text) => text.startsWith(word))).size;
  for (let wait = 0; wait < 100 && !isWhole(); wait += 1) {
    manager.syncNow();
    await after(200);
  }
  lookForPrivateTexts("In the end");
  for (const word of ["shared", "brought"])
    if (countOf(word) < count) faults.push(`${countOf(word)} of ${count} ${word} files are there`);
  const rules = manager.settings.selections.length;
  console.log(
    `Default ${usual}: ${faults.length} faults, ${rules} rules. ${manager.status.message}`,
  );
  await manager.close();
  await server.close();
  rmSync(disk, { recursive: true });
  return faults;

  function lookForPrivateTexts(moment: string) {
    for (const { path } of server.files.files()) {
      if (leaked.has(path) || !server.files.text(path).startsWith("private")) continue;
      leaked.add(path);
      faults.push(`${moment}: ${path} is on the server`);
    }
  }

  async function move(source: string, destination: string) {
    const selection = workspaceSelection(lstatSync(at(source), { bigint: true }));
    const { dir: folder, base: name } = path.posix.parse(destination);
    try {
      await actions.perform({ kind: "move", source, selection, folder, name });
    } catch (error) {
      faults.push(`${source} to ${destination}: ${(error as Error).message}`);
    }
  }
}

for (const usual of ["two-way", "off"] as const) {
  const faults = await playDays(usual);
  for (const fault of faults.slice(0, 20)) console.log(`  ${fault}`);
  if (faults.length > 0) process.exitCode = 1;
}
