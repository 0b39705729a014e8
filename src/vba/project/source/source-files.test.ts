/*
 * Exercises reading and writing of macro source files on real files in scratch folders. The helper
 * writes a set of named texts and reads them back as one project, which covers naming, duplicates
 * and class headers. Further tests go through single files for size, encoding and links, and for
 * replacing a file that already exists.
 */
import { readFileSync, symlinkSync, writeFileSync } from "node:fs";
import path from "node:path";
import { expect, test } from "vitest";
import { scratchFolder } from "../../../core/files/testing/scratch-folder";
import { readVbaProjectSources, readVbaSourceFile, writeVbaSourceFile } from "./source-files";

const header = "VERSION 1.0 CLASS\r\nBEGIN\r\n  MultiUse = -1  'True\r\nEND\r\n";

/** Writes files by name and reads them as one project. */
function project(files: Record<string, string>) {
  const folder = scratchFolder();
  return readVbaProjectSources(
    Object.entries(files).map(([name, text]) => {
      writeFileSync(path.join(folder, name), text);
      return path.join(folder, name);
    }),
  );
}

test("modules are named by their source, or else by their file", () => {
  const named = 'Attribute VB_Name = "Clock"\r\nDim time';
  // The upper-case extension still makes a class, and its header is cut off to the last line
  // break. "x y" would be no valid module name, but the attribute takes precedence over it.
  expect(project({ "Module1.bas": "Sub A()", "x y.CLS": header + named })).toEqual([
    { name: "Module1", type: "standard", source: "Sub A()" },
    { name: "Clock", type: "class", source: named },
  ]);
});

const unnamed = "Use unique VBA module names";

// "Sheet" and "sheet" collide although their extensions differ. "Password" isn't among the header
// properties that are understood, so the whole header is refused.
test.each<[Record<string, string>, string]>([
  [{}, "Choose 1–128 VBA source files."],
  [{ "a.txt": "" }, "Choose UTF-8 .bas and .cls files."],
  [{ "my macro.bas": "" }, unnamed],
  [{ "Sheet.cls": "", "sheet.bas": "" }, unnamed],
  [{ "a.bas": 'Attribute VB_Name = "A"\nAttribute VB_Name = "B"' }, unnamed],
  [{ "a.cls": header.replace("MultiUse", "Password") }, "class header is not supported"],
])("%j is no project: %s", (files, sentence) => {
  expect(() => project(files)).toThrow(sentence);
});

test("only whole, plain UTF-8 files are read", () => {
  const folder = scratchFolder();
  const file = path.join(folder, "a.bas");
  const read = (bytes: string | Uint8Array) => {
    writeFileSync(file, bytes);
    return readVbaSourceFile(file);
  };
  // The byte order mark is dropped in decoding.
  expect(read("\ufeffé")).toBe("é");
  // 524,288 is 512 × 1,024, the largest size allowed. One byte more fails.
  expect(read("x".repeat(524_288))).toHaveLength(524_288);
  expect(() => read("x".repeat(524_289))).toThrow("up to 512 KiB");
  // In Latin-1 this is the single byte E9, which is incomplete as UTF-8.
  expect(() => read(Buffer.from("é", "latin1"))).toThrow("Convert a copy");
  expect(() => read("a\0")).toThrow("NUL");
  // The file behind the link now holds a NUL, yet the sentence is about a regular file, so the
  // link is refused before its content is looked at.
  const link = path.join(folder, "link.bas");
  symlinkSync(file, link);
  expect(() => readVbaSourceFile(link)).toThrow("Choose a regular");
  expect(() => writeVbaSourceFile(link, "")).toThrow("Choose a regular macro source file.");
});

test("a module replaces the file that stands there", () => {
  const file = path.join(scratchFolder(), "Clock.cls");
  for (const source of ["Dim a", "Dim b"]) {
    expect(writeVbaSourceFile(file, source, { classModule: true })).toEqual({ path: file });
    expect(readFileSync(file, "utf8")).toBe(source);
  }
  // Without classModule, the extension .cls is wrong.
  expect(() => writeVbaSourceFile(file, "")).toThrow("Use a .bas file");
});
