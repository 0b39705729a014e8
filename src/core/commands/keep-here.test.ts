import { mkdirSync, readdirSync, writeFileSync } from "node:fs";
import path from "node:path";
import { expect, test, vi } from "vitest";
import { TemplateLibrary } from "../../services/templates/template-library";
import type { WorkspaceMutation } from "../services/workspace";
import { fake, testZezavav } from "../testing/test-zezavav";
import { mayCopyTo } from "./keep-here";
import { templateCommands } from "./template-commands";

/** The files of the folder "Private" are kept on this computer. */
function withPrivateFolder() {
  const takeRulesAlong = vi.fn(() => () => {});
  const connection = {
    isKeptHere: (place: string) => place.startsWith("Private/"),
    withWorkspaceMutation: async (operation: WorkspaceMutation<unknown>) =>
      operation(() => {}, fake({ takeRulesAlong })),
  };
  const { zezavav, shell, store } = testZezavav({
    services: { connection: fake(connection as object) },
  });
  const at = (place: string) => path.join(store.workspace, place);
  return {
    zezavav,
    at,
    shell,
    takeRulesAlong,
    copy: (to: string) => mayCopyTo(zezavav, [at("Private/a.txt")], at(to)),
  };
}

test.each([
  ["stays here, too", 0, true, [["Private/a.txt", "Documents/b.txt"]]],
  ["is synced", 1, true, []],
  ["isn’t made", 2, false, []],
])("a copy of a private file %s, as its user says", async (_, answer, isMade, rules) => {
  const { copy, shell, takeRulesAlong } = withPrivateFolder();
  shell.answerDialog("ask", answer);
  expect(await copy("Documents/b.txt")).toBe(isMade);
  expect(takeRulesAlong.mock.calls).toEqual(rules);
});

test("nobody is asked about a copy that stays in its private folder, or leaves the workspace", async () => {
  const { copy } = withPrivateFolder();
  expect(await copy("Private/b.txt")).toBe(true);
  expect(await copy("../b.txt")).toBe(true);
});

test("a template made of a private file is a copy, too", async () => {
  const { zezavav, at, shell } = withPrivateFolder();
  for (const folder of ["Private", "Templates"]) mkdirSync(at(folder));
  writeFileSync(at("Private/a.txt"), "private");
  const { id, model } = zezavav.store.open(at("Private/a.txt"));
  zezavav.services.templateLibrary = new TemplateLibrary(zezavav.store.workspace, () => {});
  shell.answerDialog("ask", 2);
  expect(await templateCommands.saveTemplate(zezavav, { id, model, name: "Letter" })).toBeNull();
  expect(readdirSync(at("Templates"))).toEqual([]);
});
