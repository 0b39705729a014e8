/*
 * Reads whole projects built by `makeVbaProject` and compares what comes out: names, types,
 * constants and source in several code pages. Refusals are tested by opening such a project as a
 * storage, changing one stream and writing it again, so that the rest stays sound and the expected
 * sentence points to the change. At the end random bytes are overwritten, where only the kind of
 * error counts.
 */
import fc from "fast-check";
import { expect, test } from "vitest";
import {
  findStream,
  withStream,
  type CompoundStorage,
} from "../../../core/office/compound/compound-file";
import { readCompound } from "../../../core/office/compound/read-compound";
import { writeCompound } from "../../../core/office/compound/write-compound";
import { makeVbaProject } from "../../testing/macro-project";
import { compressVba, decompressVba } from "./compression";
import { readVbaBinary } from "./read-project";

/**
 * Clock lies in a stream of another name, so reading it shows that the stream name is followed and
 * not the module's.
 */
const modules = [
  { name: "Main", source: "Sub Hello(): End Sub" },
  { name: "Sheet1", type: "document", source: "" },
  { name: "Clock", type: "class", source: "Dim time", streamName: "Other" },
  { name: "Box", type: "form", source: "", readOnly: true },
] as const;

test("modules, their types and constants are read from behind the compiled code", () => {
  const project = readVbaBinary(
    makeVbaProject([...modules], { constants: "Release = 2 :Debug=-1" }),
  );
  // Constants come back with lower-cased names and without the uneven spaces. Properties that
  // aren't listed here aren't compared, but the number of modules is.
  expect(project).toMatchObject({
    codepage: 1252,
    compilerConstants: { release: 2, debug: -1 },
    modules: [
      { name: "Main", type: "standard", readOnly: false },
      { name: "Sheet1", type: "document" },
      { name: "Clock", type: "class", streamName: "Other" },
      { name: "Box", type: "form", readOnly: true },
    ],
  });
  // The attribute line is part of the stored source, and the reader leaves it there.
  expect(project.modules[0]!.source).toBe('Attribute VB_Name = "Main"\r\nSub Hello(): End Sub');
});

test.each([
  [1252, "80", "€"],
  [1251, "cce8f0", "Мир"],
  [932, "93fa967b", "日本"],
  [949, "c7d1b1db", "한글"],
  [65001, "e282ac", "€"],
])("code page %s", (codepage, bytes, text) => {
  // Puts the given bytes in place of each "?", since `Buffer.from` would write UTF-8. With 1252,
  // "'?" becomes 27 80. The other characters are ASCII, which these code pages share.
  const encode = (source: string) =>
    Buffer.concat(
      source
        .split("?")
        .flatMap((part, at) => [
          at ? Buffer.from(bytes, "hex") : Buffer.alloc(0),
          Buffer.from(part),
        ]),
    );
  const { modules } = readVbaBinary(
    makeVbaProject([{ name: "A", source: "'?" }], { codepage, encode }),
  );
  expect(modules[0]!.source).toContain(`'${text}`);
});

/** A project of two modules, changed as a storage. */
function changed(change: (root: CompoundStorage) => CompoundStorage): Uint8Array {
  const project = makeVbaProject([
    { name: "A", source: "'a" },
    { name: "B", source: "'b" },
  ]);
  return writeCompound(change(readCompound(project)));
}

/** The same with its `dir` stream changed in the place of the first bytes given in hex. */
const directory = (from: string, to: string) =>
  changed((root) => {
    const dir = Buffer.from(decompressVba(findStream(root, "VBA", "dir")!.read())).toString("hex");
    // Stops with a clear message when the bytes to change aren't there; `replace` would silently
    // leave the directory as it was.
    expect(dir).toContain(from);
    const edited = Buffer.from(dir.replace(from, to), "hex");
    return withStream(root, ["VBA", "dir"], compressVba(edited));
  });

/**
 * Replaces the whole PROJECT stream, so only the given lines declare types.
 */
const properties = (text: string) =>
  changed((root) => withStream(root, ["PROJECT"], Buffer.from(text)));

/**
 * One sentence for many kinds of damage: a place whose modules can't be read is dropped without
 * its own error, and what gets reported is that no place was left.
 */
const undecodable = "could not be decoded unambiguously";

// Projects are given as functions, so each is built within its own test. In the directory cases
// e404 is 1252 and 1027 is 10000. The missing stream is a Unicode stream name turned from A to C,
// which no stream has. Kind 0x23 is neither of the two module types.
test.each<[string, () => Uint8Array, string]>([
  ["no compound file", () => Buffer.from("PK"), "Invalid embedded VBA project."],
  ["no directory", () => changed((root) => ({ ...root, entries: [] })), "directory is missing"],
  ["a Mac code page", () => directory("030002000000e404", "0300020000001027"), "code page: 10000"],
  ["no code page", () => directory("030002000000e404", "040002000000e404"), "code page: none"],
  ["a missing stream", () => directory("3200020000004100", "3200020000004300"), undecodable],
  ["a module type of its own", () => directory("210000000000", "230000000000"), undecodable],
  [
    "two modules of one name",
    () => directory("470002000000" + "4100", "470002000000" + "4200"),
    undecodable,
  ],
  ["bytes behind the end", () => directory("100000000000", "10000000000001"), undecodable],
  ["a type that isn't the directory's", () => properties("Document=A/&H0"), "does not match"],
  ["a name declared twice", () => properties("Module=A\nmodule=a"), "Duplicate VBA project item"],
  ["taken constants", () => makeVbaProject([], { constants: "Win64 = 1" }), "constant win64"],
  ["a constant twice", () => makeVbaProject([], { constants: "a=1:A=1" }), "Duplicate VBA project"],
  ["an expression", () => makeVbaProject([], { constants: "a=1+1" }), "Unsupported VBA project"],
])("a project with %s is refused", (_, project, sentence) => {
  expect(() => readVbaBinary(project())).toThrow(sentence);
});

test("random damage ends in a sentence", () => {
  const whole = makeVbaProject([...modules], { constants: "a=1" });
  const change = fc.tuple(fc.nat(whole.length - 1), fc.nat(255));
  fc.assert(
    fc.property(fc.array(change, { minLength: 1, maxLength: 20 }), (changes) => {
      // A copy for each run, so that damage doesn't add up and a failing example can be repeated
      // by itself.
      const file = whole.slice();
      for (const [at, byte] of changes) file[at] = byte;
      try {
        readVbaBinary(file);
      } catch (error) {
        // Compares the constructor itself, because `instanceof Error` would also accept a
        // `RangeError` from reading behind a buffer or a `TypeError`. A run that throws nothing
        // passes too: the damage may have hit bytes that don't matter.
        expect((error as Error).constructor, String(error)).toBe(Error);
      }
    }),
    { numRuns: 1000 },
  );
});
