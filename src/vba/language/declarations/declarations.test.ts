/*
 * Checks declarations by compiling small VBA projects and looking at the compiled modules, record
 * types or error messages. The helpers build the source modules, and compile puts the source under
 * test first, as Module1, with any others behind it. Successful cases look into the result by
 * position, so the order of modules matters. Refused sources are matched by a part of their
 * message. One test reads the table of constants directly.
 */
import { expect, test } from "vitest";
import type { VbaModuleType, VbaSourceModule } from "../../host";
import { compileVbaProject } from "../../runtime/compile-project";
import { constants } from "./constants";

const module = (
  name: string,
  source: string,
  type: VbaModuleType = "standard",
): VbaSourceModule => ({
  name,
  type,
  source,
});

function compile(source: string, ...others: VbaSourceModule[]) {
  return compileVbaProject({ modules: [module("Module1", source), ...others] });
}

test("the table of constants is whole", () => {
  // Counts distinct names, since a repeated one takes a single place in the map. Adding or
  // removing a constant in any of the tables means changing this number.
  expect(constants.size).toBe(413);
  // F1 is 112, so F16 is 112 + 15 = 127.
  expect(constants.get("vbkeyf16")).toMatchObject({ kind: "integer", value: 127 });
  expect(constants.get("vbinfobackground")).toMatchObject({ kind: "long", value: -2147483624 });
  // The same paper has different numbers in the two libraries, so neither table can stand in for
  // the other.
  expect([constants.get("xlpapera4"), constants.get("wdpapera4")]).toMatchObject([
    { value: 9 },
    { value: 7 },
  ]);
});

test("Enum members count on, and may use later and foreign constants", () => {
  const { modules } = compile(
    `Enum E
       A
       B = Rate + 3
       C
       D = Word.WdUnits.wdStory + xlLandscape
     End Enum
     Dim x As E`,
    module("Other", "Public Const Rate = 7"),
  );
  const [first] = modules;
  // A starts at 0, B is 7 + 3 = 10, C counts on to 11, and D is 6 + 2 = 8.
  expect(first!.enums[0]!.members.map(({ resolvedValue }) => resolvedValue)).toMatchObject(
    [0, 10, 11, 8].map((value) => ({ kind: "long", value })),
  );
  // A variable declared with an Enum type is held as a Long.
  expect(first!.globals[0]!.items[0]!.kind).toBe("long");
});

test("Types know what they cost and how long they are", () => {
  const { recordTypes } = compile(`
    Type Rec
      name As String * 10
      pts(1 To 3) As Point
      tag As Integer
    End Type
    Type Point
      x As Long
      y As Long
    End Type
    Type Loose
      s As String
    End Type`);
  // In a file the record takes 10 bytes for the text, 3 times 8 for the points and 2 for the
  // Integer, 36 in all. Rec names Point before its declaration, so order must not matter.
  expect(recordTypes.get("udt:module1.rec")).toMatchObject({
    units: 12,
    characters: 10,
    fileBytes: 36,
  });
  // A text of open length leaves the record without a fixed size, which null stands for.
  expect(recordTypes.get("udt:module1.loose")).toMatchObject({ fileBytes: null });
});

/**
 * Each Type holds the other directly, so neither could ever have a finite size.
 */
const nested = "Type A\nb As B\nEnd Type\nType B\na As A\nEnd Type";

// Each row is a source and a part of its message. In the overflow row B would count on to
// 2147483648, one more than a Long holds.
test.each([
  ["Enum E\nA = B\nB = A\nEnd Enum", "Circular VBA enumeration constant"],
  ["Enum E\nA = 2147483647\nB\nEnd Enum", "Overflow"],
  ["Enum E\nA = 1 < 2\nEnd Enum", "VBA Enum initializer requires a supported constant expression"],
  ["Enum Range\nA\nEnd Enum", "Duplicate or reserved VBA Enum type range"],
  ["Dim s As Strings", "A VBA module cannot be used as a declaration type"],
  [nested, "Circular VBA Type definition"],
  ["Type A\nb(1 To 20001) As Byte\nEnd Type", "VBA Type array exceeds 20,000 entries"],
  ["Type A\nb As Foo\nEnd Type", "Unknown VBA Type field type: foo"],
  [
    "Type A\nb As Long\nEnd Type\nSub S(ByVal p As A)\nEnd Sub",
    "must be required ByRef parameters",
  ],
  ["Sub S()\nEnd Sub\nProperty Get S()\nEnd Property", "Duplicate VBA procedure s"],
  ["Dim a\nSub a()\nEnd Sub", "Duplicate VBA declaration a"],
  ["Friend Sub S()\nEnd Sub", "Friend procedures require a class module."],
  ["Sub S(a, a)\nEnd Sub", "Invalid VBA parameters."],
  [
    "Property Get P(i)\nEnd Property\nProperty Let P(k, v)\nEnd Property",
    "Inconsistent VBA property parameters.",
  ],
  ["Property Set P(v As Long)\nEnd Property", "Property Set requires an object value."],
])("%j is refused", (source, message) => {
  expect(() => compile(source)).toThrow(message);
});

/**
 * The public variable makes two demands on an implementing class, a Property Get and a Property
 * Let.
 */
const shape = module(
  "IShape",
  "Public Name As String\nPublic Function Area(Optional scale As Double = 1) As Double\nEnd Function",
  "class",
);

/**
 * Only the parameters of Area vary, so a refusal can be traced to them alone.
 */
const circle = (area: string) =>
  module(
    "Circle",
    `Implements IShape
     Private Function IShape_Area(${area}) As Double
     End Function
     Private Property Get IShape_Name() As String
     End Property
     Private Property Let IShape_Name(value As String)
     End Property`,
    "class",
  );

test("a class answers every member of its interface", () => {
  // The parameter is called factor here and scale in the interface, and still fits; the type,
  // Optional and the default agree.
  const { modules } = compile("", shape, circle("Optional factor As Double = 1#"));
  expect([...modules[2]!.interfaceMaps.get("ishape")!.keys()]).toEqual([
    "area:method",
    "name:get",
    "name:let",
  ]);
  // With no parameter at all, Area no longer matches the interface.
  expect(() => compile("", shape, circle(""))).toThrow(
    "Missing or incompatible implementation of IShape.area.",
  );
  // The interface can only be read, so the Property Let in Box answers nothing and is refused.
  const readOnly = module("IShape", "Property Get Size()\nEnd Property", "class");
  const writable =
    "Implements IShape\nProperty Get IShape_Size()\nEnd Property\nProperty Let IShape_Size(x)\nEnd Property";
  expect(() => compile("", readOnly, module("Box", writable, "class"))).toThrow(
    "Implemented name has no corresponding interface member: ishape_size.",
  );
});

test("a project has 128 modules at most", () => {
  // M0 to M127 fill the limit exactly; compile then adds Module1 as number 129.
  const many = Array.from({ length: 128 }, (_, at) => module(`M${at}`, ""));
  expect(compileVbaProject({ modules: many }).modules).toHaveLength(128);
  expect(() => compile("", ...many)).toThrow("Invalid or oversized VBA project.");
});
