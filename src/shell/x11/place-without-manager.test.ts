import { spawn } from "node:child_process";
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import path from "node:path";
import { expect, onTestFinished, test, vi } from "vitest";
import { findBrowser } from "../browser/find-browser";
import { startDisplay } from "../testing/display";
import { placeWithoutManager } from "./place-without-manager";
import { X11Connection } from "./x11-connection";

// The buttons of a dialog that is larger than the screen could else not be reached.
test("brings the window of another program whole into a small screen", async () => {
  const display = await startDisplay("800x600");
  const folder = mkdtempSync(path.join(tmpdir(), "dialog-"));
  const program = spawn(findBrowser()!, [
    `--user-data-dir=${folder}`,
    "--no-first-run",
    ...(process.getuid?.() === 0 ? ["--no-sandbox"] : []),
    "--window-size=1000,900",
    "--app=data:text/html,<p>A dialog",
  ]);
  const server = await X11Connection.open();
  onTestFinished(async () => {
    const ended = new Promise((resolve) => program.on("exit", resolve));
    program.kill();
    await ended;
    server.close();
    display.end();
    rmSync(folder, { recursive: true, force: true });
  });
  const isDialog = () => true; // it is alone there

  await vi.waitFor(async () => {
    expect(await placeWithoutManager(server, isDialog)).toBe(true);
    const dialog = await server.find(await server.visibleWindows(), "_NET_WM_PID", isDialog);
    expect(await server.size(dialog!)).toEqual({ width: 800, height: 600 });
  }, 30_000);
});
