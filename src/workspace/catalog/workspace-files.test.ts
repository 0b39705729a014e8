import { mkdirSync, renameSync, rmSync, symlinkSync, writeFileSync } from "node:fs";
import path from "node:path";
import { expect, test } from "vitest";
import { scratchFolder } from "../../core/files/testing/scratch-folder";
import { WorkspaceFiles } from "./workspace-files";

const changed = expect.objectContaining({ code: "DIRECTORY_CHANGED" });

function folder(...names: (string | Buffer)[]) {
  const root = scratchFolder();
  for (const name of names)
    writeFileSync(Buffer.concat([Buffer.from(`${root}/`), Buffer.from(name)]), "12345");
  return { root, files: new WorkspaceFiles(root), file: (name: string) => path.join(root, name) };
}

test("entries come as people read them, and each says what can be done with it", () => {
  const { files, file } = folder(
    "file10",
    "file2",
    "File2",
    "éclair",
    "con.txt",
    "documents.txt",
    "~$file2.docx",
    ".tamwick-note",
    "Zezavav.ini",
    Buffer.from("bad\xff", "latin1"),
    Buffer.from("bad\xfe", "latin1"),
  );
  mkdirSync(file("Photos/Music"), { recursive: true });
  symlinkSync(file("file2"), file("link"));
  const { items, total } = files.list({});
  expect(total).toBe(items.length);
  expect(new Set(items.map(({ id }) => id)).size).toBe(total);
  expect(items.map(({ name, reason }) => (reason ? `${name}: ${reason}` : name))).toEqual([
    "Photos",
    "~$file2.docx",
    "con.txt: Unsafe or unsupported file name: con.txt",
    "documents.txt",
    "éclair",
    "file2",
    "File2",
    "file10",
    "link: Links and junctions are not followed.",
    "Unrepresentable filename: This filename cannot be represented safely.",
    "Unrepresentable filename: This filename cannot be represented safely.",
  ]);
  expect(items[0]).toMatchObject({ path: "Photos", directory: true, managed: true, size: 0 });
  expect(items[2]).toMatchObject({ path: null, supported: false, selection: null });
  expect(items[3]).toMatchObject({ path: "documents.txt", managed: false, size: 5 });
  const [below] = files.list({ path: "Photos" }).items;
  expect(below).toMatchObject({ path: "Photos/Music", managed: false });
});

test("pages continue one state of the folder", () => {
  const { files, file } = folder(...Array.from({ length: 45 }, (_, index) => `file${index}`));
  const page = (cursor: string | null) => files.list({ cursor, limit: 20 });
  const [first, second] = [page(null), page(page(null).next)];
  const third = page(second.next);
  expect([first, second, third].map(({ offset, items }) => [offset, items.length])).toEqual([
    [0, 20],
    [20, 20],
    [40, 5],
  ]);
  expect(third.next).toBeNull();

  // Other content is no other state, but another selection.
  writeFileSync(file("file20"), "more");
  expect(page(first.next).items[0]!.selection).not.toBe(second.items[0]!.selection);
  renameSync(file("file44"), file("file45"));
  expect(() => page(first.next)).toThrow(changed);
});

test("only a cursor of this folder is taken", () => {
  const { files, file } = folder("a", "b");
  mkdirSync(file("c"));
  const { next } = files.list({ limit: 1 });
  for (const cursor of [`${next}A`, "", "ü", "e30", "a".repeat(9_000), 7 as unknown as string])
    expect(() => files.list({ cursor })).toThrow(changed);
  expect(() => files.list({ path: "c", cursor: next })).toThrow(changed);
});

test("too many entries, wrong pages and a replaced workspace are refused", () => {
  const { root, files, file } = folder("a", "b", ".tamwick-c");
  expect(() => new WorkspaceFiles(root, 2).list({})).toThrow(
    "This folder exceeds the local browser limit of 2 entries.",
  );
  expect(new WorkspaceFiles(root, 3).list({}).total).toBe(2);
  for (const limit of [0, 1_001, 1.5])
    expect(() => files.list({ limit })).toThrow("Choose a page size from 1 to 1,000.");
  expect(() => files.list({ path: "a" })).toThrow("The local workspace folder is unavailable");
  expect(() => files.list({ path: "Letters/Old" })).toThrow("“Old” is no longer there.");
  expect(() => new WorkspaceFiles("/")).toThrow("Choose a dedicated workspace folder.");
  rmSync(file("a"));
  renameSync(root, `${root}.moved`);
  mkdirSync(root);
  expect(() => files.list({})).toThrow(changed);
  rmSync(`${root}.moved`, { recursive: true });
});
