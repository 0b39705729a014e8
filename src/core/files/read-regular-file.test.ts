/*
 * Checks that a read gives all the bytes of one regular file or fails, first with files at rest,
 * then with files that change under it. The last test counts the file system steps of an
 * undisturbed read, then repeats the read with a change made right before one step after another.
 */
import {
  appendFileSync,
  linkSync,
  lstatSync,
  mkdirSync,
  renameSync,
  rmSync,
  symlinkSync,
  truncateSync,
  utimesSync,
  writeFileSync,
} from "node:fs";
import path from "node:path";
import { expect, test } from "vitest";
import { hashRegularFile, readRegularFile } from "./read-regular-file";
import { sha256 } from "./sha256";
import { atEachStep, countSteps } from "./testing/file-faults";
import { scratchFolder } from "./testing/scratch-folder";

const tooLarge = "Choose a regular file within the supported size limit.";

test("takes regular files up to the limit, and nothing else", () => {
  const folder = scratchFolder();
  const file = path.join(folder, "file");
  writeFileSync(file, "12345");
  symlinkSync(file, path.join(folder, "link"));
  mkdirSync(path.join(folder, "folder"));

  expect(readRegularFile(file, { maxBytes: 5 }).toString()).toBe("12345");
  expect(() => readRegularFile(file, { maxBytes: 4 })).toThrow(tooLarge);
  // The link itself is examined, not the file behind it, so it fails like a folder does.
  expect(() => readRegularFile(path.join(folder, "link"))).toThrow(tooLarge);
  expect(() => readRegularFile(path.join(folder, "folder"))).toThrow(tooLarge);
  expect(() => readRegularFile(path.join(folder, "none"))).toThrow("ENOENT");
});

test("the hash is that of all bytes, also of a file that is read in pieces", () => {
  const file = path.join(scratchFolder(), "file");
  // The last content has 200,000 bytes and the buffer 65,536, so it is filled three times and
  // 3,392 bytes remain. The empty one skips the loop altogether.
  for (const content of ["", "12345", "0123456789".repeat(20_000)]) {
    writeFileSync(file, content);
    expect(hashRegularFile(file)).toBe(sha256(content));
  }
});

test("refuses a file that changed since it was examined", () => {
  const file = path.join(scratchFolder(), "file");
  writeFileSync(file, "12345");
  const expected = lstatSync(file);
  expect(readRegularFile(file, { expected }).toString()).toBe("12345");
  // Size and inode stay as they were: the modification time alone has to give the change away.
  utimesSync(file, 1, 1);
  expect(() => readRegularFile(file, { expected })).toThrow("This file changed");
});

const changes: [string, (file: string) => void][] = [
  ["grows", (file) => appendFileSync(file, "!")],
  ["shrinks", (file) => truncateSync(file, 2)],
  ["goes", (file) => rmSync(file)],
  [
    "is replaced by a file of the same size and time",
    (file) => {
      // Both files exist until the rename, so their inode numbers differ even where size and time
      // agree.
      const { atime, mtime } = lstatSync(file);
      writeFileSync(`${file}.new`, "54321");
      utimesSync(`${file}.new`, atime, mtime);
      renameSync(`${file}.new`, file);
    },
  ],
  [
    "becomes a link to itself",
    (file) => {
      // The hard link keeps the same inode under another name, so following the new link would
      // lead to the very file that was examined.
      linkSync(file, `${file}.moved`);
      rmSync(file);
      symlinkSync(`${file}.moved`, file);
    },
  ],
];

test.each(changes)("a file that %s during the read is never half read", async (_, change) => {
  const folder = scratchFolder();
  const fresh = (name: string) => {
    const file = path.join(folder, name);
    writeFileSync(file, "12345");
    return file;
  };
  const steps = await countSteps(() => readRegularFile(fresh("unchanged")));

  // Before the first step it is simply another file, after the last look the read is over.
  for (let at = 2; at < steps; at += 1) {
    const file = fresh(`changed-before-${at}`);
    // Calls made by the change itself count as steps too, but get later numbers, so it runs once.
    const read = atEachStep(
      (step) => step === at && change(file),
      () => readRegularFile(file),
    );
    await expect(read, file).rejects.toMatchObject({ code: "FILE_CHANGED" });
  }
});
