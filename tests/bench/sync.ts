// What sync costs beside the least that anybody would need: a look at every file, and the
// same requests one after the other. The server runs in a process of its own, as it does for
// people.

import { spawn } from "node:child_process";
import { createHash } from "node:crypto";
import { once } from "node:events";
import fs, { mkdirSync, readFileSync, statSync, writeFileSync } from "node:fs";
import { syncBuiltinESMExports } from "node:module";
import path from "node:path";
import { createInterface } from "node:readline";
import { scratchFolder } from "../../src/testing/open-application";
import { startServer } from "../../src/testing/server/test-server";
import { httpsClients } from "../../src/workspace/connection/https-client";
import { Computer, type Reachable } from "../../src/workspace/sync/testing/computer";
import { commandTime, printFigure, timed } from "./lib/figures";
import { amount } from "../lib/trial";

const remoteFolder = "Tamwick Zezavav";
const manyFiles = amount(100_000, 200);
const newFiles = amount(10_000);

if (process.argv[2] === "server") await serve();
else await measure();

/** Tells its address and tokens, and the rows of the files it was started with. */
async function serve() {
  const server = await startServer();
  const count = Number(process.argv[3]);
  for (let number = 0; number < count; number += 1)
    server.files.save(`${remoteFolder}/${placeOf(number)}`, textOf(number));
  const rows = server.files.files().map(({ id, revision, path }) => ({ id, revision, path }));
  const rowsFile = path.join(server.folder, "rows.json");
  writeFileSync(rowsFile, JSON.stringify(rows));
  const { origin, certificate } = server;
  const devices = [server.pairing.pair("sync"), server.pairing.pair("sync")];
  console.log(JSON.stringify({ origin, certificate, devices, rowsFile }));
  process.stdin.on("end", () => void server.close().finally(() => process.exit())).resume();
}

async function measure() {
  await withServer(manyFiles, measureIdleCycle);
  await withServer(0, measureFirstSync);
}

type Started = Reachable & { rowsFile: string };

async function withServer(files: number, run: (server: Started) => Promise<void>) {
  const server = spawn(process.execPath, [process.argv[1]!, "server", String(files)], {
    stdio: ["pipe", "pipe", "inherit"],
  });
  try {
    const [line] = await once(createInterface(server.stdout), "line");
    const { devices, ...started } = JSON.parse(line);
    await run({ ...started, pairing: { pair: () => devices.pop() } });
  } finally {
    server.stdin.end();
  }
}

async function measureIdleCycle(server: Started) {
  const folder = scratchFolder();
  const workspace = path.join(folder, "Tamwick");
  const files: Record<string, object> = {};
  for (const { id, revision, path: place } of JSON.parse(readFileSync(server.rowsFile, "utf8")))
    files[place.slice(remoteFolder.length + 1)] = { id, revision };
  for (let number = 0; number < manyFiles; number += 1) {
    const place = path.join(workspace, placeOf(number));
    if (number % 100 === 0) mkdirSync(path.dirname(place), { recursive: true });
    writeFileSync(place, textOf(number));
    Object.assign(files[placeOf(number)]!, { hash: sha256(textOf(number)) });
  }
  const computer = new Computer(server, folder);
  const state = { origin: server.origin, root: workspace, files, moved: {} };
  writeFileSync(computer.statePath, JSON.stringify(state));
  await computer.restart();
  await computer.sync();
  const comparison = commandTime("find", [workspace, "-printf", "%p %i %m %s %T@ %C@\\n"]);
  printFigure(`idle cycle over ${manyFiles} files, beside find with every status`, {
    ...(await timed(() => computer.sync(), 5)),
    comparison,
    mark: 5,
  });
  // Somebody sorts the files of a folder with the system's file manager.
  computer.makeFolder("Project 0/Old");
  for (let number = 0; number < 100; number += 1)
    computer.moveOutside(placeOf(number), `Project 0/Old/Page ${number}.txt`);
  printFigure(`cycle after 100 of ${manyFiles} files were dragged elsewhere, beside the same`, {
    ...(await timed(() => computer.sync(), 1)),
    comparison,
    mark: 15,
  });
  computer.close();
}

async function measureFirstSync(server: Started) {
  const folder = scratchFolder();
  const computer = new Computer(server, folder);
  for (let number = 0; number < newFiles; number += 1)
    computer.write(placeOf(number), textOf(number));
  const { time: comparison } = await timed(() => sendAll(server), 1);

  let written = 0;
  const { writeSync } = fs;
  fs.writeSync = ((...given: Parameters<typeof writeSync>) => {
    const bytes = writeSync(...given);
    written += bytes;
    return bytes;
  }) as typeof writeSync;
  syncBuiltinESMExports();
  printFigure(`first sync of ${newFiles} small files, beside the same requests in a bare loop`, {
    ...(await timed(() => computer.sync(), 1)),
    comparison,
    mark: 3,
  });
  const { size } = statSync(computer.statePath);
  const factor = written / size;
  console.log(
    `bytes written for the sync state meanwhile: ${factor.toFixed(2)} × its size (mark 3 ×)${factor > 3 ? "  TOO MUCH" : ""}`,
  );
  computer.close();
}

/** The three requests of an upload, for each file. */
async function sendAll({ origin, certificate, pairing }: Started) {
  const { publicFetch } = httpsClients({ ca: certificate });
  const { token } = pairing.pair("sync");
  const headers = { Authorization: `Bearer ${token}` };
  const send = async (method: string, route: string, body: string | Buffer, more: object) => {
    const request = { method, body, headers: { ...headers, ...more } };
    const answer = await publicFetch(`${origin}/api/native/uploads${route}`, request);
    return (await answer.json()) as { uploadId: string };
  };
  const json = { "Content-Type": "application/json" };
  const bytes = { "Content-Type": "application/octet-stream", "Upload-Offset": "0" };
  for (let number = 0; number < newFiles; number += 1) {
    const text = textOf(number);
    const upload = { path: `Bare/${placeOf(number)}`, total: text.length, sha256: sha256(text) };
    const { uploadId } = await send("POST", "", JSON.stringify(upload), json);
    await send("PUT", `/${uploadId}`, Buffer.from(text), bytes);
    await send("POST", `/${uploadId}/complete`, "{}", json);
  }
}

function placeOf(number: number): string {
  return `Project ${Math.floor(number / 100)}/Page ${number}.txt`;
}

function textOf(number: number): string {
  return `The text of page ${number}.`;
}

function sha256(text: string): string {
  return createHash("sha256").update(text).digest("hex");
}
