// What the organizer and mail cost beside the least that anybody would need: the same bytes
// sealed and written, and the same requests one after the other. The server runs in a process
// of its own, as it does for people.

import { spawn } from "node:child_process";
import { randomBytes } from "node:crypto";
import { once } from "node:events";
import path from "node:path";
import { createInterface } from "node:readline";
import { atomicFile } from "../../src/core/files/atomic-file";
import type { LibraryRequest } from "../../src/core/services/workspace";
import { OrganizerComputer } from "../../src/services/organizer/testing/organizer-computer";
import { sealedWith, unsealedWith } from "../../src/shell/credentials";
import { scratchFolder } from "../../src/testing/open-application";
import { startServer } from "../../src/testing/server/test-server";
import { printFigure, timed, type Figure } from "./lib/figures";
import { amount } from "../lib/trial";

const manyItems = amount(10_000);
const manyLetters = amount(10_000);
const runs = amount(7);
const paragraph = "The weather was fine, and so we went for a walk along the river. ";

/** Seals as the application does, without asking a credential store for the key. */
const key = randomBytes(32);
const vault = {
  sealed: 0,
  seal(text: string) {
    vault.sealed += 1;
    return sealedWith(key, text);
  },
  unseal: (bytes: Uint8Array) => unsealedWith(key, bytes),
};

if (process.argv[2] === "server") await serve();
else await measure();

async function serve() {
  const server = await startServer();
  for (let number = 0; number < manyItems; number += 1)
    server.organizer.save("contacts", {
      name: `Ada ${number}`,
      email: `ada${number}@example.com`,
      phone: "+49 30 123456",
      notes: paragraph,
    });
  for (let number = 0; number < manyLetters; number += 1)
    server.mail.receive({ body: `${number} ${paragraph.repeat(15)}` });
  server.mail.receive({ id: "new", folder: "spam" });
  const { origin, certificate } = server;
  const devices = Array.from({ length: 3 }, () => server.pairing.pair());
  console.log(JSON.stringify({ origin, certificate, devices }));
  process.stdin.on("end", () => void server.close().finally(() => process.exit())).resume();
}

async function measure() {
  const server = spawn(process.execPath, [process.argv[1]!, "server"], {
    stdio: ["pipe", "pipe", "inherit"],
  });
  try {
    const [line] = await once(createInterface(server.stdout), "line");
    const { devices, ...started } = JSON.parse(line);
    const computer = () => {
      const made = new OrganizerComputer(
        { ...started, pairing: { pair: () => devices.pop() } },
        scratchFolder(),
      );
      return Object.assign(made, { connection: Object.assign(made.connection, vault) });
    };
    await measureSave(computer());
    await measureSync(computer());
    await measureNewMail(computer());
  } finally {
    server.stdin.end();
  }
}

async function measureSave({ connection, store, folders }: OrganizerComputer) {
  connection.settings.networkPolicy = "home"; // so that nothing leaves meanwhile
  const messages = Array.from({ length: amount(200) }, (_, at) => {
    const id = `letter-${at}`;
    return [id, { id, html_body: `<p>${paragraph.repeat(1_600)}` }] as const;
  });
  await store.account();
  await (
    await store.account()
  ).mutate(({ mail }) => {
    mail.messages = new Map(messages);
  });
  const mail = Object.fromEntries(messages);
  const bare = await timed(async () => {
    const text = JSON.stringify({ contacts: [{ name: "Ada" }], mail });
    atomicFile(path.join(folders.dataDirectory, "bare.bin"), await vault.seal(text));
  }, runs);
  const size = Math.round(Buffer.byteLength(JSON.stringify(mail)) / 1024 / 1024);
  printFigure(`save a contact beside ${size} MiB of mail, beside encoding and writing it all`, {
    ...(await timed(() => store.save("contacts", { name: "Ada" }), runs)),
    comparison: bare.time,
    mark: 1.2,
  });
  await store.close();
}

async function measureSync(computer: OrganizerComputer) {
  const { store } = computer;
  await store.sync();
  const before = vault.sealed;
  const scenario = `sync ${manyItems} items, nothing changed, beside the same requests`;
  printFigure(scenario, await besideRequests(computer, () => store.sync()));
  const written = vault.sealed - before;
  console.log(`times the cache was written meanwhile: ${written}${written ? "  TOO OFTEN" : ""}`);
  await store.close();
}

async function measureNewMail(computer: OrganizerComputer) {
  const { store } = computer;
  for (let loaded = 0; loaded < manyLetters; loaded += 200)
    await store.refreshMail("inbox", { more: loaded > 0 });
  const move = async (folder: string) => {
    const request = { method: "PUT", body: { folder } } as const;
    await computer.connection.libraryRequest("/api/native/zezavav/emails/new", request);
  };
  const figure = await besideRequests(computer, () => store.refreshMail("inbox"), {
    before: () => move("inbox"),
    async after() {
      await move("spam");
      await store.refreshMail("inbox");
    },
  });
  printFigure(`one new mail beside ${manyLetters} cached rows, beside the same requests`, figure);
  await store.close();
}

async function nothing() {}

/** In turns, so that a busy machine slows both alike. */
async function besideRequests(
  computer: OrganizerComputer,
  work: () => Promise<unknown>,
  { before = nothing, after = nothing } = {},
): Promise<Figure> {
  const figures: { time: number; longestBlock: number; comparison: number }[] = [];
  for (let run = 0; run < runs; run += 1) {
    await before();
    const requests = noteRequests(computer);
    const done = await timed(work, 1);
    const { time: comparison } = await timed(() => repeat(computer, requests), 1);
    figures.push({ ...done, comparison });
    await after();
  }
  const median = (name: keyof (typeof figures)[0]) =>
    figures.map((figure) => figure[name]).sort((a, b) => a - b)[Math.floor(runs / 2)]!;
  return {
    time: median("time"),
    comparison: median("comparison"),
    longestBlock: Math.max(...figures.map(({ longestBlock }) => longestBlock)),
    mark: 1.5,
  };
}

type Asked = { route: string; options: LibraryRequest | undefined };

/** Gives a list that grows with each request of the computer. */
function noteRequests({ connection }: OrganizerComputer): Asked[] {
  const asked: Asked[] = [];
  connection.libraryRequest = (route, options) => {
    asked.push({ route, options });
    return connection.mediaClient!.request(route, options);
  };
  return asked;
}

async function repeat({ connection }: OrganizerComputer, requests: readonly Asked[]) {
  for (const { route, options } of [...requests])
    await (await connection.mediaClient!.request(route, options)).json();
}
