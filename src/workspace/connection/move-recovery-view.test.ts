import { expect, test } from "vitest";
import type { SyncRule } from "../../core/model/connection-view";
import type { FolderMoveRequest } from "../sync/server-rows";
import { connectionSettings, syncRules } from "./connection-settings";
import { syncMoveRecoveryView } from "./move-recovery-view";
import { scratchFolder } from "../../core/files/testing/scratch-folder";

const rules: SyncRule[] = [{ path: "", mode: "two-way" }];

function view({
  selections = rules,
  selectionKey = JSON.stringify(rules),
  isConsistent = true,
  origin = "https://home.example",
  remoteFolder = "Mine",
} = {}) {
  const workspace = scratchFolder();
  const pendingMove = {
    source: "Mine/Docs/A",
    destination: "Mine/B",
    folders: [{}],
    files: [{}, {}],
  } as FolderMoveRequest;
  const client = {
    config: { origin: "https://home.example", remoteFolder: "Mine" } as never,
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
  };
  const settings = connectionSettings({ origin, remoteFolder, selections }, workspace);
  return syncMoveRecoveryView(client, settings, (given) => syncRules(given, workspace));
}

test("tells what moves, and which rules the move waits for", () => {
  const move = { source: "Docs/A", destination: "B", fileCount: 2, folderCount: 1 };
  expect(view()).toMatchObject({ state: "pending", selectionMismatch: false, ...move });
  expect(view()).not.toHaveProperty("originalSelections");
  expect(view({ selections: [...rules, { path: "Old", mode: "off" }] })).toMatchObject({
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
  ["another server than that of the settings", { origin: "https://other.example" }],
  ["another folder there", { remoteFolder: "Other" }],
])("a saved move with %s needs attention", (_, changes) => {
  expect(view(changes)).toMatchObject({ state: "attention" });
});
