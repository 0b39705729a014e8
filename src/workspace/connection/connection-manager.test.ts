import { readdirSync, readFileSync, writeFileSync } from "node:fs";
import os from "node:os";
import path from "node:path";
import { afterEach, expect, onTestFinished, test, vi } from "vitest";
import type { LocalSyncChange } from "../../core/services/workspace";
import { modeFor } from "../sync-rules";
import { testConnection, upToDate } from "./testing/test-connection";

afterEach(() => void vi.useRealTimers());

const settled = () => new Promise((resolve) => setTimeout(resolve, 5));

const change: LocalSyncChange = {
  id: crypto.randomUUID(),
  kind: "move",
  source: "a.txt",
  destination: "b.txt",
  files: ["a.txt"],
};

test("a pairing outlasts a restart, and its token lies readable nowhere", async () => {
  const { clients, dataDirectory, open, paired } = await testConnection();
  const first = await paired();
  expect(first.view()).toMatchObject({ paired: true, libraryAccess: true });
  clients[0]!.end(upToDate);
  await settled();
  expect(first.status).toMatchObject({ state: "current", message: "Up to date." });
  await first.close();
  const { token, deviceId } = clients[0]!.config;
  for (const name of readdirSync(dataDirectory))
    expect(readFileSync(path.join(dataDirectory, name), "latin1")).not.toContain(token);

  const second = open();
  expect(await second.start()).toMatchObject({ paired: true, status: { state: "ready" } });
  expect(clients[1]!.config).toMatchObject({
    token,
    deviceId,
    statePath: clients[0]!.config.statePath,
  });
  expect(second.disconnect()).toMatchObject({ paired: false, status: { state: "local" } });
  expect(readdirSync(dataDirectory)).toEqual(["connection.json"]);
});

const token = "t".repeat(43);

test.each<[string, number, unknown, string]>([
  [
    "a refusal in the server's words",
    403,
    { error: "This code has ended." },
    "This code has ended.",
  ],
  ["a refusal without words", 500, {}, "Pairing failed."],
  ["a code for something else", 200, { token, scope: "camera" }, "not a camera code."],
  ["a broken token", 200, { token: `${token}t`, scope: "sync" }, "not a camera code."],
  [
    "an empty device",
    200,
    { token, scope: "sync", deviceId: "" },
    "invalid pairing device identity.",
  ],
  [
    "a time after all times",
    200,
    { token, scope: "sync", expiresAt: 9e15 },
    "invalid pairing expiry.",
  ],
  ["a list", 200, [], "invalid pairing receipt."],
])("pairing fails with %s, and nothing is kept", async (_, status, json, sentence) => {
  const { dataDirectory, paired } = await testConnection({ status, json });
  await expect(paired()).rejects.toThrow(sentence);
  expect(readdirSync(dataDirectory)).toEqual(["connection.json"]);
});

test("a newer attempt, and a changed connection, end a pairing", async () => {
  const { dataDirectory, open, origin, server } = await testConnection();
  server.inject({ kind: "late answer", by: Infinity, times: 2 });
  const manager = open();
  await manager.configure({ origin, networkPolicy: "any" });
  const first = manager.pair("first");
  const second = manager.pair("second");
  await expect(first).rejects.toThrow("A newer pairing attempt replaced this one.");
  await settled();
  await manager.configure({ networkPolicy: "any", origin });
  await expect(second).rejects.toThrow("Connection changed. Pair again with the saved settings.");
  expect(readdirSync(dataDirectory)).toEqual(["connection.json"]);
});

test("new settings keep the pairing until they name another server or folder", async () => {
  const { clients, open, origin, paired } = await testConnection();
  const manager = await paired();
  const selections = [{ path: "", mode: "move" }];
  await manager.configure({ origin, networkPolicy: "any", selections });
  expect(manager.view().paired).toBe(true);
  await expect.poll(() => clients[0]!.rules).toEqual(selections);
  expect(clients).toHaveLength(1);

  const message = "Pair this server to enable synchronization.";
  const unpaired = { paired: false, status: { state: "unpaired", message }, selections };
  const settings = { origin, networkPolicy: "any", remoteFolder: "Other" };
  expect(await manager.configure(settings)).toMatchObject(unpaired);
  expect((await open().start()).paired).toBe(true);
  const other = { ...settings, origin: "https://other.example" };
  expect(await manager.configure(other)).toMatchObject(unpaired);
  expect((await open().start()).paired).toBe(false);
});

test("a sync state that can't be opened is told, and new settings try it again", async () => {
  const { open, paired, play } = await testConnection();
  await (await paired()).close();
  play.syncFailure = new Error("The saved sync state is not valid UTF-8 JSON.");
  const manager = open();
  expect(await manager.start()).toMatchObject({ paired: false, status: { state: "attention" } });
  await expect(manager.configure(manager.settings)).rejects.toThrow("not valid UTF-8 JSON.");
  play.syncFailure = undefined;
  expect((await manager.configure(manager.settings)).paired).toBe(true);
});

test("who starts on a full disk has sync as soon as there is room", async () => {
  vi.useFakeTimers({ toFake: ["setInterval", "clearInterval"] });
  const { open, paired, play } = await testConnection();
  await (await paired()).close();
  play.syncFailure = Object.assign(new Error("ENOSPC"), { code: "ENOSPC", syscall: "write" });
  const manager = open();
  await manager.start();
  expect(manager.status.message).toBe("The disk is full. Your files remain saved.");
  const { generation } = manager;
  vi.advanceTimersByTime(15_000);
  expect(manager).toMatchObject({ client: null, generation });
  play.syncFailure = undefined;
  vi.advanceTimersByTime(15_000);
  expect(manager.view()).toMatchObject({ paired: true, status: { state: "syncing" } });
});

test("settings that can't be written change nothing", async () => {
  const { clients, dataDirectory, origin, paired } = await testConnection();
  const manager = await paired();
  vi.spyOn(crypto, "randomUUID").mockReturnValueOnce("../missing/folder" as never);
  await expect(manager.configure({ origin, remoteFolder: "Other" })).rejects.toThrow(
    "Your earlier connection settings still apply.",
  );
  expect(clients[0]!.signal!.aborted).toBe(false);
  expect(manager.view()).toMatchObject({ paired: true, remoteFolder: "Tamwick Zezavav" });
  expect(readFileSync(path.join(dataDirectory, "connection.json"), "utf8")).not.toContain("Other");
});

test("a file action ends the cycle, runs alone, and sync goes on with what it knew", async () => {
  const { clients, paired } = await testConnection();
  const manager = await paired();
  await settled();
  const { signal } = clients[0]!;
  const order: string[] = [];
  const action = (name: string) =>
    manager.withWorkspaceMutation(async (check, remember) => {
      order.push(`${name} begins`);
      expect(manager.syncNow()).toEqual({ scheduled: false });
      expect(manager.status.message).toBe(
        "Finishing a local file operation. Your files remain saved.",
      );
      await settled();
      check();
      remember(change);
      order.push(`${name} ends`);
      return name;
    });
  const failing = manager.withWorkspaceMutation(() => Promise.reject(new Error("No.")));
  const results = Promise.all([action("one"), action("two")]);
  await expect(failing).rejects.toThrow("No.");
  expect(await results).toEqual(["one", "two"]);
  expect(order).toEqual(["one begins", "one ends", "two begins", "two ends"]);

  await settled();
  expect(signal!.aborted).toBe(true);
  expect(clients).toMatchObject([{ cycles: 2, changes: [change, change] }]);
  expect(manager.status.state).toBe("syncing");
});

test("a file action that waited while the connection changed doesn't run", async () => {
  const { paired } = await testConnection();
  const manager = await paired();
  const operation = vi.fn();
  const waiting = manager.withWorkspaceMutation(operation);
  manager.disconnect();
  await expect(waiting).rejects.toThrow("The connection changed. Refresh local files");
  expect(operation).not.toHaveBeenCalled();
});

test("the server ends the pairing; other failures wait for the next cycle", async () => {
  const { clients, dataDirectory, paired } = await testConnection();
  const manager = await paired();
  clients[0]!.end(Object.assign(new Error("scandir"), { code: "EACCES", syscall: "scandir" }));
  await settled();
  expect(manager.status).toMatchObject({ state: "paused" });
  expect(manager.status.message).toMatch(/^You may not .* Your files remain saved\.$/);

  const { generation } = manager;
  manager.syncNow();
  await settled();
  clients[0]!.end(Object.assign(new Error("Unauthorized"), { status: 401 }));
  await settled();
  expect(manager.view()).toMatchObject({
    paired: false,
    generation: generation + 1,
    status: { state: "unpaired", message: "The server disconnected this device. Pair it again." },
  });
  expect(readdirSync(dataDirectory)).toEqual(["connection.json"]);
});

test("a locked credential store is asked again, with growing pauses, whatever its clock is set to", async () => {
  vi.useFakeTimers({ toFake: ["setInterval", "clearInterval", "Date"] });
  let uptime = 0;
  const clock = vi.spyOn(os, "uptime").mockImplementation(() => uptime);
  onTestFinished(() => clock.mockRestore());
  const pass = async (minutes: number) => {
    for (const end = uptime + minutes * 60; uptime < end;) {
      uptime += 15;
      vi.advanceTimersByTime(15_000);
      await settled();
    }
  };
  const { open, paired, vault } = await testConnection();
  await (await paired()).close();
  vault.isLocked = true;
  const manager = open();
  expect((await manager.start()).status.state).toBe("locked");
  const { asked } = vault;
  await pass(60);
  expect(vault.asked - asked).toBe(6); // at once, then after 1, 2, 4, 8 and 16 minutes
  await manager.configure(manager.settings);
  expect(manager.status.state).toBe("locked"); // the pairing is still there
  vault.isLocked = false;
  vi.setSystemTime(0);
  await pass(30);
  expect(manager.status.state).toBe("syncing");
});

test("settings that are saved while the pairing is still taken up keep it", async () => {
  const { open, paired } = await testConnection();
  await (await paired()).close();
  const manager = open();
  const starting = manager.start();
  await manager.configure(manager.settings);
  await starting;
  expect((await manager.start()).paired).toBe(true);
});

test("unreadable settings start with the defaults, and are replaced by the next ones", async () => {
  const { dataDirectory, open, origin } = await testConnection();
  const file = path.join(dataDirectory, "connection.json");
  writeFileSync(file, "[{");
  const manager = open();
  expect(manager.view()).toMatchObject({ origin: "", status: { state: "attention" } });
  await manager.configure({ origin });
  expect(open().settings.origin).toBe(origin);
});

test("a sync rule follows what is renamed in the window, and stands as it was set otherwise", async () => {
  const { clients, open, paired } = await testConnection();
  const usual = { path: "", mode: "two-way" } as const;
  const rule = (path: string) => ({ path, mode: "off" }) as const;
  const manager = await paired();
  await manager.configure({ ...manager.settings, selections: [usual, rule("Home/Private")] });
  // The disk may be full before the move is noted.
  const copyRules = () =>
    manager.withWorkspaceMutation(async (_, remember) => remember.copyRules("Home", "House"));
  (await copyRules())();
  expect(open().settings.selections).toEqual([usual, rule("Home/Private")]);
  await copyRules();
  const isPrivate = (path: string) => modeFor(path, open().settings.selections) === "off";
  expect(["Home/Private", "House/Private"].every(isPrivate)).toBe(true);
  await manager.withWorkspaceMutation((_, remember) => remember.moveRules("Home", "House"));
  const moved = [usual, rule("House/Private")];
  await expect.poll(() => clients.at(-1)!.rules).toEqual(moved);
  expect(open().settings.selections).toEqual(moved);

  const tooLong = { ...change, source: "House", destination: "x/".repeat(39) + "x" };
  const move = () =>
    manager.withWorkspaceMutation((_, { assertFollows }) => assertFollows(tooLong));
  await expect(move()).rejects.toThrow("Invalid sync folder path");
  for (const kind of ["trash", "restore"] as const)
    await manager.withWorkspaceMutation((_, remember) =>
      remember({ ...change, kind, source: "House" }),
    );
  expect(manager.settings.selections).toEqual(moved);
  manager.disconnect();
  await expect(move()).rejects.toThrow("Invalid sync folder path");
});
