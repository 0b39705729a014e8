// Checks a stored plan for versions before anybody acts on it: a damaged one could take
// the records of other files along.

import path from "node:path";
import {
  fitsPlace,
  historyKey,
  isHash,
  isVersionRecord,
  isWorkspaceFile,
  type VersionRecord,
} from "../../core/store/version-history";
import { takeTurns } from "../turns";
import type { HistoryPlaces } from "./history-relocation";
import type {
  HistoryRelocation,
  WorkspaceHistoryPlan,
  WorkspaceOperation,
} from "./workspace-operation";

const mostFiles = 200_000;
const mostVersions = 2_000; // of one file
const latestTime = 9_999_999_999_999; // ms since 1970, the most that a record's name holds

export async function validateWorkspaceHistory(
  store: HistoryPlaces,
  plan: WorkspaceHistoryPlan,
  operation: WorkspaceOperation,
): Promise<WorkspaceHistoryPlan> {
  const { id, source, destination, directory } = operation;
  const isOfOperation =
    plan?.version === 1 &&
    plan.id === id &&
    plan.source === source &&
    plan.destination === destination &&
    plan.directory === directory &&
    Array.isArray(plan.plans) &&
    plan.plans.length <= mostFiles;
  if (!isOfOperation) throw new Error("Invalid file-operation history journal.");

  const [from, to] = [source, destination].map((place) => path.join(store.workspace, place));
  const move = { from: from!, to: to!, directory };
  const keys = new Set<string>();
  const turn = takeTurns();
  for (const relocation of plan.plans) {
    await turn();
    if (!isInScope(relocation, move, store) || keys.has(relocation.key))
      throw new Error("Invalid relocated history scope.");
    keys.add(relocation.key);
    for (const entry of relocation.entries) checkRecord(entry, relocation.newTarget, store);
  }
  return plan;
}

type Move = { from: string; to: string; directory: boolean };

function isInScope(
  { target, newTarget, key, newKey, stamp, entries }: HistoryRelocation,
  { from, to, directory }: Move,
  store: HistoryPlaces,
): boolean {
  return (
    typeof target === "string" &&
    isWorkspaceFile(target, store.workspace) &&
    Array.isArray(entries) &&
    entries.length <= mostVersions &&
    key === historyKey(target) &&
    newKey === historyKey(newTarget) &&
    (stamp === null || isHash(stamp)) &&
    (target === from || (directory && target.startsWith(from + path.sep))
      ? newTarget === to + target.slice(from.length)
      : // A file elsewhere, whose versions lie in the moving folder.
        directory &&
        newTarget === target &&
        entries.some(({ previous }) => previous.startsWith(to + path.sep)))
  );
}

function checkRecord(record: VersionRecord, target: string, store: HistoryPlaces) {
  const isRecord =
    isVersionRecord(record) &&
    record.version === 2 &&
    record.target === target &&
    record.created <= latestTime;
  if (!isRecord) throw new Error("Invalid relocated history entry.");
  if (fitsPlace(record, store)) return;
  throw new Error(
    record.storage === "legacy-archive"
      ? "Invalid legacy history archive."
      : "Invalid retired history payload.",
  );
}
