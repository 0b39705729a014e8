// Folders that were renamed or moved on one side are moved on the other as a whole, so that
// nothing in them is sent again. A folder is known by its proof here and by its id there.
// Where both sides have moved it, the server's place counts.
//
// A folder that can't move as a whole, because its new place is taken or lies in itself, is
// dissolved: its files go one by one, and what both sides call by the same name becomes one folder.

import path from "node:path";
import { mayChange } from "../../../core/files/may-change";
import { safePath } from "../../../core/files/safe-path";
import { isLibraryFolder } from "../../../core/model/workspace-path";
import { syncReply } from "../../connection/sync-replies";
import type { SyncRule } from "../../../core/model/connection-view";
import { isAtOrBelow, isSyncedAs } from "../../sync-rules";
import { downloadBeside, staysOnServer } from "../download";
import { isTooLongHere } from "../name-length";
import { aboutOneEntry, asFileAction, isAboutOneEntry } from "../one-entry";
import { finder, listFilesAnew } from "../remote-files";
import type { FolderMoveRequest, ServerFileRow } from "../server-rows";
import type { FileBase } from "../sync-state";
import { WaitingPlaces } from "../waiting-places";
import type { LocalEntry, SyncKnowledge, WorkspaceSync } from "../workspace-sync";
import { isWholeCaseRename, type FolderChange } from "./case-folders";
import {
  isWithin,
  moveAlong,
  parentPaths,
  placesByProof,
  placesById,
  proofKey,
  rebased,
  selectedRoot,
  selectedRows,
  type FolderContext,
} from "./folder-context";
import { canonicalFolderMoveRequest, verifyFolderMoveReceipt } from "./folder-move-request";
import { createRemote, caseOnly, isMissingRoute, readSyncFolders } from "./folder-rows";
import { byDepth, isSelectedTree, localFolderList } from "./local-folders";

/** A folder that both sides have, with its places: as saved, here and on the server. */
type MovedFolder = { saved: string; here: string | undefined; there: string };

/** Fails while the rules of its folders are others than those under which the saved move began. */
export function assertCanFinishPending(client: WorkspaceSync): void {
  const request = pendingFolderMove(client);
  if (!request) return;
  const before = JSON.parse(client.memory.folderHead!.selectionKey) as SyncRule[];
  const ends = Object.values(belowWorkspace(client, request));
  const rules = { chosen: client.chosen, rules: client.selections };
  if (!ends.every((folder) => isSyncedAs(before, rules, folder)))
    throw new Error(
      `The saved folder move needs attention. All local and server copies are preserved. “${request.source}” is on its way to “${request.destination}” on the server, and the sync rules of these folders have changed meanwhile. Choose “Use original sync selections” in the connection settings to finish it.`,
    );
}

/** Each step changes what the next one finds, so all is looked at anew after it. */
export async function prepareWorkspaceFolderMoves(cycle: FolderContext): Promise<void> {
  for (let step = nextStep(cycle); step; step = nextStep(cycle)) {
    cycle.client.assertLocalCommit();
    await step();
    cycle.client.memory.save();
  }
  const { client, here, there } = cycle;
  client.waiting = waitingFolders(cycle, movedFolders(cycle));
  for (const folders of [here, there])
    for (const folder of [...folders.keys()])
      if (client.waiting.has(folder)) folders.delete(folder);
}

/**
 * What the server has moved while a file in it is open here, or given too long a name, with all
 * whose places meet it.
 */
function waitingFolders(cycle: FolderContext, folders: MovedFolder[]): WaitingPlaces {
  const { client } = cycle;
  const waiting = new WaitingPlaces(client.waiting);
  waiting.tie(folders.map(placesOf));
  const isOpen = (folder: string) => client.options.isOpen?.(safePath(client.root, folder));
  for (const { source, destination } of otherSpellings(cycle))
    if (isOpen(source)) waiting.addOpen(source, [destination]);
  for (const { saved, here, there } of folders) {
    if (here === undefined || here === there || waiting.has(here)) continue;
    if (there === saved && client.serverFolderMoveServerTime !== null) continue;
    else if (there === saved && isLeftForLater(cycle, { saved, here })) continue;
    else if (there === saved)
      waiting.addInDoubt(
        here,
        `This folder was “${saved}”. Its move needs the updated Tamwick server. All copies are preserved. Update your server, or move the folder back.`,
        [saved],
      );
    else if (isOpen(here)) waiting.addOpen(here, [saved, there]);
    else if (!mayMove(client, here)) waiting.addClosed(here, [here, saved, there]);
  }
  for (const folder of folders)
    if (holdsWaiting(client, waiting, folder)) waiting.add(placesOf(folder));
  for (const folder of [...cycle.there.keys()].filter(isTooLongHere).sort(byDepth))
    if (!waiting.has(folder)) waiting.addTooLong(folder);
  return waiting;
}

function mayMove({ root }: WorkspaceSync, folder: string): boolean {
  const place = safePath(root, folder);
  return mayChange(path.dirname(place)) && mayChange(place);
}

/** A file that both sides have can't be left behind when its folder moves. */
function holdsWaiting(
  { memory }: WorkspaceSync,
  waiting: WaitingPlaces,
  folder: MovedFolder,
): boolean {
  const places = placesOf(folder);
  if (!places.some((place) => waiting.isIn(place))) return false;
  const { saved } = folder;
  for (const file of memory.files.keys())
    if (isWithin(file, saved) && places.some((place) => waiting.has(rebased(file, saved, place))))
      return true;
  return false;
}

function placesOf({ saved, here, there }: MovedFolder): string[] {
  return [saved, there, ...(here === undefined ? [] : [here])];
}

function nextStep(cycle: FolderContext): (() => Promise<void> | void) | undefined {
  const all = movedFolders(cycle);
  const waiting = waitingFolders(cycle, all);
  const [other] = otherSpellings(cycle).filter(({ source }) => !waiting.has(source));
  if (other)
    return () =>
      moveHere(cycle, { saved: other.source, here: other.source, there: other.destination });
  const folders = all.filter((folder) => !placesOf(folder).some((place) => waiting.has(place)));
  const blocked: MovedFolder[] = [];
  const later: { saved: string; here: string }[] = [];
  for (const folder of folders.toSorted((one, other) => byDepth(one.saved, other.saved))) {
    const { saved, here, there } = folder;
    if (there !== saved || here === undefined || here === saved) continue;
    const goesAlong = later.some(
      (parent) =>
        isWithin(saved, parent.saved) && here === rebased(saved, parent.saved, parent.here),
    );
    if (goesAlong) continue;
    const isStuck =
      isWithin(here.toLowerCase(), saved.toLowerCase()) ||
      isTakenThere(cycle, saved, here) ||
      !isSelectedTree(cycle.client, here);
    if (isStuck) blocked.push(folder);
    else if (isLeftForLater(cycle, { saved, here })) later.push({ saved, here });
    else if (waitsForParent(folders, here)) blocked.push(folder);
    else return () => moveThere(cycle, saved, here);
  }
  for (const folder of folders.toSorted((one, other) => byDepth(one.there, other.there))) {
    const { saved, here, there } = folder;
    if (there === saved) continue;
    if (here === undefined) return () => void cycle.client.memory.folders.delete(saved); // it comes back
    if (here === there)
      return () => settle(cycle, { source: saved, destination: there, isServerMove: true });
    const isStuck =
      isWithin(there, here) ||
      (isLibraryFolder(here) && !caseOnly(here, there)) ||
      ![saved, here, there].every((place) => isSelectedTree(cycle.client, place)) ||
      isTakenHere(cycle, here, there) ||
      parentPaths(there).some((parent) => isElsewhere(folders, parent));
    if (isStuck) blocked.push(folder);
    else return () => moveHere(cycle, { saved, here, there });
  }
  const [first] = blocked;
  return first && (() => dissolve(cycle, first));
}

/** Two folders made by the same name in another letter case are one. The server's spelling counts. */
function otherSpellings({ client, here, there }: FolderContext): FolderChange[] {
  const spellings = new Map([...there.keys()].map((path) => [path.toLowerCase(), path]));
  const byId = placesById(there);
  const known = new Set(
    [...client.memory.folders.values()].filter(({ id }) => byId.has(id)).map(proofKey),
  );
  return [...here].flatMap(([source, stamp]) => {
    const destination = spellings.get(source.toLowerCase());
    const isOther = destination && caseOnly(source, destination) && !known.has(proofKey(stamp));
    return isOther ? [{ source, destination }] : [];
  });
}

function movedFolders({ client, here, there }: FolderContext): MovedFolder[] {
  const byProof = placesByProof(here);
  const byId = placesById(there);
  const moved: MovedFolder[] = [];
  for (const [saved, receipt] of client.memory.folders) {
    const places = { here: byProof.get(proofKey(receipt)), there: byId.get(receipt.id) };
    const isMoved = places.there !== saved || (places.here ?? saved) !== saved;
    if (places.there !== undefined && isMoved)
      moved.push({ saved, here: places.here, there: places.there });
  }
  return moved;
}

/** Empty folders follow later, and so do those whose name only changed its letter case. */
function isLeftForLater(
  cycle: FolderContext,
  { saved, here }: { saved: string; here: string },
): boolean {
  const { client, sides } = cycle;
  const byProof = placesByProof(cycle.here);
  const byId = placesById(cycle.there);
  for (const [other, receipt] of client.memory.folders) {
    const place = byProof.get(proofKey(receipt));
    if (isWithin(other, saved)) {
      const goesAlong = place === rebased(other, saved, here) && byId.get(receipt.id) === other;
      if (!goesAlong) return false;
    } else if (place !== undefined && isWithin(place, here)) return false;
  }
  const hasFiles =
    hasAnyWithin(sides.remote, saved) ||
    hasAnyWithin(client.memory.files, saved) ||
    hasAnyWithin(sides.local, here);
  return !hasFiles || isWholeCaseRename(client, sides, saved, here);
}

export function hasAnyWithin(files: ReadonlyMap<string, unknown>, folder: string): boolean {
  for (const file of files.keys()) if (isWithin(file, folder)) return true;
  return false;
}

/** In any letter case. The folder itself may only change its own. */
function isTakenThere(
  { sides, there }: FolderContext,
  saved: string,
  destination: string,
): boolean {
  const lower = destination.toLowerCase();
  const isOther = (path: string) => path !== saved && path.toLowerCase() === lower;
  return [...there.keys()].some(isOther) || [...sides.remote.keys()].some(isOther);
}

function isTakenHere({ sides, here }: FolderContext, place: string, destination: string): boolean {
  const lower = destination.toLowerCase();
  const isOther = (path: string) => path !== place && path.toLowerCase() === lower;
  return [...here.keys()].some(isOther) || [...sides.local.keys()].some(isOther);
}

/** The server's folder at this place stands somewhere else here, and has still to be moved there. */
function isElsewhere(folders: MovedFolder[], place: string): boolean {
  return folders.some(({ here, there }) => there === place && here !== undefined && here !== place);
}

/** A folder around the new place has itself still to move on one side. */
function waitsForParent(folders: MovedFolder[], destination: string): boolean {
  const parents = new Set(parentPaths(destination));
  return folders.some(
    ({ here, there }) => here !== undefined && parents.has(here) && here !== there,
  );
}

async function moveThere(cycle: FolderContext, source: string, destination: string): Promise<void> {
  const { client, sides, there } = cycle;
  const destinationParentId = await parentThere(cycle, destination);
  const { id: folderId, parentId: sourceParentId } = there.get(source)!;
  const isMoved = (path: string) => isAtOrBelow(path, source);
  let request: FolderMoveRequest;
  try {
    request = canonicalFolderMoveRequest({
      version: 2,
      operationId: crypto.randomUUID(),
      issuedAt: client.serverFolderMoveServerTime!,
      source: client.serverPath(source),
      destination: client.serverPath(destination),
      folderId,
      sourceParentId,
      destinationParentId,
      folders: [...there]
        .filter(([path]) => isMoved(path))
        .map(([, { id, path, parentId }]) => ({ id, path, parentId })),
      files: [...sides.remote.values()]
        .filter(({ path }) => isMoved(path))
        .map(({ id, revision, path }) => ({ id, revision, path: client.serverPath(path) })),
    });
  } catch {
    // Too much for one request: the files can still go by themselves.
    return dissolve(cycle, { saved: source });
  }
  client.memory.folderHead = { ...client.memory.folderHead!, pendingMove: request };
  await finishPending(cycle);
}

/** The server's folder around a place, made where it is missing. */
export async function parentThere(
  { client, there, root }: FolderContext,
  relative: string,
): Promise<string> {
  let parentId = root!.id;
  for (const folder of parentPaths(relative)) {
    if (!there.has(folder)) there.set(folder, await createRemote(client, folder, parentId));
    parentId = there.get(folder)!.id;
  }
  return parentId;
}

/**
 * Sends a saved move, perhaps once more after a lost answer: the server then tells what came
 * of it. It stays saved until that is known.
 */
export async function finishPending(cycle: FolderContext): Promise<void> {
  const { client, sides } = cycle;
  const { memory } = client;
  if (!memory.folderHead?.pendingMove) return;
  const forget = () => {
    const { pendingMove: _, ...head } = memory.folderHead!;
    memory.folderHead = head;
  };
  const request = pendingFolderMove(client);
  if (!request) return forget();
  if (client.serverFolderMoveServerTime === null) throw needsUpdate(request);
  memory.save({ mustLast: true });
  const { source, destination } = belowWorkspace(client, request);
  let reply: unknown;
  try {
    reply = await syncReply(
      await client.request("/folders/move-path-v2", { method: "PATCH", body: request }),
    );
  } catch (error) {
    // Refused is refused: the next cycle looks at both sides anew.
    if (isRefusal(error)) {
      forget();
      memory.save({ mustLast: true });
    }
    if (isMissingRoute(error)) throw needsUpdate(request, error);
    if (!isUnfit(error)) throw error;
    return dissolve(cycle, { saved: source });
  }
  verifyFolderMoveReceipt(request, reply);
  client.assertLocalCommit();
  await listFilesAnew(client, sides);
  const rows = await readSyncFolders(client);
  client.assertLocalCommit();
  cycle.root = selectedRoot(client, rows);
  cycle.there = selectedRows(client, rows);

  forget();
  // Somebody may have moved it on already. That is a move like any other.
  if (cycle.there.get(destination)?.id === request.folderId) settle(cycle, { source, destination });
  memory.save({ mustLast: true });
}

function needsUpdate({ source, destination }: FolderMoveRequest, cause?: unknown): Error {
  return new Error(
    `The move of “${source}” to “${destination}” needs the updated Tamwick server. All copies are preserved. Update your server, and sync goes on.`,
    { cause },
  );
}

/** The server can't keep the folder as it would be. Then its files are told about one by one. */
function isUnfit(error: unknown): boolean {
  const { status } = error as { status?: number };
  return status === 413 || status === 422;
}

/** The server has answered, and asking again won't change that. */
function isRefusal(error: unknown): boolean {
  const { status = 0 } = error as { status?: number };
  return status >= 400 && status < 500 && ![401, 408, 429].includes(status);
}

function belowWorkspace(client: WorkspaceSync, request: FolderMoveRequest) {
  const start = client.serverPath("").length + 1;
  return { source: request.source.slice(start), destination: request.destination.slice(start) };
}

async function moveHere(
  cycle: FolderContext,
  { saved, here, there }: { saved: string; here: string; there: string },
): Promise<void> {
  try {
    await noteSentFiles(cycle, saved, here);
    await makeParentsHere(cycle, there);
    await renameHere(cycle, here, there);
  } catch (error) {
    // Another program may be at work in it.
    if (!isAboutOneEntry(error)) throw error;
    return cycle.client.waiting.addInDoubt(here, (error as Error).message, [saved, there]);
  }
  settle(cycle, { source: saved, destination: there, isServerMove: true });
}

/** Moves a folder of the workspace, and with it all that this cycle knows of its files. */
async function renameHere(
  cycle: FolderContext,
  source: string,
  destination: string,
): Promise<void> {
  const { client, sides } = cycle;
  if (isLibraryFolder(source))
    throw aboutOneEntry(`On the server, call it “${source}”, too, and it is synced.`);
  const { localCaseDirectoryRename, localDirectoryMove } = client.options;
  const move = caseOnly(source, destination) ? localCaseDirectoryRename : localDirectoryMove;
  if (!move)
    throw aboutOneEntry(
      "This client cannot safely adopt a server folder move. Local folders are preserved.",
    );
  await asFileAction(client, (check) => move(source, destination, check));
  moveAlong(source, destination, sides.local, client.fingerprints);
  for (const [file, away] of client.memory.whereabouts())
    if (away?.to && isWithin(away.to, source))
      client.memory.noteAway(file, { ...away, to: rebased(away.to, source, destination) });
  cycle.here = await localFolderList(client);
}

async function makeParentsHere(cycle: FolderContext, relative: string): Promise<void> {
  const { client } = cycle;
  for (const folder of parentPaths(relative)) {
    if (cycle.here.has(folder)) continue;
    await makeFolderHere(client, folder);
    client.memory.folders.delete(folder);
    cycle.here = await localFolderList(client);
  }
}

export async function makeFolderHere(client: WorkspaceSync, folder: string): Promise<void> {
  const { localDirectoryCreate } = client.options;
  if (!localDirectoryCreate)
    throw aboutOneEntry(
      "This client cannot safely create incoming folders. Local files are preserved.",
    );
  await asFileAction(client, (check) => localDirectoryCreate(folder, check));
}

type SettledMove = {
  source: string;
  destination: string;
  /** The server decided where the folder goes, and not somebody here. */
  isServerMove?: boolean;
};

/** Both sides have the folder at its new place: all that is known of its files goes there, too. */
function settle(
  cycle: FolderContext,
  { source, destination, isServerMove = false }: SettledMove,
): void {
  const { client, sides, there } = cycle;
  const { files, folders, former } = client.memory;
  const find = finder(sides);
  const bases: [string, FileBase][] = [];
  const left = isServerMove ? filesLeftThere(cycle, source, destination) : new Set<string>();
  for (const [file, known] of [...files]) {
    if (!isWithin(file, source) || left.has(file)) continue;
    const target = rebased(file, source, destination);
    const row = sides.remote.get(target);
    const isOnlyMoved = row !== undefined && hasOnlyMoved(row, known, sides.local.get(target));
    const base = isOnlyMoved ? { ...known, revision: row.revision } : known;
    client.memory.forget(file);
    const isInPlace = !known.away || known.away.to === target;
    // What was taken out of the folder here goes its own way there, too.
    const isKept = !isServerMove || find(known.id, target);
    if (isInPlace) bases.push([target, { ...base, away: undefined }]);
    else if (isKept) bases.push([target, base]);
  }
  for (const [target, base] of bases) files.set(target, base);

  moveAlong(source, destination, folders, former);
  const receipt = folders.get(destination);
  const parentId = there.get(destination)?.parentId;
  if (receipt && parentId) folders.set(destination, { ...receipt, parentId });
}

/**
 * New files that have reached the server, though its answers were lost. Where their folder has moved
 * on meanwhile, nobody would know them again at its new place.
 */
async function noteSentFiles(
  { client, sides: { local, remote } }: FolderContext,
  saved: string,
  here: string,
): Promise<void> {
  const { files } = client.memory;
  for (const [file, row] of remote) {
    if (!isWithin(file, saved) || files.has(file) || staysOnServer(file)) continue;
    const place = rebased(file, saved, here);
    const entry = local.get(place);
    if (!entry || entry.size !== row.size) continue;
    const hash = await downloadBeside(client, row, place, () => true);
    if (hash === entry.hash) files.set(file, { id: row.id, revision: row.revision, hash });
  }
}

/**
 * Files that came into a folder here while it was moved on the server, which has made one anew for
 * them. They are moved after it there, too, and that new folder goes once it is empty.
 */
function filesLeftThere(
  { client, sides, there, dissolved }: FolderContext,
  source: string,
  destination: string,
): ReadonlySet<string> {
  const { memory } = client;
  const left = new Set<string>();
  for (const [file, base] of memory.files) {
    const target = rebased(file, source, destination);
    const isLeft = isWithin(file, source) && sides.remote.get(file)?.id === base.id;
    if (!isLeft || !sides.local.has(target)) continue;
    left.add(file);
    memory.noteAway(file, { to: target });
  }
  const anew = there.get(source);
  if (left.size > 0 && anew) dissolved.set(source, { ...memory.folders.get(source)!, id: anew.id });
  return left;
}

/** One revision more is the move itself: the server has the same content as before. */
export function hasOnlyMoved(
  { id, revision, size }: ServerFileRow,
  base: FileBase,
  local: LocalEntry | undefined,
): boolean {
  const isOtherSize = local?.hash === base.hash && size !== undefined && size !== local.size;
  return id === base.id && revision === base.revision + 1 && !isOtherSize;
}

/** Of its files it is noted where they are now, and they go one by one. */
function dissolve({ client, dissolved }: FolderContext, { saved }: Pick<MovedFolder, "saved">) {
  const { folders } = client.memory;
  dissolved.set(saved, folders.get(saved)!);
  folders.delete(saved);
}

/**
 * The saved move in its canonical form. Nothing where it doesn't fit the saved folders: both sides
 * show themselves then what came of it.
 */
export function pendingFolderMove(
  client: Pick<SyncKnowledge, "memory" | "config">,
): FolderMoveRequest | undefined {
  const { folderHead, folders } = client.memory;
  if (!folderHead?.pendingMove) return undefined;
  let request: FolderMoveRequest;
  try {
    request = canonicalFolderMoveRequest(folderHead.pendingMove);
  } catch {
    return undefined;
  }
  const { source, destination, folderId, sourceParentId } = request;
  const below = `${client.config.remoteFolder}/`;
  const isBelow = source.startsWith(below) && destination.startsWith(below);
  const top = folders.get(source.slice(below.length));
  const fits =
    isBelow &&
    source !== destination &&
    !isWithin(destination.toLowerCase(), source.toLowerCase()) &&
    top?.id === folderId &&
    top.parentId === sourceParentId &&
    request.folders.every(({ id, path, parentId }) => {
      const receipt = folders.get(path.slice(below.length));
      return !receipt || (receipt.id === id && receipt.parentId === parentId);
    });
  return fits ? request : undefined;
}
