import path from "node:path";
import { expect, test, vi } from "vitest";
import type { WorkspaceMutation } from "../services/workspace";
import { fake, testZezavav } from "../testing/test-zezavav";
import { mayCopyTo } from "./keep-here";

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
