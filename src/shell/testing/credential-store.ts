// A credential store for tests that start the application: it knows nothing of the
// user's own, and the test locks and unlocks it.

import { spawn, spawnSync, type ChildProcess } from "node:child_process";
import { once } from "node:events";
import { copyFileSync, mkdirSync, writeFileSync } from "node:fs";
import path from "node:path";
import type { Readable } from "node:stream";
import { setTimeout as pause } from "node:timers/promises";

const passwordDialog = "org.gnome.keyring.SystemPrompter";

// Knows no other services, or it would start a store of its own as soon as somebody asks for one.
const busConfiguration = (services: string) => `<busconfig>
  <type>session</type>
  <servicedir>${services}</servicedir>
  <listen>unix:tmpdir=/tmp</listen>
  <policy context="default">
    <allow send_destination="*" eavesdrop="true"/>
    <allow eavesdrop="true"/>
    <allow own="*"/>
  </policy>
</busconfig>`;

type TestCredentialStore = {
  lock(): Promise<void>;
  /** Locked, and whoever asks makes it ask for the user's password. */
  lockWithDialog(): Promise<void>;
  /** It waits for that password. */
  isWaiting(): boolean;
  unlock(): Promise<void>;
  end(): Promise<void>;
};

/** Unlocked. Tells this process, and what it starts, where to find the store. */
export async function provideCredentialStore(folder: string): Promise<TestCredentialStore> {
  const outside = process.env.DBUS_SESSION_BUS_ADDRESS;
  mkdirSync(folder, { recursive: true, mode: 0o700 });
  const configuration = path.join(folder, "bus.conf");
  const data = path.join(folder, "data");
  const services = path.join(folder, "services");
  mkdirSync(services);
  const service = `${passwordDialog}.service`;
  copyFileSync(path.join("/usr/share/dbus-1/services", service), path.join(services, service));
  writeFileSync(configuration, busConfiguration(services));
  const options = [`--config-file=${configuration}`, "--nofork", "--print-address=3"];
  const bus = spawn("dbus-daemon", options, { stdio: ["ignore", "ignore", "ignore", "pipe"] });
  const [address] = await once(bus.stdio[3] as Readable, "data");
  process.env.DBUS_SESSION_BUS_ADDRESS = String(address).trim();

  let store: ChildProcess | undefined;
  async function start(...options: string[]) {
    store = spawn("gnome-keyring-daemon", ["--foreground", "--components=secrets", ...options], {
      stdio: ["pipe", "ignore", "ignore"],
      // In the folder of the session it would find the user's own store, and unlock that.
      env: { ...process.env, HOME: folder, XDG_DATA_HOME: data, XDG_RUNTIME_DIR: folder },
    });
    store.stdin!.end("password of a test");
    while (!isOnBus("org.freedesktop.secrets")) await pause(20);
  }
  const result: TestCredentialStore = {
    unlock: () => start("--unlock"),
    async lockWithDialog() {
      await result.lock();
      await start();
    },
    isWaiting: () => isOnBus(passwordDialog),
    async lock() {
      await ended(store);
      store = undefined;
    },
    async end() {
      await ended(store);
      await ended(bus);
      if (outside === undefined) delete process.env.DBUS_SESSION_BUS_ADDRESS;
      else process.env.DBUS_SESSION_BUS_ADDRESS = outside;
    },
  };
  await result.unlock();
  return result;
}

function isOnBus(name: string): boolean {
  const call = "org.freedesktop.DBus.NameHasOwner";
  const { stdout, error } = spawnSync(
    "dbus-send",
    [
      "--print-reply",
      "--dest=org.freedesktop.DBus",
      "/org/freedesktop/DBus",
      call,
      `string:${name}`,
    ],
    { encoding: "utf8" },
  );
  if (error) throw error;
  return stdout.includes("true");
}

async function ended(child: ChildProcess | undefined): Promise<void> {
  if (!child || child.exitCode !== null || child.signalCode !== null) return;
  child.kill();
  await once(child, "exit");
}
