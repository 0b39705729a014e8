import { expect, test, vi } from "vitest";
import { fake, testZezavav } from "../testing/test-zezavav";

test.each([
  ["are sent again", 0, [[true]]],
  ["go into the Trash", 1, [[false]]],
  ["wait", 2, []],
])("files that a server seems to have lost %s, as “Sync now” is told", async (_, answer, told) => {
  const settleLostFiles = vi.fn(async () => {});
  const { run, shell } = testZezavav({
    services: {
      connection: fake({
        questions: () => [],
        lostFiles: () => ["Documents/a.txt", "Documents/b.txt"],
        settleLostFiles,
        syncNow: () => ({ scheduled: true }),
      }),
    },
  });
  shell.answerDialog("ask", answer);
  await run("sync", {});
  expect(settleLostFiles.mock.calls).toEqual(told);
});
