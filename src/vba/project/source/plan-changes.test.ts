/*
 * Covers both the planning of module edits and the binding of attributes that it relies on. A
 * project is built and read back once, and its three modules stand for a writable standard module,
 * a read-only one and a class. Each planning case applies its changes to these afresh, while the
 * attribute cases pass bare source text.
 */
import { expect, test } from "vitest";
import type { VbaModuleChange } from "../../project-rules";
import { makeVbaProject } from "../../testing/macro-project";
import { readVbaBinary } from "../storage/read-project";
import { vbaSourceAttributeBindings } from "./attributes";
import { planStandardModuleChanges } from "./plan-changes";

const named = (name: string, text = "") => `Attribute VB_Name = "${name}"\r\n${text}`;

/**
 * The same attribute can be put into the property or into the last procedure. The one-line Clear
 * between them must close itself, or what follows would be taken for its body.
 */
const withDefault = (member: string, other: string) => `
Public Property Get Item() As Long
${member}
End Property
Public Sub Clear(): End Sub
Public Sub Other()
${other}
End Sub`;
const marked = "Attribute Item.VB_UserMemId = 0";
const classAttributes = `${named("List")}Attribute VB_Base = "0{1}"\r\n`;

const { modules } = readVbaBinary(
  makeVbaProject([
    { name: "Main", source: "Sub A()\r\nEnd Sub" },
    { name: "Fixed", source: "", readOnly: true },
    { name: "List", type: "class", source: classAttributes + withDefault(marked, "") },
  ]),
);

/**
 * The reserved names are in lower case, as the planner expects them.
 */
const plan = (...changes: VbaModuleChange[]) =>
  planStandardModuleChanges(modules, changes, new Set(["main", "dir"]));

const onlyExisting = "Only existing writable VBA source modules";
const unique = "must remain unique";
const unchanged = "Keep the original VBA module attributes";
const attached = "must stay attached";

// Each row names the part of the sentence it expects, which shows which check refused it. In the
// last row the attribute lines are the same and in the same order, so only their owners can give
// the move away.
test.each<[VbaModuleChange[], string]>([
  [[{ operation: "add", name: "Main", source: "" }], "Choose a new VBA module name."],
  [
    [{ operation: "add", name: "Fresh", source: named("fresh") }],
    "must match its source attribute",
  ],
  [[{ name: "Gone", source: "" }], onlyExisting],
  [[{ operation: "remove", name: "Fixed" }], onlyExisting],
  [[{ operation: "remove", name: "List" }], "Only standard VBA modules"],
  [[{ operation: "rename", name: "Main", newName: "LIST" }], unique],
  [
    [
      { operation: "rename", name: "Main", newName: "Late" },
      { operation: "add", name: "late", source: "" },
    ],
    unique,
  ],
  [
    [
      { operation: "remove", name: "Main" },
      { operation: "add", name: "main", source: "" },
    ],
    "Duplicate edited VBA modules.",
  ],
  [[{ name: "Main", source: named("Other") }], unchanged],
  [
    [{ operation: "rename", name: "Main", newName: "B", source: named("C") }],
    "Keep one consistent VBA module name attribute.",
  ],
  [
    [{ operation: "rename", name: "Main", newName: "B", source: `${named("B")}Attribute X = 1` }],
    unchanged,
  ],
  [[{ name: "List", source: classAttributes + withDefault("", marked) }], attached],
])("refuses %j", (changes, sentence) => {
  expect(() => plan(...changes)).toThrow(sentence);
});

test("a class keeps its attributes while its code changes", () => {
  const source = `${classAttributes}Dim count${withDefault(marked, "count = 1")}`;
  // The class is third in the plan because an edited module keeps its place.
  expect(plan({ name: "List", source })[2]).toMatchObject({ name: "List", source });
});

// In the second row the comma inside "a(1, 2)" must not split the list, and the continued line has
// to be joined before App is found. The last row has an attribute of the module itself after a
// procedure that ends on its own line.
test.each([
  ["Public WithEvents App As Application\nAttribute App.VB_VarHelpID = -1", "variable"],
  [
    "Dim a(1, 2) As Long, _\n  WithEvents App As Object\nAttribute app.VB_VarHelpID = -1",
    "variable",
  ],
  ["Private Static Function App$(x)\nAttribute App.VB_Description = 1\nEnd Function", "function"],
  ["Property  Get App()\n Attribute App.VB_UserMemId = 0\nEnd Property", "property get"],
  ["Sub B(): End Sub\nAttribute VB_Creatable = False", undefined],
])("%j has its attribute in the right place", (source, kind) => {
  // Without a kind the expected object is empty, so that row only asserts that exactly one
  // attribute was bound.
  const owner = kind && "app";
  expect(vbaSourceAttributeBindings(source)).toMatchObject([kind ? { owner, kind } : {}]);
});

// App is in turn not declared, only a type, and a procedure that has already ended. The third row
// has a module attribute inside a procedure.
test.each([
  "Attribute App.VB_VarHelpID = -1",
  "Dim Other As App\nAttribute App.VB_VarHelpID = -1",
  "Sub A()\nAttribute VB_Name = 1\nEnd Sub",
  "Sub App()\nEnd Sub\nAttribute App.VB_Description = 1",
])("%j has it in a wrong one", (source) => {
  expect(() => vbaSourceAttributeBindings(source)).toThrow(attached);
});
