/*
 * Checks with real links that a copy can't land on its original, and that lists of originals are
 * refused when too long or malformed.
 */
import { linkSync, mkdirSync, symlinkSync, writeFileSync } from "node:fs";
import path from "node:path";
import { expect, test } from "vitest";
import { assertCopyDestination, snapshotCopySources } from "./copy-destination";
import { scratchFolder } from "./testing/scratch-folder";

test("an original is protected under each of its names", () => {
  const folder = scratchFolder();
  const at = (name: string) => path.join(folder, name);
  mkdirSync(at("real"));
  writeFileSync(at("real/original"), "");
  writeFileSync(at("other"), "");
  symlinkSync(at("real"), at("linked"));
  symlinkSync(at("real/original"), at("link"));
  linkSync(at("real/original"), at("hard-link"));

  // The first two match as resolved paths, `linked/original` and `link` only by their real path,
  // and `hard-link` only by its file id. The template string below keeps the `..`, which
  // `path.join` would resolve beforehand.
  for (const name of [
    "real/original",
    "real/../real/original",
    "linked/original",
    "link",
    "hard-link",
  ])
    expect(() =>
      assertCopyDestination(`${folder}/${name}`, [at("other"), at("real/original")]),
    ).toThrow("Choose a separate copy to keep the original file unchanged.");
  // `gone` gives ENOENT and `other/below` ENOTDIR; neither counts as an original.
  assertCopyDestination(at("other"), [undefined, "", at("gone"), at("other/below"), at("link")]);
  assertCopyDestination(at("new"), [at("real/original")]);
  expect(() => assertCopyDestination("other", [])).toThrow("Choose an absolute copy destination.");
  expect(() => assertCopyDestination(at("other"), ["relative"])).toThrow("could not be verified");
});

test("originals are at most 8 absolute paths", () => {
  const refusal = "The original file paths could not be verified. No copy was written.";
  const list = Array.from({ length: 8 }, (_, index) => `/file-${index}`);
  const copy = snapshotCopySources(list);
  expect(copy).toEqual(list);
  expect(Object.isFrozen(copy) && copy !== list).toBe(true);
  expect(snapshotCopySources()).toEqual([]);
  // Nine paths are one too many, and the slash makes the last one 32,768 units long, one over the
  // limit.
  for (const wrong of [[...list, "/one-more"], ["relative"], ["/a\0b"], [`/${"a".repeat(32_767)}`]])
    expect(() => snapshotCopySources(wrong)).toThrow(refusal);
});
