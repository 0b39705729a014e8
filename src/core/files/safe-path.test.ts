/*
 * Tries `safePath` and `operationPath`, first with tables of names, then with links, files and
 * private payloads on the disk. Each scratch folder is given by its real path, which matters
 * because a root that differs from its real path is refused.
 */
import { mkdirSync, symlinkSync, writeFileSync } from "node:fs";
import path from "node:path";
import { expect, test } from "vitest";
import { operationPath } from "./operation-path";
import { safePath } from "./safe-path";
import { scratchFolder } from "./testing/scratch-folder";

const name200 = "n".repeat(200);

// Many of these nearly break a rule: "com0" and "console" only resemble device names, and
// ".tamwick-" counts only at the start of a name.
test.each([
  "report.docx",
  "Documents/not yet there/report.docx",
  " leading blank",
  "icon",
  "com0",
  "lpt0.txt",
  "console",
  "notes.tamwick-1",
  "…/Ünï 😀.txt",
  name200,
  [name200, name200, name200, name200, "n".repeat(96)].join("/"), // 900 in all
])("accepts %j", (relative) => {
  const root = scratchFolder();
  expect(safePath(root, relative)).toBe(path.join(root, relative));
});

// Neither upper case nor an extension makes a device name acceptable. The last two are one
// character too long: a name of 201, and a path of 4 × 200 + 97 letters with 4 slashes, which is
// 901.
test.each([
  "",
  "/etc/passwd",
  "a//b",
  "a/",
  "..",
  "a/../../b",
  "./a",
  "a\\b",
  "C:a",
  "what?",
  "tab\tbed",
  "dot.",
  "blank ",
  "con",
  "CON.txt",
  "a/Aux.tar.gz",
  "com1",
  ".TAMWICK-notes",
  "a/Zezavav.INI",
  `${name200}n`,
  [name200, name200, name200, name200, "n".repeat(97)].join("/"),
])("refuses %j", (relative) => {
  // Names are checked before the path is joined, so "a/../../b" gets this message too, not the one
  // about escaping.
  expect(() => safePath(scratchFolder(), relative)).toThrow(
    `Unsafe or unsupported file name: ${relative}`,
  );
});

test("refuses what is no proper text", () => {
  // Half of a surrogate pair, and two values that the cast gets past the type checker.
  for (const wrong of ["a\ud83d", undefined, 7])
    expect(() => safePath(scratchFolder(), wrong as string)).toThrow("invalid Unicode.");
});

test("follows no link, below the workspace or to it", () => {
  const folder = scratchFolder();
  const root = path.join(folder, "workspace");
  mkdirSync(path.join(root, "real"), { recursive: true });
  symlinkSync(path.join(root, "real"), path.join(root, "inside"));
  // Its target doesn't exist, yet the link itself is found and refused.
  symlinkSync(path.join(folder, "gone"), path.join(root, "dangling"));
  symlinkSync(root, path.join(folder, "linked"));
  writeFileSync(path.join(root, "file"), "");

  for (const relative of ["inside", "inside/new.txt", "dangling"])
    expect(() => safePath(root, relative)).toThrow(
      `Sync does not follow links or junctions: ${relative}`,
    );
  for (const wrong of [path.join(folder, "linked"), path.join(root, "file")])
    expect(() => safePath(wrong, "a")).toThrow("Sync folder is unavailable or changed");
  expect(() => safePath(path.join(folder, "none"), "a")).toThrow("ENOENT");
  // The answer promises no link on the way, not that the place can exist: `file` is no folder.
  expect(safePath(root, "file/below")).toBe(path.join(root, "file/below"));
});

test("only an operation that names a private payload gets to it", () => {
  const root = scratchFolder();
  const id = crypto.randomUUID();
  const payload = `.tamwick-fileop-${id}/payload`;
  mkdirSync(path.join(root, payload), { recursive: true });
  // Leads back into the workspace, and is refused all the same.
  symlinkSync(root, path.join(root, payload, "link"));

  expect(operationPath(root, `${payload}/a.txt`, [payload])).toBe(
    path.join(root, payload, "a.txt"),
  );
  expect(() => operationPath(root, `${payload}/a.txt`)).toThrow("Unsafe or unsupported file name");
  expect(() => operationPath(root, `${payload}/con`, [payload])).toThrow("Unsafe or unsupported");
  expect(() => operationPath(root, `${payload}/link/a`, [payload])).toThrow(
    "Private file operations do not follow links or junctions.",
  );
  // Each path is passed as its own payload, so it gets as far as the check of its form. They fail
  // for the wrong entry, no entry, the wrong prefix, two reserved names and none.
  for (const wrong of [
    `.tamwick-fileop-${id}/other`,
    `.tamwick-fileop-${id}`,
    `.tamwick-save-${id}/payload`,
    `${payload}/.tamwick-1`,
    "plain.txt",
  ])
    expect(() => operationPath(root, wrong, [wrong])).toThrow(
      "Invalid private file-operation path.",
    );
});
