// A folder whose name has only changed its letter case. To a system that ignores case it is
// the same folder, so it can't be removed and made again: it is renamed, and its files keep
// what both sides know of them. Servers without folders have this one change, too.

import { isRecord } from "../../../core/model/is-record";
import { syncReply } from "../../connection/sync-replies";
import { isServerId } from "../file-list";
import { aboutOneEntry, asFileAction, inWords, isAboutOneEntry } from "../one-entry";
import type { ServerFileRow } from "../server-rows";
import type { FileBase } from "../sync-state";
import type { RunningCycle } from "../running-cycle";
import type { BothSides } from "../workspace-sync";
import { isWithin, moveAlong, rebased } from "./folder-context";
import { caseOnly, isMissingRoute } from "./folder-rows";

const mostFiles = 10_000;

type FolderChange = { source: string; destination: string };

/** The folder in which a file's path has changed, if nothing but that name's case did. */
function caseFolderChange(source: string, destination: string): FolderChange | undefined {
  if (source === destination) return undefined;
  if (source.toLowerCase() !== destination.toLowerCase()) return undefined;
  const [before, after] = [source.split("/"), destination.split("/")];
  const changed = before.findIndex((name, index) => name !== after[index]);
  const isOnlyOne = before
    .slice(changed + 1)
    .every((name, index) => name === after[changed + 1 + index]);
  if (before.length !== after.length || changed === before.length - 1 || !isOnlyOne)
    return undefined;
  return {
    source: before.slice(0, changed + 1).join("/"),
    destination: after.slice(0, changed + 1).join("/"),
  };
}

/** Whether the files of a renamed folder tell of this change alone. */
export function isWholeCaseRename(
  { memory, modeFor }: RunningCycle,
  { local, remote }: BothSides,
  source: string,
  destination: string,
): boolean {
  if (!caseOnly(source, destination)) return false;
  const files = [...memory.files].filter(([file]) => isWithin(file, source));
  const isWhole = files.every(([file, base]) => {
    const target = rebased(file, source, destination);
    return (
      base.away?.to === target &&
      isSameVersion(remote.get(file), base) &&
      !local.has(file) &&
      local.has(target) &&
      !remote.has(target) &&
      modeFor(file) === "two-way" &&
      modeFor(target) === "two-way"
    );
  });
  const onServer = [...remote.keys()].filter((file) => isWithin(file, source));
  return (
    isWhole && files.length > 0 && files.length <= mostFiles && onServer.length === files.length
  );
}

function isSameVersion(row: ServerFileRow | undefined, base: FileBase): boolean {
  return row?.id === base.id && row.revision === base.revision;
}

/** Renames folders on the server that were renamed here, where it doesn’t list any. */
export async function applyLocalCaseFolders(cycle: RunningCycle, sides: BothSides): Promise<void> {
  const { memory } = cycle;
  const changes = new Map<string, FolderChange & { files: string[] }>();
  for (const [file, { away }] of memory.files) {
    const change = away?.to && caseFolderChange(file, away.to);
    if (!change) continue;
    const key = `${change.source}/${change.destination}`;
    if (!changes.has(key)) changes.set(key, { ...change, files: [] });
    changes.get(key)!.files.push(file);
  }
  for (const { source, destination, files } of changes.values()) {
    if (!files.some((file) => sides.remote.has(file))) continue;
    const known = [...memory.files.keys()].filter((file) => isWithin(file, source));
    const wayOut = `Call the folder “${source}” again until its files are synced.`;
    if (known.length > mostFiles || known.length !== files.length)
      cycle.waiting.addInDoubt(
        destination,
        `The folder rename needs a complete current sync receipt for at most 10,000 files. All files are preserved. ${wayOut}`,
        [source],
      );
    else if (!isWholeCaseRename(cycle, sides, source, destination))
      cycle.waiting.addInDoubt(
        destination,
        `A file changed during the case-only folder rename. All local and server copies are preserved. ${wayOut}`,
        [source],
      );
    else await renameFolderThere(cycle, sides, { source, destination });
  }
}

export async function renameFolderThere(
  cycle: RunningCycle,
  { remote }: BothSides,
  { source, destination }: FolderChange,
): Promise<void> {
  const { memory } = cycle;
  const rows = [...remote.values()].filter(({ path }) => isWithin(path, source));
  const request = {
    source: cycle.serverPath(source),
    destination: cycle.serverPath(destination),
    files: rows.map(({ id, revision, path }) => ({ id, revision, path: cycle.serverPath(path) })),
  };
  const answer = await cycle
    .request("/folders/case-path", { method: "PATCH", body: request })
    .catch((error: unknown) => {
      throw isMissingRoute(error)
        ? new Error(
            "This folder rename needs the updated Tamwick server folder-sync API. All local and server files are preserved.",
            { cause: error },
          )
        : error;
    });
  const reply = await syncReply(answer);
  cycle.assertLocalCommit();
  const isSameRename =
    isRecord(reply) &&
    reply.source === request.source &&
    reply.destination === request.destination &&
    Array.isArray(reply.files) &&
    reply.files.length === rows.length;
  if (!isSameRename)
    throw new Error("Invalid server folder rename acknowledgment. Local files are preserved.");
  const renamed = renamedFiles(reply.files as unknown[]);

  for (const row of rows) {
    const target = rebased(row.path, source, destination);
    const now = renamed.get(row.id);
    if (now?.path !== cycle.serverPath(target) || now.revision !== row.revision + 1)
      throw new Error("Invalid server folder file acknowledgment. Local files are preserved.");
  }
  for (const row of rows) {
    const target = rebased(row.path, source, destination);
    const revision = row.revision + 1;
    remote.delete(row.path);
    remote.set(target, { ...row, path: target, revision });
    memory.follow(row.path, target, revision);
  }
  moveAlong(source, destination, memory.folders);
  memory.save({ mustLast: true });
}

function renamedFiles(files: unknown[]): Map<string, Record<string, unknown>> {
  const renamed = new Map<string, Record<string, unknown>>();
  for (const file of files) {
    if (!isRecord(file) || !isServerId(file.id) || renamed.has(file.id))
      throw new Error("Invalid server folder rename receipt.");
    renamed.set(file.id, file);
  }
  return renamed;
}

/** Renames folders here that were renamed on the server, where only their files tell of it. */
export async function reconcileRemoteCaseFolders(
  cycle: RunningCycle,
  sides: BothSides,
): Promise<void> {
  const { memory } = cycle;
  const byId = new Map([...sides.remote.values()].map((row) => [row.id, row]));
  const changes = new Map<string, FolderChange>();
  for (const [file, base] of memory.files) {
    const row = byId.get(base.id);
    const change =
      row && row.revision > base.revision ? caseFolderChange(file, row.path) : undefined;
    if (change) changes.set(`${change.source}/${change.destination}`, change);
  }
  for (const change of changes.values()) {
    if (cycle.waiting.has(change.source)) continue;
    try {
      await adoptCaseFolder(cycle, sides, { ...change, byId });
    } catch (error) {
      if (!isAboutOneEntry(error)) throw error;
      const { message } = inWords(error);
      const sentence = `${message} Your server calls it “${change.destination}”. Rename it here, too, and it is synced.`;
      cycle.waiting.addInDoubt(change.source, sentence, [change.destination]);
    }
  }
}

async function adoptCaseFolder(
  cycle: RunningCycle,
  { local, remote }: BothSides,
  { source, destination, byId }: FolderChange & { byId: Map<string, ServerFileRow> },
): Promise<void> {
  const { memory, selections, modeFor } = cycle;
  const scope = [
    source,
    ...selections
      .filter(({ path }) => isWithin(path, source) || isWithin(path, destination))
      .map(({ path }) => source + path.slice(source.length)),
  ];
  const isTwoWay = (path: string) =>
    modeFor(path) === "two-way" && modeFor(rebased(path, source, destination)) === "two-way";
  if (!scope.every(isTwoWay))
    throw aboutOneEntry(
      "This folder name change crosses an excluded or move-only transfer scope. Your local folders are preserved.",
    );
  const files = [...memory.files].filter(([file]) => isWithin(file, source));
  if (files.length === 0 || files.length > mostFiles)
    throw aboutOneEntry("This incoming folder rename exceeds its safe sync limit.");

  let renamed = 0;
  for (const [file, base] of files) {
    const target = rebased(file, source, destination);
    const row = byId.get(base.id);
    const isAtOnePlace = local.has(file) !== local.has(target);
    const isUnchanged =
      row?.path === target &&
      row.revision > base.revision &&
      !remote.has(file) &&
      !memory.files.has(target) &&
      !base.away &&
      isTwoWay(file) &&
      isAtOnePlace &&
      (local.get(file) ?? local.get(target))!.hash === base.hash;
    if (!isUnchanged)
      throw aboutOneEntry(
        "The server folder name changed while this folder has local changes or conflicts. Your local files are preserved.",
      );
    if (local.has(target)) renamed += 1;
  }
  if (renamed > 0 && renamed < files.length)
    throw aboutOneEntry("Two local folder spellings already exist. Both folders are preserved.");
  const places = new Set(files.flatMap(([file]) => [file, rebased(file, source, destination)]));
  for (const file of local.keys())
    if ((isWithin(file, source) || isWithin(file, destination)) && !places.has(file))
      throw aboutOneEntry(
        "This folder has unsynchronized local files. Resolve them before adopting the server folder name.",
      );

  const { localCaseDirectoryRename } = cycle.options;
  if (!localCaseDirectoryRename)
    throw aboutOneEntry(
      "This client cannot safely adopt a case-only server folder rename. Local files are preserved.",
    );
  await asFileAction(cycle, (check) => localCaseDirectoryRename(source, destination, check));
  moveAlong(source, destination, local, cycle.knowledge.fingerprints, memory.files);
  memory.save();
}
