// Another program moves a private folder, or the one around it, again and again while sync runs,
// and the application starts anew now and then. Nothing private may ever reach the server.

import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  realpathSync,
  renameSync,
  rmSync,
  writeFileSync,
} from "node:fs";
import { tmpdir } from "node:os";
import path from "node:path";
import { setTimeout as after } from "node:timers/promises";
import { randomNumbers } from "../../src/testing/random-numbers";
import { startServer } from "../../src/testing/server/test-server";
import { ConnectionManager } from "../../src/workspace/connection/connection-manager";
import { httpsClients } from "../../src/workspace/connection/https-client";
import { makeWorkspaceSync } from "../../src/workspace/sync/workspace-sync-client";

const count = Number(process.env.COUNT ?? 200);
const disk = realpathSync(mkdtempSync(path.join(tmpdir(), "tamwick-private-")));
const [workspace, dataDirectory] = [path.join(disk, "Tamwick"), path.join(disk, "data")];
for (const folder of [workspace, dataDirectory]) mkdirSync(folder);
const at = (place: string) => path.join(workspace, place);
const server = await startServer();
const random = randomNumbers(Number(process.env.SERIES ?? 1));

function open(): ConnectionManager {
  return new ConnectionManager({
    dataDirectory,
    workspace,
    seal: async (text) => Buffer.from(text),
    unseal: async (bytes) => Buffer.from(bytes).toString(),
    ...httpsClients({ ca: server.certificate }),
    makeSync: makeWorkspaceSync,
  });
}

let manager = open();
await manager.configure({ origin: server.origin, networkPolicy: "any" });
await manager.pair(server.pairing.code());
mkdirSync(at("Home/Private"), { recursive: true });
const selections = [
  { path: "", mode: "two-way" },
  { path: "Home/Private", mode: "off" },
];
await manager.configure({ ...manager.settings, selections });

let place = { around: "Home", name: "Private" };
let failed = 0;
for (let round = 1; round <= count; round += 1) {
  writeFileSync(at(`${place.around}/${place.name}/private ${round}.txt`), "private");
  writeFileSync(at(`${place.around}/shared ${round}.txt`), `shared ${round}`);
  manager.syncNow();
  await after(random() * 150);
  // Few names, so that the rules of earlier places are met again.
  const name = `${random() < 0.5 ? "Letters" : "Private"}${Math.floor(random() * 6)}`;
  const isAround = random() < 0.5;
  const from = isAround ? place.around : `${place.around}/${place.name}`;
  const to = isAround ? name : `${place.around}/${name}`;
  if (!existsSync(at(to))) {
    renameSync(at(from), at(to));
    place = isAround ? { ...place, around: name } : { ...place, name };
  }
  if (random() < 0.2) {
    await manager.close();
    manager = open();
    await manager.start();
  }
  const leaked = server.files.files().filter(({ path }) => path.includes("/private "));
  if (leaked.length > failed)
    console.log(`Round ${round}, ${from} to ${to}: ${leaked.at(-1)!.path}`);
  failed = leaked.length;
}

const shared = () => server.files.files().filter(({ path }) => path.includes("/shared ")).length;
for (let wait = 0; wait < 100 && shared() < count; wait += 1) {
  manager.syncNow();
  await after(200);
}
console.log(`${failed} private files on the server, ${shared()} of ${count} shared ones.`);
console.log(manager.status.message, manager.status.issues ?? "");
process.exitCode = failed || shared() < count ? 1 : 0;
await manager.close();
await server.close();
rmSync(disk, { recursive: true });
