import { isRecord } from "../../core/model/is-record";
import { isRevision, isServerId } from "./file-list";
import type { FileBase } from "./sync-state";

/** For what comes from the disk. What says more than that was written by another version. */
export function validBase(value: unknown): value is FileBase {
  if (!isRecord(value)) return false;
  const { id, revision, hash, away, ...others } = value;
  return (
    Object.keys(others).length === 0 &&
    isServerId(id) &&
    isRevision(revision) &&
    typeof hash === "string" &&
    /^[0-9a-f]{64}$/.test(hash) &&
    (away === undefined || isAway(away))
  );
}

function isAway(value: unknown): boolean {
  if (!isRecord(value)) return false;
  return value.to === null || typeof value.to === "string";
}
