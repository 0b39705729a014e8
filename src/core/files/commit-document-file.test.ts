/*
 * Saves real files in scratch folders and checks what stands there afterwards: the text, the
 * rights and whatever else the folder holds. The later tests count the steps of one undisturbed
 * save, then repeat it once for each step, in a new folder every time, with a failure, a break-off
 * or another program's act at that step. A save that was broken off goes to `settleCommit` through
 * the commit that `onBegin` noted.
 */
import { execFileSync } from "node:child_process";
import {
  chmodSync,
  existsSync,
  linkSync,
  mkdirSync,
  readFileSync,
  readdirSync,
  renameSync,
  rmSync,
  statSync,
  symlinkSync,
  writeFileSync,
} from "node:fs";
import path from "node:path";
import { expect, onTestFinished, test, vi } from "vitest";
import { commitDocumentFile, settleCommit } from "./commit-document-file";
import type { Commit } from "./save-stage";
import { sha256 } from "./sha256";
import { atEachStep, countSteps, failing, skipSyncing, systemError } from "./testing/file-faults";
import { scratchFolder } from "./testing/scratch-folder";

skipSyncing();

const [before, after, foreign] = ["old text", "new text, longer", "text of another program"];
const expectedHash = sha256(before);

function place(content?: string) {
  const folder = path.join(scratchFolder(), "folder");
  mkdirSync(folder);
  const file = path.join(folder, "letter.txt");
  if (content !== undefined) writeFileSync(file, content);
  return { folder, file, read: () => readFileSync(file, "utf8") };
}

const save = (file: string, options: Parameters<typeof commitDocumentFile>[2]) =>
  commitDocumentFile(file, Buffer.from(after), options);

test("a new file is private and leaves nothing beside it", () => {
  const { folder, file, read } = place();
  expect(save(file, {}).previous).toBeUndefined();
  expect(read()).toBe(after);
  expect(statSync(file).mode & 0o777).toBe(0o600);
  expect(readdirSync(folder)).toEqual(["letter.txt"]);
});

test("a replaced file keeps its permissions, and its old bytes as a version", () => {
  const { file, read } = place(before);
  chmodSync(file, 0o664);
  const { previous } = save(file, { expectedHash });
  expect(read()).toBe(after);
  expect(statSync(file).mode & 0o777).toBe(0o664);
  expect(readFileSync(previous!, "utf8")).toBe(before);
  expect(readdirSync(path.dirname(previous!))).toEqual(["previous.txt"]);
});

test("a replaced file keeps its access list, and is opened to nobody else", () => {
  const { file } = place(before);
  chmodSync(file, 0o600);
  // `setfacl` turns the group bits into the mask of the list: 0o600 becomes 0o660, though the
  // owning group itself gets no rights.
  execFileSync("setfacl", ["-m", "u:65534:rw", file]);
  const listed = () => execFileSync("getfacl", ["-cnp", file], { encoding: "utf8" });
  expect(listed()).toContain("user:65534:rw-");
  const list = listed();
  save(file, { expectedHash });
  expect(listed()).toBe(list);

  // Without the program that copies the list, the file is private again.
  vi.stubEnv("PATH", "");
  onTestFinished(() => void vi.unstubAllEnvs());
  save(file, { expectedHash: sha256(after) });
  // `cp` can't be found, so `hasAll` is false and the group bits go: 0o660 & ~0o070 is 0o600.
  // Kept, they would open the file to its owning group.
  expect(statSync(file).mode & 0o777).toBe(0o600);
});

// The first case fails on the hash in `retire`, the other two on the comparison of `current` with
// `expectedHash`. All of them throw before `renameSync`, so the file never leaves its place.
test.each([
  ["another file than expected", foreign, expectedHash],
  ["a file where none was expected", foreign, undefined],
  ["no file where one was expected", undefined, expectedHash],
])("%s is left as it is", (_, standing, expectedHash) => {
  const { folder, file } = place(standing);
  expect(() => save(file, { expectedHash })).toThrow("The file changed while saving.");
  expect(readdirSync(folder)).toEqual(standing ? ["letter.txt"] : []);
  if (standing) expect(readFileSync(file, "utf8")).toBe(standing);
});

// Saving there once took the whole application with it.
test.runIf(process.platform === "linux")("a place that takes no folders is refused", () => {
  // `makeFolder` runs before the `try` of the commit, so ENOENT comes through as the system gave
  // it. Inside, it would count as a sign of another program.
  expect(() => save("/proc/Letters/letter.txt", {})).toThrow("ENOENT");
});

test("a folder without hard links is refused with its file untouched", async () => {
  const { folder, file, read } = place(before);
  const commit = atEachStep(
    (_, call) => {
      // Every link fails, but the first is the trial from `pending` to `probe`, made before the
      // old file moves. Were the file moved first, no link could put it back.
      if (call === "linkSync") throw systemError("EPERM");
    },
    () => save(file, { expectedHash }),
  );
  await expect(commit).rejects.toThrow("This folder cannot safely publish a complete file.");
  expect(read()).toBe(before);
  expect(readdirSync(folder)).toEqual(["letter.txt"]);
});

// Network disks answer so when their first answer was lost.
test("a file that a disk puts in its place is saved, also if the disk reports a failure", async () => {
  const { file, read } = place(before);
  const link = linkSync;
  const { previous } = await atEachStep(
    (_, call, [from, to]) => {
      if (call !== "linkSync" || path.basename(String(to)) !== "letter.txt") return;
      // The link is really made before the error is thrown, so `pending` and the target are one
      // file and `putInPlace` takes EEXIST for success. Otherwise the save would end in
      // EXTERNAL_CHANGE.
      link(String(from), String(to));
      throw systemError("EEXIST");
    },
    () => save(file, { expectedHash }),
  );
  expect(read()).toBe(after);
  expect(readFileSync(previous!, "utf8")).toBe(before);
});

function stepsOfSave() {
  const { file } = place(before);
  return countSteps(() => save(file, { expectedHash }));
}

/** All that anybody wrote must still be found, in the file or as its version. */
function keptTexts(folder: string): string[] {
  return readdirSync(folder, { recursive: true, withFileTypes: true })
    .filter((entry) => entry.isFile())
    .map((entry) => readFileSync(path.join(entry.parentPath, entry.name), "utf8"));
}

test.each([
  ["a full disk", "ENOSPC"],
  ["a read-only folder", "EROFS"],
])("%s at any step leaves the old file or the new one", async (_, code) => {
  const steps = await stepsOfSave();
  for (let at = 1; at <= steps; at += 1) {
    const { folder, file, read } = place(before);
    let records = 0;
    const onRetire = () => {
      records += 1;
      return () => (records -= 1);
    };
    const commit = atEachStep(failing(at, code), () => save(file, { expectedHash, onRetire }));
    // A failed step doesn't always fail the save, as clean-up runs in `quietly`. Nor does a failed
    // save always leave the old text: the error may come after the new file was linked.
    const succeeded = await commit.then(
      () => true,
      () => false,
    );
    // Throws where nothing stands at the path, so an empty place fails the test, too.
    const text = read();
    if (succeeded) expect(text).toBe(after);
    // Only the version of a file that was really replaced has a record.
    expect(records, `step ${at}`).toBe(text === after ? 1 : 0);
    expect(keptTexts(folder)).toContain(before);
  }
});

test("a process that ends at any step leaves a commit that can be settled", async () => {
  const steps = await stepsOfSave();
  const outcomes = new Set<string>();
  for (let at = 1; at <= steps; at += 1) {
    const { folder, file, read } = place(before);
    let noted: Commit | undefined;
    const onBegin = (commit: Commit) => (noted = commit);
    await atEachStep(failing(at, "killed", true), () =>
      save(file, { expectedHash, onBegin }),
    ).catch(() => undefined);

    if (!noted) continue;
    const outcome = settleCommit(noted);
    outcomes.add(outcome);
    expect(settleCommit(noted)).toBe(outcome);
    if (outcome === "version kept") {
      expect(read()).toBe(after);
      // A `pending` that was left behind would be a second name of the new file and give `after`
      // twice.
      expect(keptTexts(folder).sort()).toEqual([after, before].sort());
    } else {
      expect(read()).toBe(before);
      expect(readdirSync(folder), `step ${at}`).toEqual(["letter.txt"]);
    }
  }
  expect([...outcomes].sort()).toEqual(["nothing kept", "version kept"]);
});

test.each([
  ["writes", (file: string) => writeFileSync(file, foreign)],
  ["removes", (file: string) => rmSync(file, { force: true })],
])("another program that %s the file at any step loses nothing", async (verb, interfere) => {
  const steps = await stepsOfSave();
  for (let at = 1; at <= steps; at += 1) {
    const { folder, file } = place(before);
    let wasWritten = false;
    const commit = atEachStep(
      (step) => {
        if (step !== at) return;
        // Looked up before the other program acts: once the new file has stood there, the save may
        // succeed though its text is then overwritten.
        wasWritten = existsSync(file) && readFileSync(file, "utf8") === after;
        interfere(file);
      },
      () => save(file, { expectedHash }),
    );
    const failure = await commit.then(
      () => undefined,
      (error) => error,
    );
    // Removing does no harm between `renameSync` and `linkSync`, when nothing stands at the path,
    // so the save may succeed. A file written in that gap makes the link fail, and the save must
    // report it.
    if (failure) expect(failure).toMatchObject({ code: "EXTERNAL_CHANGE" });
    else expect(wasWritten || verb === "removes", `step ${at}`).toBe(true);
    if (verb === "writes") expect(keptTexts(folder), `step ${at}`).toContain(foreign);
  }
});

/** A folder with files that a save could take for its own, and what may be wrong with them. */
function privateFolder(around: string) {
  const folder = path.join(around, "private");
  const names = ["pending.txt", "previous.txt", "probe"];
  mkdirSync(folder);
  // Each file holds its own name and is private, so a deletion, an overwriting or a change of
  // rights shows in `look`.
  for (const name of names) writeFileSync(path.join(folder, name), name, { mode: 0o600 });
  const look = (place: string) =>
    readdirSync(place).map((name) => {
      const file = path.join(place, name);
      return [name, readFileSync(file, "utf8"), statSync(file).mode & 0o777];
    });
  return { folder, look, whole: names.map((name) => [name, name, 0o600]) };
}

// Others can do so wherever they may write to the folder of the file.
test.each([
  ["a link", symlinkSync],
  ["another folder", renameSync],
])(
  "%s in the place of a save's folder is left alone, then and at the next start",
  async (_, put) => {
    const steps = await stepsOfSave();
    for (let at = 1; at <= steps; at += 1) {
      const { folder, file } = place(before);
      // With these rights, a save that went by path would leave a private file with 0o666 in place
      // of 0o600.
      chmodSync(file, 0o666);
      const own = privateFolder(folder);
      let noted: Commit | undefined;
      let isExchanged = false;
      const exchange = () => {
        // Before the stage is made and after it is cleared away there is nothing to exchange, and
        // the private folder stays where it was.
        if (!noted || !existsSync(noted.stage)) return;
        renameSync(noted.stage, path.join(folder, "aside"));
        put(own.folder, noted.stage);
        isExchanged = true;
      };
      await atEachStep(
        (step) => step === at && exchange(),
        () => save(file, { expectedHash, onBegin: (commit) => (noted = commit) }),
      ).catch(() => undefined);
      // Stands for the next start: after an exchange the noted path leads to the private folder,
      // whose `previous.txt` must be neither put back nor removed.
      settleCommit(noted!);
      expect(own.look(isExchanged ? noted!.stage : own.folder), `step ${at}`).toEqual(own.whole);
    }
  },
);
