import { expect, test } from "vitest";
import {
  addVbaModuleDraft,
  removeVbaModuleDraft,
  renameVbaModuleDraft,
  vbaModuleChanges,
  vbaModuleDrafts,
} from "./module-drafts";

const named = (name: string, code = "") => ({
  name,
  source: `Attribute VB_Name = "${name}"\r\n${code}`,
});
const originals = [named("Main"), named("Old"), { name: "Odd", source: "" }];
const editing = { modules: ["Main", "Old", "Odd"], canManageStandardModules: true, reason: "" };
const drafts = vbaModuleDrafts(originals, editing);

test("edits become changes of the project, and nothing else does", () => {
  expect(vbaModuleChanges(originals, drafts)).toEqual([]);
  const edited = renameVbaModuleDraft(removeVbaModuleDraft(drafts, "Old"), "Main", "Chief");
  const added = addVbaModuleDraft(originals, edited, "Fresh");
  expect(vbaModuleChanges(originals, added)).toEqual([
    { operation: "rename", name: "Main", newName: "Chief", source: named("Chief").source },
    { operation: "remove", name: "Old" },
    {
      operation: "add",
      name: "Fresh",
      source: expect.stringMatching(/^Attribute VB_Name = "Fresh"\r\n/),
    },
  ]);
});

const without = removeVbaModuleDraft(drafts, "Old");
const full = Array.from({ length: 128 }, (_, at) => ({
  ...drafts[0]!,
  key: `${at}`,
  name: `M${at}`,
}));

test.each([
  [() => addVbaModuleDraft(originals, drafts, "Select"), /reserved words are not allowed/],
  [() => addVbaModuleDraft(originals, drafts, "main"), "Choose a unique VBA module name."],
  [() => addVbaModuleDraft(originals, without, "old"), /Restore an original module/],
  [() => addVbaModuleDraft([], full, "Fresh"), "Use up to 128 VBA modules."],
  [() => renameVbaModuleDraft(drafts, "Odd", "Even"), /Restore the module’s name attribute/],
  [
    () =>
      renameVbaModuleDraft(vbaModuleDrafts(originals, { ...editing, modules: [] }), "Main", "A"),
    "Only writable standard modules can be renamed.",
  ],
])("refused: %s", (edit, sentence) => {
  expect(edit).toThrow(sentence);
});

test("a removed module leaves its number to the next new one", () => {
  const two = addVbaModuleDraft([], addVbaModuleDraft([], [], "A"), "B");
  const [first, second] = two.map(({ key }) => key);
  const again = addVbaModuleDraft([], removeVbaModuleDraft(two, first!), "C");
  expect(again.map(({ key }) => key)).toEqual([second, first]);
});
