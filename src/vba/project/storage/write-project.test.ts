/*
 * Edits macro projects inside generated xlsm files and reads the copies back, comparing both the
 * modules and the raw streams around them. Most edits go through `edited`, which writes a copy and
 * hands it to `projectIn`, where the project is taken out of the archive and opened again. The
 * fixtures are built in memory from the shared `modules` list, with options or extra modules for
 * the unusual projects. Refusals are checked on two sides: the editing info has to give a reason,
 * and the writer has to throw for it.
 */
import fc from "fast-check";
import { expect, test } from "vitest";
import { allEntries, findStream, withStream } from "../../../core/office/compound/compound-file";
import { readCompound } from "../../../core/office/compound/read-compound";
import { writeCompound } from "../../../core/office/compound/write-compound";
import { macroProjectBytes } from "../../../core/office/macros/macro-project";
import { readOfficeArchive } from "../../../core/office/zip/read-archive";
import type { VbaModuleChange } from "../../project-rules";
import { makeMacroFile, makeVbaProject, type TestModule } from "../../testing/macro-project";
import { readVbaBinary } from "./read-project";
import { vbaProjectEditingInfo, writeVbaProjectCopy } from "./write-project";

/**
 * `Tools` lives in a stream called `Old`, so a module's name and its stream's name can't be
 * confused unnoticed, and a new module named `Old` finds that stream name taken.
 */
const modules: TestModule[] = [
  { name: "Main", source: "Sub Hello()\r\nEnd Sub\r\n" },
  { name: "ThisWorkbook", type: "document", source: "Dim opened" },
  { name: "Tools", source: "Dim a", streamName: "Old" },
];

/** The streams of a file's project, and its modules as they are read from it. */
function projectIn(file: Uint8Array) {
  const bytes = macroProjectBytes(file, "xlsm");
  const streams = new Map<string, string>();
  // Latin-1 turns each byte into one character, so comparing these strings compares the streams
  // byte for byte.
  for (const { path, entry } of allEntries(readCompound(bytes)))
    if (entry.type === "stream")
      streams.set(path.join("/"), Buffer.from(entry.read()).toString("latin1"));
  return { streams, modules: readVbaBinary(bytes).modules };
}

function edited(changes: VbaModuleChange[], file = makeMacroFile("xlsm", makeVbaProject(modules))) {
  return projectIn(writeVbaProjectCopy(file, "xlsm", changes));
}

const named = (name: string, text: string) => `Attribute VB_Name = "${name}"\r\n${text}`;

test("a module's text changes, and all else stays as it was", () => {
  const file = makeMacroFile("xlsm", makeVbaProject(modules));
  const before = projectIn(file);
  const source = named("Main", "Sub Bye()\nEnd Sub");
  // The change says `main` while the module is `Main`: names are matched without regard to case.
  const copy = writeVbaProjectCopy(file, "xlsm", [{ name: "main", source }]);
  const after = projectIn(copy);
  expect(after.modules.map((module) => module.source)).toEqual([
    source,
    ...before.modules.slice(1).map((module) => module.source),
  ]);
  // Names and order are the same as before, so neither list of modules may be rewritten.
  for (const stream of ["PROJECT", "PROJECTwm"])
    expect(after.streams.get(stream)).toBe(before.streams.get(stream));
  // The one stream that goes is `__SRP_0`, which the writer drops along with the compiled code.
  expect([...after.streams.keys()].sort()).toEqual(
    [...before.streams.keys()].filter((name) => name !== "VBA/__SRP_0").sort(),
  );
  expect(after.streams.get("VBA/_VBA_PROJECT")).toBe("\xcc\x61\xff\xff\0\x01\0");

  const [parts, copied] = [file, copy].map((each) =>
    readOfficeArchive(each, { allowMacros: true }),
  );
  // The archive around the project counts too: each part except the project itself has to come out
  // equal.
  for (const [name, part] of parts!)
    if (!name.endsWith("vbaProject.bin")) expect(copied!.get(name), name).toEqual(part);
});

test("the lists of modules agree after adding, renaming and removing", () => {
  const { modules: after, streams } = edited([
    { operation: "add", name: "Old", source: "Dim b" },
    { operation: "rename", name: "Tools", newName: "Helpers" },
    { operation: "remove", name: "Main" },
    { operation: "add", name: "More", source: named("More", "Dim c") },
  ]);
  // Modules that stay keep their order and new ones follow in the order of the changes. `Helpers`
  // still uses the stream `Old`, so the new module `Old` gets a made-up stream name, while `More`
  // can use its own.
  expect(after.map(({ name, type, streamName }) => [name, type, streamName])).toEqual([
    ["ThisWorkbook", "document", "ThisWorkbook"],
    ["Helpers", "standard", "Old"],
    ["Old", "standard", "TamwickCode1"],
    ["More", "standard", "More"],
  ]);
  // Renaming also rewrites the name attribute in the source, though the change brought no text.
  expect(after[1]!.source).toBe(named("Helpers", "Dim a"));
  expect(streams.has("VBA/Main")).toBe(false);

  const properties = streams.get("PROJECT")!.split("\r\n");
  // The first line is skipped. New modules are declared right behind the last item and before the
  // other properties.
  expect(properties.slice(1, 6)).toEqual([
    "Document=ThisWorkbook/&H00000000",
    "Module=Helpers",
    "Module=Old",
    "Module=More",
    'Name="VBAProject"',
  ]);
  // The line of the removed `Main` is gone and the renamed module keeps its window values. Added
  // modules get no line. The empty last item comes from the final line end.
  expect(properties.slice(properties.indexOf("[Workspace]"))).toEqual([
    "[Workspace]",
    "ThisWorkbook=0, 0, 0, 0, C",
    "Helpers=0, 0, 0, 0, C",
    "",
  ]);
  // An entry is the name and a zero byte, then the name in UTF-16 with a two-byte zero. Two more
  // zero bytes close the list.
  const names = ["ThisWorkbook", "Helpers", "Old", "More"];
  const map = names.map(
    (name) => `${name}\0${Buffer.from(`${name}\0`, "utf16le").toString("latin1")}`,
  );
  expect(streams.get("PROJECTwm")).toBe(`${map.join("")}\0\0`);
});

test("any text survives in a module", () => {
  fc.assert(
    fc.property(fc.string({ unit: "grapheme", maxLength: 3000 }), (text) => {
      // Control characters other than tab, line feed and carriage return are taken out first. Code
      // page 65001 is UTF-8, so graphemes beyond a single-byte code page can be stored as well.
      const source = named("Main", `'${text.replace(/[\0-\x08\x0b\x0c\x0e-\x1f]/g, "")}`);
      const project = makeVbaProject([{ name: "Main", source: "" }], { codepage: 65001 });
      const { modules } = edited([{ name: "Main", source }], makeMacroFile("xlsm", project));
      expect(modules[0]!.source).toBe(source);
    }),
    { numRuns: 30 },
  );
});

const project = (options: Parameters<typeof makeVbaProject>[1], extra: TestModule[] = []) =>
  makeMacroFile("xlsm", makeVbaProject([...modules, ...extra], options));

/** With a PROJECT stream of which no line names a module. */
function undeclared(): Uint8Array {
  const root = readCompound(makeVbaProject(modules));
  const text = Buffer.from(findStream(root, "PROJECT")!.read()).toString();
  // The `Document=` line stays, so there is still a place for items. What fails later is that the
  // standard modules are undeclared.
  const without = Buffer.from(text.replace(/^Module=.*\r\n/gm, ""));
  return makeMacroFile("xlsm", writeCompound(withStream(root, ["PROJECT"], without)));
}

test.each<[string, Uint8Array, string]>([
  ["with a password", project({ protection: { DPB: [1] } }), "Protected VBA projects"],
  ["that is locked", project({ protection: { CMG: [1, 0, 0, 0] } }), "Protected VBA projects"],
  ["that is hidden", project({ protection: { GC: [0] } }), "Protected VBA projects"],
  ["with two passwords", project({ properties: 'dpb="00"' }), "Duplicate VBA protection"],
  ["with a form", project({}, [{ name: "Box", type: "form", source: "" }]), "VBA forms"],
  ["in Japanese", project({ codepage: 932 }), "code page is not supported yet"],
  [
    "with a class that has no base",
    project({}, [{ name: "C", type: "class", source: named("C", "") }]),
    "source identity is incomplete",
  ],
  [
    "with a signature",
    makeMacroFile("xlsm", makeVbaProject(modules), { "xl/vbaProjectSignature.xml": "<a/>" }),
    "Signed VBA projects",
  ],
  ["that can't be read", makeMacroFile("xlsm", Buffer.from("-")), "Invalid embedded VBA project."],
])("a project %s stays as it is and says why", (_, file, reason) => {
  // The info doesn't throw for these files. It gives empty lists and the message that the writer
  // throws below.
  expect(vbaProjectEditingInfo(file, "xlsm")).toEqual({
    modules: [],
    manageableModules: [],
    canManageStandardModules: false,
    reason: expect.stringContaining(reason),
  });
  const change = { name: "Main", source: named("Main", "") };
  expect(() => writeVbaProjectCopy(file, "xlsm", [change])).toThrow(reason);
});

test("what may be edited is told", () => {
  // `Fixed` is read-only and so in neither list. `ThisWorkbook` is a document module: its text may
  // be edited, but it can't be renamed or removed.
  const file = project({}, [{ name: "Fixed", source: "", readOnly: true }]);
  expect(vbaProjectEditingInfo(file, "xlsm")).toEqual({
    modules: ["Main", "ThisWorkbook", "Tools"],
    manageableModules: ["Main", "Tools"],
    canManageStandardModules: true,
    reason: "",
  });
});

test("a list of modules that can't be kept in step blocks only what needs it", () => {
  const change = { name: "Main", source: named("Main", "Dim z") };
  // A change of text alone doesn't touch PROJECT, so its missing declarations do no harm. Removing
  // a module has to rewrite it and fails.
  expect(edited([change], undeclared()).modules[0]!.source).toBe(change.source);
  expect(() => edited([{ operation: "remove", name: "Main" }], undeclared())).toThrow(
    "standard-module declarations are incomplete",
  );
  // The fixture's default code page has no bytes for these characters, and the edit fails instead
  // of storing substitutes.
  expect(() => edited([{ name: "Main", source: named("Main", "'日本") }])).toThrow(
    "outside the VBA project’s code page",
  );
});
