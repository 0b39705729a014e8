// What only the system's window manager can do with our windows. Under X11 it is asked
// directly; elsewhere there is no way, and `systemWindow` answers `undefined`.

import { setTimeout as pause } from "node:timers/promises";
import type { AppWindow } from "../shell";
import { placeWithoutManager } from "./place-without-manager";
import { numbers, X11Connection } from "./x11-connection";

type SystemWindow = {
  id: number;
  setOnTop(onTop: boolean): Promise<void>;
  isFullScreen(): Promise<boolean>;
  /** Without the notice that browsers show when they do it themselves. */
  setFullScreen(fullScreen: boolean): Promise<void>;
  /** Lets nobody make it smaller. */
  setSmallestSize(width: number, height: number): Promise<void>;
};

/** The marks by which our windows are found among all others. */
const marks = new WeakMap<AppWindow, string>();
let connection: Promise<X11Connection> | undefined;

/** `mark` is part of the window's class, which browsers make from its first address. */
export function markWindow(window: AppWindow, mark: string) {
  marks.set(window, mark);
}

/** Keeps the dialog of another process above its window, which else would hide it at a click. */
export async function keepAbove(window: AppWindow, dialogProcess: number) {
  const parent = await systemWindow(window);
  const server = await connection?.catch(() => undefined);
  if (!server) return;
  const isDialog = (pid: Buffer) => pid.readUInt32LE() === dialogProcess;
  for (let attempt = 0; attempt < 100; attempt++) {
    const isThere = parent
      ? await attach(server, parent.id, isDialog)
      : await placeWithoutManager(server, isDialog);
    if (isThere) return;
    await pause(50, undefined, { ref: false });
  }
}

async function attach(server: X11Connection, parent: number, isDialog: (pid: Buffer) => boolean) {
  const windows = numbers(await server.property(server.root, "_NET_CLIENT_LIST"));
  const dialog = await server.find(windows, "_NET_WM_PID", isDialog);
  if (!dialog) return false;
  await server.setNumbers(dialog, "WM_TRANSIENT_FOR", "WINDOW", [parent]);
  await setState(server, dialog, "_NET_WM_STATE_MODAL", true); // takes the keyboard, too
  return true;
}

export async function systemWindow(window: AppWindow): Promise<SystemWindow | undefined> {
  const mark = marks.get(window);
  if (!mark || process.platform !== "linux") return undefined;
  try {
    connection ??= X11Connection.open();
    const server = await connection;
    const windows = numbers(await server.property(server.root, "_NET_CLIENT_LIST"));
    const id = await server.find(windows, "WM_CLASS", (name) => name.includes(mark));
    return id === undefined ? undefined : asSystemWindow(server, id);
  } catch {
    connection = undefined; // Wayland, or the server has gone
    return undefined;
  }
}

async function setState(server: X11Connection, window: number, name: string, isOn: boolean) {
  const fromApplication = 1;
  const state = await server.atom(name);
  await server.askManager(window, "_NET_WM_STATE", [Number(isOn), state, 0, fromApplication]);
}

function asSystemWindow(server: X11Connection, id: number): SystemWindow {
  return {
    id,
    setOnTop: (onTop) => setState(server, id, "_NET_WM_STATE_ABOVE", onTop),
    async isFullScreen() {
      const states = numbers(await server.property(id, "_NET_WM_STATE"));
      return states.includes(await server.atom("_NET_WM_STATE_FULLSCREEN"));
    },
    setFullScreen: (fullScreen) => setState(server, id, "_NET_WM_STATE_FULLSCREEN", fullScreen),
    setSmallestSize(width, height) {
      const hasSmallestSize = 16;
      const hints = new Array<number>(18).fill(0);
      [hints[0], hints[5], hints[6]] = [hasSmallestSize, width, height];
      return server.setNumbers(id, "WM_NORMAL_HINTS", "WM_SIZE_HINTS", hints);
    },
  };
}
