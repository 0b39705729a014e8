import { writeFileSync } from "node:fs";
import path from "node:path";
import { expect, onTestFinished, test, vi } from "vitest";
import { scratchFolder } from "../../core/files/testing/scratch-folder";
import { WorkspaceCatalog } from "./workspace-catalog";

/** A catalog whose thread does this with each request. */
function catalog(answer: string) {
  const program = path.join(scratchFolder(), "program.mjs");
  writeFileSync(
    program,
    `import { parentPort } from "node:worker_threads";
     parentPort.on("message", ({ id, payload }) => { ${answer} });`,
  );
  const catalog = new WorkspaceCatalog(scratchFolder(), program);
  onTestFinished(() => catalog.close());
  return catalog;
}

const failureOf = (listing: Promise<unknown>) =>
  listing.then(
    () => "none",
    (error: Error) => error.message,
  );

test("a thread that is busy gets four requests, and all end when it is closed", async () => {
  const busy = catalog("");
  const waiting = [1, 2, 3, 4].map(() => failureOf(busy.list()));
  expect(await failureOf(busy.list())).toMatch(/^Wait for local files to finish loading/);
  await busy.close();
  const closed = "The local file browser is closed.";
  expect(await Promise.all(waiting)).toEqual([closed, closed, closed, closed]);
  expect(await failureOf(busy.list())).toBe(closed);
});

test("a listing that takes too long, or a thread that ends, is told", async () => {
  const ending = catalog("process.exit()");
  expect(await failureOf(ending.list())).toMatch(/^The local file browser stopped\./);

  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  onTestFinished(() => void vi.useRealTimers());
  const slow = catalog("");
  const listing = failureOf(slow.list());
  vi.advanceTimersByTime(30_000);
  expect(await listing).toBe("The local file listing timed out. Your files are preserved.");
});

test("a refusal keeps its code", async () => {
  const refusing = catalog(
    `parentPort.postMessage({ id, ok: false, error: "Changed.", code: "DIRECTORY_CHANGED" })`,
  );
  await expect(refusing.list()).rejects.toMatchObject({
    message: "Changed.",
    code: "DIRECTORY_CHANGED",
  });
});
