import { expect, test } from "vitest";
import {
  addVbaModuleDraft,
  removeVbaModuleDraft,
  renameVbaModuleDraft,
  vbaModuleChanges,
  vbaModuleDrafts,
  withEarlierEdits,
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

test("earlier edits come back in a project that others have changed since", () => {
  const edited = renameVbaModuleDraft(removeVbaModuleDraft(drafts, "Old"), "Main", "Chief");
  const typed = edited.map((draft) => ({ ...draft, source: `${draft.source}' mine` }));
  const earlier = { originals, drafts: typed };
  const changesIn = (now: typeof originals) =>
    vbaModuleChanges(now, withEarlierEdits(vbaModuleDrafts(now, editing), earlier));
  const odd = { name: "Odd", source: "' mine" };
  const chief = { name: "Main", newName: "Chief", source: `${named("Chief").source}' mine` };
  const [main, old] = originals;

  expect(changesIn(originals)).toEqual(vbaModuleChanges(originals, typed));
  // Odd is gone, others have written in Old and Main, and one module is new.
  const now = [named("New"), named("Old", "' theirs"), named("Main", "' theirs")];
  expect(changesIn(now)).toEqual([
    { operation: "rename", ...chief },
    { operation: "add", ...odd },
  ]);
  expect(changesIn([old!, main!])).toEqual([
    { operation: "remove", name: "Old" },
    { operation: "rename", ...chief },
    { operation: "add", ...odd },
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
