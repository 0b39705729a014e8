import { expect, onTestFinished, test, vi } from "vitest";
import { scratchFolder } from "../../core/files/testing/scratch-folder";
import { serverForTest } from "../../testing/server/server-for-test";
import { RunningCycle } from "./running-cycle";
import { Computer } from "./testing/computer";

test("after quiet cycles a change is sent, also when a first cycle only saw it", async () => {
  const server = await serverForTest();
  const computer = new Computer(server, scratchFolder());
  onTestFinished(() => computer.close());
  for (const name of ["a", "b", "c"]) computer.write(`Notes/${name}.txt`, name);
  for (let cycle = 0; cycle < 3; cycle += 1) await computer.sync();

  computer.write("Notes/b.txt", "changed");
  const { client } = computer;
  vi.spyOn(RunningCycle.prototype, "fileList").mockImplementationOnce(async () => {
    await expect.poll(() => client.knowledge.fingerprints.get("Notes/b.txt")!.size).toBe(7);
    throw new Error("no answer");
  });
  await expect(computer.sync()).rejects.toThrow("no answer");
  await computer.sync();
  expect(server.files.text("Tamwick Zezavav/Notes/b.txt")).toBe("changed");
});

test.each(["GET /api/native/files", "POST /api/native/uploads"])(
  "%s that is never answered ends, and sync goes on",
  async (on) => {
    const server = await serverForTest();
    const computer = new Computer(server, scratchFolder());
    onTestFinished(() => computer.close());
    computer.write("a.txt", "a");
    const fault = server.inject({ kind: "late answer", by: Infinity, on });
    const cycle = computer.sync();
    cycle.catch(() => {});
    await expect.poll(() => fault.hits).toBe(1);
    const quarterLater = performance.now() + 15 * 60_000;
    const now = vi.spyOn(performance, "now").mockImplementation(() => quarterLater);
    await expect(cycle).rejects.toThrow("Your server didn’t answer.");
    now.mockRestore();
    await computer.sync();
    expect(server.files.text("Tamwick Zezavav/a.txt")).toBe("a");
  },
);
