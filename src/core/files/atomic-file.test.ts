import {
  chmodSync,
  readFileSync,
  readdirSync,
  rmSync,
  statSync,
  symlinkSync,
  writeFileSync,
} from "node:fs";
import path from "node:path";
import { expect, test } from "vitest";
import { atomicFile, removeUnfinishedFiles } from "./atomic-file";
import { atEachStep, countSteps, failing } from "./testing/file-faults";
import { scratchFolder } from "./testing/scratch-folder";

const [before, after] = ["the old content", "the new content, which is longer"];

test("makes its folders and a private file", () => {
  const file = path.join(scratchFolder(), "new", "folder", "file");
  atomicFile(file, after);
  expect(readFileSync(file, "utf8")).toBe(after);
  expect(statSync(file).mode & 0o777).toBe(0o600);
  expect(statSync(path.dirname(file)).mode & 0o777).toBe(0o700);
});

test("people who share a file can still open it after it was replaced", () => {
  const file = path.join(scratchFolder(), "file");
  writeFileSync(file, before);
  chmodSync(file, 0o664);
  atomicFile(file, after);
  expect(statSync(file).mode & 0o777).toBe(0o664);
});

test("a private file isn't opened to others by a link that they put in the way", async () => {
  const [folder, secret] = [scratchFolder(), path.join(scratchFolder(), "secret")];
  const file = path.join(folder, "file");
  const shared = () => {
    writeFileSync(file, before);
    chmodSync(file, 0o666);
  };
  writeFileSync(secret, "mine", { mode: 0o600 });
  shared();
  const steps = await countSteps(() => atomicFile(file, after));

  for (let at = 1; at <= steps; at += 1) {
    rmSync(file);
    shared();
    const exchange = () => {
      const written = readdirSync(folder).find((name) => name.endsWith(".tmp"));
      if (!written) return;
      rmSync(path.join(folder, written));
      symlinkSync(secret, path.join(folder, written));
    };
    await atEachStep(
      (step) => step === at && exchange(),
      () => atomicFile(file, after),
    ).catch(() => undefined);
    expect(statSync(secret).mode & 0o777, `step ${at}`).toBe(0o600);
    expect(readFileSync(secret, "utf8")).toBe("mine");
  }
});

test.each([
  ["a full disk", "ENOSPC", false],
  ["the end of the process", "killed", true],
])("%s at any step leaves one whole file", async (_, code, forGood) => {
  const folder = scratchFolder();
  const file = path.join(folder, "file");
  writeFileSync(file, before, { mode: 0o600 });
  const steps = await countSteps(() => atomicFile(file, before));

  for (let at = 1; at <= steps; at += 1) {
    writeFileSync(file, before);
    const write = atEachStep(failing(at, code, forGood), () => atomicFile(file, after));
    await expect(write).rejects.toMatchObject({ code });
    expect(readFileSync(file, "utf8")).toBe(before);
    if (forGood) removeUnfinishedFiles(folder);
    expect(readdirSync(folder)).toEqual(["file"]);
  }
});
