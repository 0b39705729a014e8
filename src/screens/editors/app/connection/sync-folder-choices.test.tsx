// @vitest-environment jsdom
import { act } from "react";
import { createRoot } from "react-dom/client";
import { expect, test } from "vitest";
import type { SyncRule } from "../../../../core/model/connection-view";
import { SyncFolderChoices } from "./sync-folder-choices";

Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });

/** Draws the choices for these rules and gives what an edit makes of them. */
function choices(rules: SyncRule[]) {
  let given: SyncRule[] | undefined;
  const place = document.createElement("div");
  act(() =>
    createRoot(place).render(
      <SyncFolderChoices value={rules} disabled={false} onChange={(rules) => (given = rules)} />,
    ),
  );
  const named = <Control extends HTMLElement>(name: string) =>
    place.querySelector<Control>(`[aria-label="${name}"]`);
  return {
    text: place.textContent,
    named,
    add: [...place.querySelectorAll("button")].find((b) => b.textContent === "Add folder or file")!,
    choose(name: string, mode: string) {
      const select = named<HTMLSelectElement>(name)!;
      select.value = mode;
      act(() => void select.dispatchEvent(new Event("change", { bubbles: true })));
      return given;
    },
  };
}

const rule = (path: string, mode: SyncRule["mode"] = "two-way"): SyncRule => ({ path, mode });

test.each<[string, SyncRule[], SyncRule[]]>([
  ["no rules", [], [rule("", "off")]],
  ["a default that is not first", [rule("A"), rule("")], [rule("", "off"), rule("A")]],
  ["no default", [rule("A")], [rule("", "off"), rule("A")]],
  ["a new line without a path", [rule(""), rule("")], [rule("", "off"), rule("")]],
])("changing the workspace default: %s", (_, before, after) => {
  expect(choices(before).choose("Workspace default sync action", "off")).toEqual(after);
});

test("folder lines are numbered by their place in the whole list", () => {
  const { named } = choices([rule("A"), rule(""), rule("B")]);
  expect(["0", "1", "2"].map((i) => named<HTMLInputElement>(`Sync path ${i}`)?.value)).toEqual([
    "A",
    undefined,
    "B",
  ]);
});

test.each<[string, SyncRule[], boolean]>([
  ["every line has a path", [rule(""), rule("A")], true],
  ["a line holds only blanks", [rule(""), rule("  ")], false],
  ["there are 64 rules", [rule(""), ...Array.from({ length: 63 }, (_, i) => rule(`${i}`))], false],
])("a folder can be added: %s", (_, rules, canAdd) => {
  expect(choices(rules).add.disabled).toBe(!canAdd);
});
