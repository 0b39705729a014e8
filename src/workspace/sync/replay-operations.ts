// Carries to the server what people did with their files here since the last cycle. A moved
// file is moved there as it is, without sending it again; a trashed one may be deleted there.
// Whatever no longer fits is left to the comparison of both sides, which keeps everything.

import type { SyncIssue } from "../../core/model/connection-view";
import { isRecord } from "../../core/model/is-record";
import { syncReply } from "../connection/sync-replies";
import { staysOnServer } from "./download";
import { applyLocalCaseFolders } from "./folders/case-folders";
import { isMissingRoute } from "./folders/folder-rows";
import { inTurn } from "./in-turn";
import { asideOf } from "./put-aside";
import { finder } from "./remote-files";
import type { ServerFileRow } from "./server-rows";
import type { SyncMemory } from "./sync-memory";
import { discardRequest, isRefusedFile, upload } from "./upload";
import type { RunningCycle } from "./running-cycle";
import type { BothSides, LocalEntry } from "./workspace-sync";

type Replayed = {
  /** Files whose copies on the server go with the user's consent. */
  authorized: Set<string>;
  issues: SyncIssue[];
};

export async function applyLocalOperations(
  cycle: RunningCycle,
  sides: BothSides,
): Promise<Replayed> {
  const { memory, waiting } = cycle;
  // A server that lists its folders has renamed them already.
  if (!cycle.serverKnowsFolders) await applyLocalCaseFolders(cycle, sides);
  const replayed: Replayed = { authorized: new Set(), issues: [] };
  const moves = movesToMake(cycle, sides, replayed);
  memory.save();
  await makeRoomThere(cycle, sides, replayed.authorized);
  const aside = (place: string) => asideOf(place, memory.files.get(place)!);
  for (const [source, destination] of inTurn(moves, aside)) {
    if (!memory.files.get(source)?.away || waiting.has(source)) continue;
    cycle.assertLocalCommit();
    await moveThere(cycle, sides, { source, destination, authorized: replayed.authorized });
    memory.save();
  }
  return replayed;
}

/** By the places on the server. What was trashed, or no longer fits, is settled here. */
function movesToMake(
  { memory, waiting }: RunningCycle,
  sides: BothSides,
  { authorized, issues }: Replayed,
): Map<string, string> {
  const { local, remote } = sides;
  const find = finder(sides);
  const moves = new Map<string, string>();
  const taken = [...memory.files].filter(([path, { away }]) => away && !waiting.has(path));
  const newPlaces = new Set(taken.map(([, { away }]) => away!.to));
  for (const [source, base] of taken) {
    const { to, wasGone } = base.away!;
    const row = remote.get(source);
    const isHere = to !== null && local.has(to);
    // What was written to its old place since then is an edit of it. What was moved there isn't.
    const isEdited = local.has(source) && !newPlaces.has(source);
    const isThere = find(base.id, source) !== undefined;
    if (isHere && isThere) moves.set(source, to);
    // Gone on both sides: what somebody has written there since then is a new file.
    else if (to === null && !row && !isThere) memory.forget(source);
    else if (to !== null || isEdited || row?.id !== base.id) memory.noteAway(source, undefined);
    else if (row.revision !== base.revision) {
      // It comes back as a new one. A cycle that ends before that leaves no lost file behind.
      memory.forget(source);
      issues.push({
        path: source,
        error:
          "The server copy changed after the local file operation. The newer server copy is preserved at its original path.",
      });
    } else if (!wasGone) authorized.add(source);
  }
  return moves;
}

/** What was trashed here goes first where something else has its name by now, in any letter case. */
async function makeRoomThere(
  cycle: RunningCycle,
  { local, remote }: BothSides,
  trashed: ReadonlySet<string>,
): Promise<void> {
  if (trashed.size === 0) return;
  const names = new Set([...local.keys()].map((path) => path.toLowerCase()));
  for (const path of trashed) {
    if (!names.has(path.toLowerCase())) continue;
    cycle.assertLocalCommit();
    try {
      await removeThere(cycle, remote.get(path)!);
    } catch (error) {
      if (!isRefusedFile(error)) throw error;
      cycle.waiting.addInDoubt(path, error);
      continue;
    }
    remote.delete(path);
    cycle.memory.save();
  }
}

/**
 * Takes over the moves that the server has made, though its answers were lost. Run before folders
 * move: where one has gone on since then, such a file stands in a new one at its old place.
 */
export function takeOverDoneMoves({ memory }: RunningCycle, { local, remote }: BothSides): void {
  for (const [source, base] of memory.files) {
    const { id, revision, away } = base;
    if (!away?.to || !local.has(away.to) || remote.get(source)?.id === id) continue;
    const places = [away.to, asideOf(source, base)];
    const row = places.map((place) => remote.get(place)).find((there) => there?.id === id);
    if (!row) continue;
    // One revision more is the move itself.
    const isOnlyMoved = row.revision === revision + 1;
    memory.follow(source, row.path, isOnlyMoved ? row.revision : undefined);
    if (row.path !== away.to) memory.noteAway(row.path, { to: away.to });
  }
}

type Move = {
  source: string;
  /** Where it goes now. In a circle, one file first goes aside. */
  destination: string;
  authorized: Set<string>;
};

async function moveThere(cycle: RunningCycle, sides: BothSides, move: Move): Promise<void> {
  const { memory } = cycle;
  const { local, remote } = sides;
  const { source, destination } = move;
  const base = memory.files.get(source)!;
  const row = remote.get(source);
  const target = base.away!.to!;
  const follow = (revision?: number) => {
    memory.follow(source, destination, revision);
    if (destination !== target) memory.noteAway(destination, { to: target });
  };
  if (row?.id !== base.id) {
    // Somebody else has moved it, too. The server's place counts, and it moves on there.
    return memory.files.has(destination) ? memory.noteAway(source, undefined) : follow();
  }
  if (remote.has(destination) && staysOnServer(destination)) {
    // Nobody could compare the two films: the one at the old place stays, too.
    return memory.forget(source);
  }
  // The moved file is compared with what is there, as if it had been made there.
  if (isTaken(remote, source, destination)) return countAsNew(memory, local, move);

  let revision: number;
  try {
    ({ revision } = await cycle.transferring(source, () =>
      cycle.transferring(target, () => relocateRemote(cycle, row, destination)),
    ));
  } catch (error) {
    return settleRefusedMove(cycle, sides, { ...move, row, target, error });
  }
  remote.delete(source);
  remote.set(destination, { ...row, path: destination, revision });
  // What was changed there meanwhile comes to its new place.
  follow(row.revision === base.revision ? revision : undefined);
}

/** Where another file has come to the old place here, that is an edit of the one on the server. */
function countAsNew(memory: SyncMemory, local: BothSides["local"], { source, authorized }: Move) {
  if (local.has(source)) memory.noteAway(source, undefined);
  else authorized.add(source);
}

type RefusedMove = Move & { row: ServerFileRow; target: string; error: unknown };

async function settleRefusedMove(
  cycle: RunningCycle,
  { local, remote }: BothSides,
  { row, target, error, ...move }: RefusedMove,
): Promise<void> {
  const { source, destination } = move;
  const isAsNewFile = isMissingRoute(error);
  if (!isAsNewFile && !isRefusedFile(error)) throw error;
  if (!isAsNewFile && !(await isStillListed(cycle, row))) {
    // Another computer was faster. The next cycle sees what it did, and goes on from there.
    return cycle.waiting.add([source, target]);
  }
  if (isAsNewFile && source.toLowerCase() === destination.toLowerCase())
    throw new Error(
      `This case-only rename needs the updated Tamwick server file-sync API. Both copies are preserved. Update your server, or choose another name than “${destination}” for “${source}”.`,
      { cause: error },
    );
  // It counts as a new file from here on. Where the server can't keep that either, what
  // follows tells the user, and the server's copy returns to its old place.
  const isSent = isAsNewFile && (await isSentAsNew(cycle, remote, target, local.get(target)!));
  if (isSent || local.has(source)) countAsNew(cycle.memory, local, move);
  else cycle.memory.forget(source);
}

async function isStillListed(cycle: RunningCycle, row: ServerFileRow): Promise<boolean> {
  const { id, revision, path } = row;
  const now = (await cycle.fileList()).find((other) => other.id === id);
  return now?.revision === revision && now.path === path;
}

async function isSentAsNew(
  cycle: RunningCycle,
  remote: BothSides["remote"],
  destination: string,
  moved: LocalEntry,
): Promise<boolean> {
  if (remote.has(destination)) return false;
  try {
    const base = await cycle.transferring(destination, () => upload(cycle, destination, moved));
    const { id, revision } = base;
    remote.set(destination, { id, revision, path: destination, size: moved.size });
    cycle.memory.agree(destination, base);
    return true;
  } catch (error) {
    if (isRefusedFile(error)) return false;
    throw error;
  }
}

/** Deletes a file on the server, as its user has done it here. */
export async function removeThere(cycle: RunningCycle, row: ServerFileRow): Promise<void> {
  const { id, revision, path } = row;
  const removed = { revision, path: cycle.serverPath(path) };
  await cycle.transferring(path, () => discardRequest(cycle, `/files/${id}`, removed));
  cycle.memory.forget(path);
}

/** In any letter case. The file itself may change its own. */
function isTaken(remote: BothSides["remote"], source: string, destination: string): boolean {
  if (remote.has(destination)) return true;
  const lower = destination.toLowerCase();
  for (const path of remote.keys())
    if (path !== source && path.length === destination.length && path.toLowerCase() === lower)
      return true;
  return false;
}

/** Renames a file on the server. Gives its new revision. */
async function relocateRemote(
  cycle: RunningCycle,
  { id, revision, path }: ServerFileRow,
  destination: string,
): Promise<{ revision: number }> {
  const target = cycle.serverPath(destination);
  const answer = await cycle.request(`/files/${id}/path`, {
    method: "PATCH",
    body: { revision, path: target, source: cycle.serverPath(path) },
  });
  const reply = await syncReply(answer);
  cycle.assertLocalCommit();
  const isMoved =
    isRecord(reply) && reply.id === id && reply.path === target && reply.revision === revision + 1;
  if (!isMoved)
    throw new Error("Invalid server rename acknowledgment. Your local file is preserved.");
  return { revision: revision + 1 };
}
