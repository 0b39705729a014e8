import { spawn } from "node:child_process";
import { expect, onTestFinished, test, vi } from "vitest";
import { scratchFolder } from "../../core/files/testing/scratch-folder";
import { findBrowser } from "../browser/find-browser";
import { startDisplay } from "../testing/display";
import { placeWithoutManager } from "./place-without-manager";
import { X11Connection } from "./x11-connection";

// The buttons of a dialog that is larger than the screen could else not be reached.
test("brings the window of another program whole into a small screen", async () => {
  const display = await startDisplay("800x600");
  const program = spawn(findBrowser()!, [
    `--user-data-dir=${scratchFolder()}`,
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
  });
  const isDialog = () => true; // it is alone there

  await vi.waitFor(async () => {
    expect(await placeWithoutManager(server, isDialog)).toBe(true);
    const dialog = await server.find(await server.visibleWindows(), "_NET_WM_PID", isDialog);
    expect(await server.size(dialog!)).toEqual({ width: 800, height: 600 });
  }, 30_000);
});
