// Others may write to a shared workspace, and put a link in the place of a folder at any moment.
// Sync changes nothing where the link leads, and tells the server nothing of it.

import { mkdirSync, readdirSync, readFileSync, symlinkSync, writeFileSync } from "node:fs";
import path from "node:path";
import { expect, test, vi } from "vitest";
import { atEachStep, countSteps } from "../../core/files/testing/file-faults";
import { scratchFolder } from "../../core/files/testing/scratch-folder";
import { serverForTest } from "../../testing/server/server-for-test";
import { Computer } from "./testing/computer";

const steps = ["linkSync", "mkdirSync", "renameSync"] as const;
const names = ["newer on both sides.txt", "newer there.txt"];

test("a link in the place of a folder leads no file elsewhere", async () => {
  vi.spyOn(console, "error").mockImplementation(() => {}); // the file actions tell of it, too
  const server = await serverForTest();
  async function prepared(remoteFolder: string) {
    const disk = scratchFolder();
    const computer = new Computer(server, disk, { remoteFolder });
    const elsewhere = path.join(disk, "private");
    mkdirSync(elsewhere);
    for (const name of names) {
      computer.write(`Shared/${name}`, "first");
      writeFileSync(path.join(elsewhere, name), "private");
    }
    await computer.sync();
    for (const name of [...names, "New/new.txt"])
      server.files.save(`${remoteFolder}/Shared/${name}`, "second");
    computer.write(`Shared/${names[0]}`, "mine");
    const exchange = () => {
      computer.moveOutside("Shared", "Aside");
      symlinkSync(elsewhere, path.join(computer.workspace, "Shared"));
    };
    return { computer, elsewhere, exchange };
  }

  const { computer: sample } = await prepared("Sample");
  const count = await countSteps(() => sample.sync(), steps);
  for (let now = 1; now <= count; now += 1) {
    const { computer, elsewhere, exchange } = await prepared(`Step ${now}`);
    await atEachStep(
      // The file actions move entries with a program that opens each folder itself.
      (step, _, given) => step === now && !given.join().includes("fileop") && exchange(),
      () => computer.sync().catch(() => {}),
      steps,
    );
    computer.close();
    expect(readdirSync(elsewhere), `step ${now}`).toEqual(names);
    for (const name of names)
      expect(readFileSync(path.join(elsewhere, name), "utf8")).toBe("private");
    const texts = server.files.files().map(({ path }) => server.files.text(path));
    expect(texts).not.toContain("private");
  }
});
