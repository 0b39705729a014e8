// One running instance for each data directory. The instance holds a lock that the
// system takes back from a process that dies, however it dies, and listens for later
// starts, which hand over their record and end.

import { spawnSync } from "node:child_process";
import { createHash } from "node:crypto";
import { closeSync, mkdirSync, openSync, rmSync } from "node:fs";
import { connect, createServer, type Socket } from "node:net";
import path from "node:path";
import { setTimeout as pause } from "node:timers/promises";

const patience = 10_000; // ms that another instance may take to start or to end
const longestRecord = 1024 * 1024; // characters

export type Instance = {
  /** Later starts wait from now on until the folder is free. */
  endHandovers(): void;
  /** Lets go of the folder. */
  release(): void;
};

/**
 * Answers "second" once another instance has taken the record. `onRecord` hears the
 * records of later starts. Both are JSON values.
 */
export async function claimInstance(
  folder: string,
  record: unknown,
  onRecord: (record: unknown) => void,
): Promise<Instance | "second"> {
  mkdirSync(folder, { recursive: true, mode: 0o700 });
  const end = performance.now() + patience;
  do {
    if (await handOver(folder, record)) return "second";
    const instance = await becomeFirst(folder, onRecord);
    if (instance) return instance;
    await pause(30); // the other one holds the lock but doesn't listen: it starts or ends
  } while (performance.now() < end);
  throw new Error(
    "Tamwick Zezavav is already running but doesn’t answer. End that process and start again.",
  );
}

async function becomeFirst(folder: string, onRecord: (record: unknown) => void) {
  const lock = takeLock(folder);
  if (lock === undefined) return undefined;
  const address = socketIn(folder);
  if (process.platform !== "win32") rmSync(address.path, { force: true }); // of a killed instance
  let takesRecords = true;
  const server = createServer({ allowHalfOpen: true }, (socket) =>
    receive(socket, onRecord, () => takesRecords),
  );
  const isListening = await new Promise<boolean>((resolve, reject) => {
    server.once("listening", () => resolve(true));
    server.once("error", (error: NodeJS.ErrnoException) =>
      // On Windows the name of the pipe is the lock.
      error.code === "EADDRINUSE" && process.platform === "win32" ? resolve(false) : reject(error),
    );
    server.listen(address.path);
  });
  if (!isListening) return undefined;
  return {
    endHandovers() {
      takesRecords = false;
    },
    release() {
      server.close(); // removes the socket, so the folder has to be open until then
      address.close();
      if (lock !== "none") closeSync(lock);
    },
  };
}

/**
 * The lock belongs to the open file, which this process shares with `flock`: it stays
 * when `flock` ends, and goes when this process does.
 */
function takeLock(folder: string): number | "none" | undefined {
  if (process.platform === "win32") return "none";
  const lock = openSync(path.join(folder, "lock"), "a", 0o600);
  const { status, error } = spawnSync("flock", ["-n", "3"], {
    stdio: ["ignore", "ignore", "ignore", lock],
  });
  if (status === 0) return lock;
  closeSync(lock);
  if (error) throw new Error("The program “flock” is missing. Install the package util-linux.");
  return undefined;
}

/** Sockets have short names only, so a deep folder is named by its open file. */
function socketIn(folder: string) {
  if (process.platform === "win32") {
    // Untried: written from the system's documentation.
    const name = createHash("sha256").update(folder.toLowerCase()).digest("hex");
    return { path: `\\\\.\\pipe\\tamwick-zezavav-${name}`, close() {} };
  }
  const directory = openSync(folder, "r");
  return { path: `/proc/self/fd/${directory}/socket`, close: () => closeSync(directory) };
}

/** Answers whether a running instance took the record. */
function handOver(folder: string, record: unknown) {
  const address = socketIn(folder);
  return new Promise<boolean>((resolve) => {
    const socket = connect(address.path);
    socket.setTimeout(patience, () => socket.destroy());
    socket.on("connect", () => socket.end(JSON.stringify(record ?? null)));
    socket.on("data", () => resolve(true)); // it answers once it has read everything
    socket.on("error", () => resolve(false));
    socket.on("close", () => resolve(false));
  }).finally(() => address.close());
}

function receive(socket: Socket, onRecord: (record: unknown) => void, takes: () => boolean) {
  let text = "";
  socket.setEncoding("utf8");
  socket.on("error", () => socket.destroy());
  socket.on("data", (more) => {
    text += more;
    if (text.length > longestRecord) socket.destroy();
  });
  socket.on("end", () => {
    if (!takes()) return void socket.destroy();
    let record: unknown;
    try {
      record = JSON.parse(text);
    } catch {
      socket.destroy(); // the other side failed while it wrote
      return;
    }
    socket.end("taken");
    onRecord(record);
  });
}
