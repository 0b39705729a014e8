import { expect, test } from "vitest";
import type { SyncRule } from "../../core/model/connection-view";
import type { FolderMoveRequest } from "../sync/server-rows";
import { syncRules } from "./connection-settings";
import { syncMoveRecoveryView } from "./move-recovery-view";
import { scratchFolder } from "../../core/files/testing/scratch-folder";

const rules: SyncRule[] = [{ path: "", mode: "two-way" }];
const withOther = (path: string): SyncRule[] => [{ path, mode: "off" }, ...rules];

function view({
  selections = rules,
  selectionKey = JSON.stringify(rules),
  isConsistent = true,
} = {}) {
  const workspace = scratchFolder();
  const pendingMove = {
    source: "Mine/Docs/A",
    destination: "Mine/B",
    folders: [{}],
    files: [{}, {}],
  } as FolderMoveRequest;
  const client = {
    config: { remoteFolder: "Mine" } as never,
    folderState: {
      version: 2,
      namespace: "Mine",
      rootId: "r",
      selectionKey,
      entries: {},
      pendingMove,
    } as const,
    pendingFolderMove() {
      return isConsistent ? pendingMove : undefined;
    },
    rulesWith: (chosen: readonly SyncRule[]) => ({ chosen, rules: chosen }),
  };
  return syncMoveRecoveryView(client, selections, (given) => syncRules(given, workspace));
}

test("tells what moves, and which rules the move waits for", () => {
  const move = { source: "Docs/A", destination: "B", fileCount: 2, folderCount: 1 };
  expect(view()).toMatchObject({ state: "pending", selectionMismatch: false, ...move });
  expect(view()).not.toHaveProperty("originalSelections");
  expect(view({ selections: withOther("Old") })).toMatchObject({ state: "pending" });
  expect(view({ selections: withOther("B/Old") })).toMatchObject({
    state: "paused",
    originalSelections: rules,
    ...move,
  });
});

test.each([
  [
    "rules that were never saved like that",
    { selectionKey: '[{"path":"","mode":"two-way"},{"path":"a\\\\b","mode":"off"}]' },
  ],
  ["rules that are none", { selectionKey: "[" }],
  ["a move that doesn't fit the saved folders", { isConsistent: false }],
])("a saved move with %s needs attention", (_, changes) => {
  expect(view(changes)).toMatchObject({ state: "attention" });
});
