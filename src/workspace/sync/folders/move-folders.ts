// Folders that were renamed or moved on one side are moved on the other as a whole, so that
// nothing in them is sent again. A folder is known by its proof here and by its id there.
// Where both sides have moved it, the server's place counts.
//
// A folder whose new place is taken is dissolved: its files go one by one, and what both sides call by
// the same name becomes one folder.

import path from "node:path";
import { mayChange } from "../../../core/files/may-change";
import { safePath } from "../../../core/files/safe-path";
import { isLibraryFolder } from "../../../core/model/workspace-path";
import { syncReply } from "../../connection/sync-replies";
import { isAtOrBelow } from "../../sync-rules";
import { staysOnServer } from "../download";
import { isTooLongHere } from "../name-length";
import { aboutOneEntry, asFileAction, isAboutOneEntry } from "../one-entry";
import { finder, listFilesAnew } from "../remote-files";
import { isSameContent } from "../same-content";
import type { FolderMoveRequest, FolderRow, ServerFileRow } from "../server-rows";
import type { SyncMemory } from "../sync-memory";
import type { FileBase } from "../sync-state";
import { isRefusedFile } from "../upload";
import { WaitingPlaces } from "../waiting-places";
import type { RunningCycle } from "../running-cycle";
import { isWholeCaseRename, renameFolderThere } from "./case-folders";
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
  workspaceRows,
  type FolderContext,
} from "./folder-context";
import { canonicalFolderMoveRequest, verifyFolderMoveReceipt } from "./folder-move-request";
import {
  caseOnly,
  createRemote,
  isMissingRoute,
  moveEmptyFolderThere,
  readSyncFolders,
} from "./folder-rows";
import { byDepth, isSelectedTree, localFolderList } from "./local-folders";

/** A folder that both sides have, with its places: as saved, here and on the server. */
type MovedFolder = { saved: string; here: string | undefined; there: string };

/** Fails while the sync rules are others than those under which the saved move began. */
export function assertCanFinishPending(cycle: RunningCycle): void {
  const isUnderOthers = cycle.memory.folderHead?.selectionKey !== JSON.stringify(cycle.chosen);
  if (isUnderOthers && pendingFolderMove(cycle))
    throw new Error(
      "The saved folder move needs attention. All local and server copies are preserved. Choose “Use original sync selections” in the connection settings to finish it.",
    );
}

/** Each step changes what the next one finds, so all is looked at anew after it. */
export async function prepareWorkspaceFolderMoves(context: FolderContext): Promise<void> {
  for (let step = nextStep(context); step; step = nextStep(context)) {
    context.cycle.assertLocalCommit();
    await step();
    context.cycle.memory.save();
  }
  const { cycle, here, there } = context;
  cycle.waiting = waitingFolders(context, movedFolders(context));
  for (const folders of [here, there])
    for (const folder of [...folders.keys()]) if (cycle.waiting.has(folder)) folders.delete(folder);
}

/**
 * What the server has moved while a file in it is open here, or given too long a name, with all
 * whose places meet it.
 */
function waitingFolders(context: FolderContext, folders: MovedFolder[]): WaitingPlaces {
  const { cycle } = context;
  const waiting = new WaitingPlaces(cycle.waiting);
  const spellings = otherSpellings(context);
  waiting.tie([...folders.map(placesOf), ...spellings]);
  const isOpen = (folder: string) => cycle.options.isOpen?.(safePath(cycle.root, folder));
  for (const [source, destination] of spellings)
    if (isOpen(source) && !wasMovedHere(folders, destination))
      waiting.addOpen(source, [destination]);
  for (const { saved, here, there } of folders) {
    if (here === undefined || here === there || waiting.has(here)) continue;
    if (there === saved && cycle.serverFolderMoveServerTime !== null) continue;
    else if (there === saved && isSimpleMove(context, saved, here)) continue;
    else if (there === saved)
      waiting.addInDoubt(
        here,
        `This nonempty folder move needs the updated Tamwick server. All copies are preserved. Update your server, or move the folder back to “${saved}”.`,
        [saved],
      );
    else if (isOpen(here)) waiting.addOpen(here, [saved, there]);
    else if (!mayMove(cycle, here)) waiting.addClosed(here, [here, saved, there]);
  }
  for (const folder of folders)
    if (holdsWaiting(cycle, waiting, folder)) waiting.add(placesOf(folder));
  for (const folder of [...context.there.keys()].filter(isTooLongHere).sort(byDepth))
    if (!waiting.has(folder)) waiting.addTooLong(folder);
  return waiting;
}

function mayMove({ root }: RunningCycle, folder: string): boolean {
  const place = safePath(root, folder);
  return mayChange(path.dirname(place)) && mayChange(place);
}

/** A file that both sides have can't be left behind when its folder moves. */
function holdsWaiting(
  { memory }: RunningCycle,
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

function nextStep(context: FolderContext): (() => Promise<void> | void) | undefined {
  const all = movedFolders(context);
  const waiting = waitingFolders(context, all);
  for (const [source, there] of otherSpellings(context))
    if (!waiting.has(source) && !wasMovedHere(all, there))
      return () => moveHere(context, { saved: source, here: source, there });
  const folders = all.filter((folder) => !placesOf(folder).some((place) => waiting.has(place)));
  /** The first one that can't go to its new place now. */
  let blocked: MovedFolder | undefined;
  for (const folder of folders.toSorted((one, other) => byDepth(one.saved, other.saved))) {
    const { saved, here, there } = folder;
    if (there !== saved || here === undefined || here === saved) continue;
    const isStuck =
      isWithin(here.toLowerCase(), saved.toLowerCase()) ||
      isTakenThere(context, saved, here) ||
      !isSelectedTree(context.cycle, here) ||
      waitsForParent(folders, here);
    if (!isStuck) return () => moveThere(context, saved, here);
    blocked ??= folder;
  }
  for (const folder of folders.toSorted((one, other) => byDepth(one.there, other.there))) {
    const { saved, here, there } = folder;
    if (there === saved) continue;
    if (here === undefined) return () => void context.cycle.memory.folders.delete(saved); // it comes back
    if (here === there)
      return () => settle(context, { source: saved, destination: there, isServerMove: true });
    const isStuck =
      isWithin(there, here) ||
      (isLibraryFolder(here) && !caseOnly(here, there)) ||
      ![saved, here, there].every((place) => isSelectedTree(context.cycle, place)) ||
      isTakenHere(context, here, there) ||
      parentPaths(there).some((parent) => isElsewhere(folders, parent));
    if (!isStuck) return () => moveHere(context, { saved, here, there });
    blocked ??= folder;
  }
  const { saved } = blocked ?? {};
  return saved === undefined ? undefined : () => dissolve(context, saved);
}

/** Folders here whose names the server spells in another letter case, with its spelling. */
function otherSpellings({ here, there }: FolderContext): [string, string][] {
  const spellings = new Map([...there.keys()].map((path) => [path.toLowerCase(), path]));
  return [...here.keys()].flatMap((source) => {
    const destination = spellings.get(source.toLowerCase());
    return destination && caseOnly(source, destination) ? [[source, destination]] : [];
  });
}

/**
 * People here have taken the server's folder at this place elsewhere. Otherwise one of the same name in
 * another letter case is the same folder, and the server's spelling counts.
 */
function wasMovedHere(folders: MovedFolder[], place: string): boolean {
  const folder = folders.find(({ saved }) => saved === place);
  return folder?.there === place && folder.here !== undefined;
}

function movedFolders({ cycle, here, there }: FolderContext): MovedFolder[] {
  const byProof = placesByProof(here);
  const byId = placesById(there);
  const moved: MovedFolder[] = [];
  for (const [saved, receipt] of cycle.memory.folders) {
    const places = { here: byProof.get(proofKey(receipt)), there: byId.get(receipt.id) };
    const isMoved = places.there !== saved || (places.here ?? saved) !== saved;
    if (places.there !== undefined && isMoved)
      moved.push({ saved, here: places.here, there: places.there });
  }
  return moved;
}

/** Also a server that moves no files with their folders can follow. */
function isSimpleMove({ cycle, sides }: FolderContext, saved: string, here: string): boolean {
  return !hasAnyWithin(sides.remote, saved) || isWholeCaseRename(cycle, sides, saved, here);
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

async function moveThere(
  context: FolderContext,
  source: string,
  destination: string,
): Promise<void> {
  const { cycle, sides, there } = context;
  const destinationParentId = await parentThere(context, destination);
  if (!hasAnyWithin(sides.remote, source))
    return moveEmptyThere(context, { source, destination, destinationParentId });
  if (isWholeCaseRename(cycle, sides, source, destination)) {
    await renameFolderThere(cycle, sides, { source, destination });
    context.there = selectedRows(cycle, await readSyncFolders(cycle));
    return;
  }
  const { id: folderId, parentId: sourceParentId } = there.get(source)!;
  const isMoved = (path: string) => isAtOrBelow(path, source);
  let request: FolderMoveRequest;
  try {
    request = canonicalFolderMoveRequest({
      version: 2,
      operationId: crypto.randomUUID(),
      issuedAt: cycle.serverFolderMoveServerTime!,
      source: cycle.serverPath(source),
      destination: cycle.serverPath(destination),
      folderId,
      sourceParentId,
      destinationParentId,
      folders: [...there]
        .filter(([path]) => isMoved(path))
        .map(([, { id, path, parentId }]) => ({ id, path, parentId })),
      files: [...sides.remote.values()]
        .filter(({ path }) => isMoved(path))
        .map(({ id, revision, path }) => ({ id, revision, path: cycle.serverPath(path) })),
    });
  } catch {
    // Too much for one request: the files can still go by themselves.
    return dissolve(context, source);
  }
  await sendMove(context, request);
}

async function moveEmptyThere(
  context: FolderContext,
  {
    source,
    destination,
    destinationParentId,
  }: { source: string; destination: string; destinationParentId: string },
): Promise<void> {
  const { cycle, there } = context;
  const tree = [...there].filter(([path]) => isAtOrBelow(path, source));
  let rows: FolderRow[];
  try {
    rows = await moveEmptyFolderThere(cycle, {
      source: cycle.serverPath(source),
      destination: cycle.serverPath(destination),
      folder: there.get(source)!,
      destinationParentId,
      tree: tree.map(([, row]) => row),
    });
  } catch (error) {
    if (!isRefusedFile(error)) throw error;
    return dissolve(context, source); // it is made anew
  }
  for (const [path] of tree) there.delete(path);
  for (const [path, row] of workspaceRows(cycle, rows)) there.set(path, row);
  settle(context, { source, destination });
}

/** The server's folder around a place, made where it is missing. */
export async function parentThere(
  { cycle, there, root }: FolderContext,
  relative: string,
): Promise<string> {
  let parentId = root!.id;
  for (const folder of parentPaths(relative)) {
    if (!there.has(folder)) there.set(folder, await createRemote(cycle, folder, parentId));
    parentId = there.get(folder)!.id;
  }
  return parentId;
}

/** What an earlier cycle has left. */
export async function finishPending(context: FolderContext): Promise<void> {
  const { memory } = context.cycle;
  const request = pendingFolderMove(context.cycle);
  if (request) await sendMove(context, request);
  else if (memory.folderHead?.pendingMove) forgetPending(memory);
}

function forgetPending(memory: SyncMemory) {
  const { pendingMove: _, ...head } = memory.folderHead!;
  memory.folderHead = head;
}

/**
 * Perhaps it is sent once more after a lost answer: the server then tells what came of it. It stays
 * saved until that is known.
 */
async function sendMove(context: FolderContext, request: FolderMoveRequest): Promise<void> {
  const { cycle, sides } = context;
  const { memory } = cycle;
  if (cycle.serverFolderMoveServerTime === null)
    throw needsUpdate(
      "The saved folder move needs the updated Tamwick server. All copies are preserved.",
      request,
    );
  memory.folderHead = { ...memory.folderHead!, pendingMove: request };
  memory.save({ mustLast: true });
  const { source, destination } = belowWorkspace(cycle, request);
  let reply: unknown;
  try {
    reply = await syncReply(
      await cycle.request("/folders/move-path-v2", { method: "PATCH", body: request }),
    );
  } catch (error) {
    // Refused is refused: the next cycle looks at both sides anew.
    if (isRefusal(error)) {
      forgetPending(memory);
      memory.save({ mustLast: true });
    }
    if (isMissingRoute(error))
      throw needsUpdate(
        "This nonempty folder move needs the updated Tamwick server. All copies are preserved.",
        request,
        error,
      );
    if (!isUnfit(error)) throw error;
    return dissolve(context, source);
  }
  verifyFolderMoveReceipt(request, reply);
  cycle.assertLocalCommit();
  await listFilesAnew(cycle, sides);
  const rows = await readSyncFolders(cycle);
  cycle.assertLocalCommit();
  context.root = selectedRoot(cycle, rows);
  context.there = selectedRows(cycle, rows);

  forgetPending(memory);
  // Somebody may have moved it on already. That is a move like any other.
  if (context.there.get(destination)?.id === request.folderId)
    settle(context, { source, destination });
  memory.save({ mustLast: true });
}

function needsUpdate(
  sentence: string,
  { source, destination }: FolderMoveRequest,
  cause?: unknown,
): Error {
  return new Error(
    `${sentence} Update your server, and “${source}” becomes “${destination}” there.`,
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

function belowWorkspace(cycle: RunningCycle, request: FolderMoveRequest) {
  const start = cycle.serverPath("").length + 1;
  return { source: request.source.slice(start), destination: request.destination.slice(start) };
}

async function moveHere(
  context: FolderContext,
  { saved, here, there }: { saved: string; here: string; there: string },
): Promise<void> {
  try {
    await noteSentFiles(context, saved, here);
    await makeParentsHere(context, there);
    await renameHere(context, here, there);
  } catch (error) {
    // Another program may be at work in it.
    if (!isAboutOneEntry(error)) throw error;
    return context.cycle.waiting.addInDoubt(here, error, [saved, there]);
  }
  settle(context, { source: saved, destination: there, isServerMove: true });
}

/** Moves a folder of the workspace, and with it all that this cycle knows of its files. */
async function renameHere(
  context: FolderContext,
  source: string,
  destination: string,
): Promise<void> {
  const { cycle, sides } = context;
  if (isLibraryFolder(source))
    throw aboutOneEntry(`On the server, call it “${source}”, too, and it is synced.`);
  const { localCaseDirectoryRename, localDirectoryMove } = cycle.options;
  const move = caseOnly(source, destination) ? localCaseDirectoryRename : localDirectoryMove;
  if (!move)
    throw aboutOneEntry(
      "This client cannot safely adopt a server folder move. Local folders are preserved.",
    );
  await asFileAction(cycle, (check) => move(source, destination, check));
  moveAlong(source, destination, sides.local, cycle.knowledge.fingerprints);
  for (const [file, away] of cycle.memory.whereabouts())
    if (away?.to && isWithin(away.to, source))
      cycle.memory.noteAway(file, { ...away, to: rebased(away.to, source, destination) });
  context.here = await localFolderList(cycle);
}

async function makeParentsHere(context: FolderContext, relative: string): Promise<void> {
  const { cycle } = context;
  for (const folder of parentPaths(relative)) {
    if (context.here.has(folder)) continue;
    await makeFolderHere(cycle, folder);
    cycle.memory.folders.delete(folder);
    context.here = await localFolderList(cycle);
  }
}

export async function makeFolderHere(cycle: RunningCycle, folder: string): Promise<void> {
  const { localDirectoryCreate } = cycle.options;
  if (!localDirectoryCreate)
    throw aboutOneEntry(
      "This client cannot safely create incoming folders. Local files are preserved.",
    );
  await asFileAction(cycle, (check) => localDirectoryCreate(folder, check));
}

type SettledMove = {
  source: string;
  destination: string;
  /** The server decided where the folder goes, and not somebody here. */
  isServerMove?: boolean;
};

/** Both sides have the folder at its new place: all that is known of its files goes there, too. */
function settle(
  context: FolderContext,
  { source, destination, isServerMove = false }: SettledMove,
): void {
  const { cycle, sides } = context;
  const { files, folders } = cycle.memory;
  const find = finder(sides);
  const bases: [string, FileBase][] = [];
  const left = isServerMove ? filesLeftThere(context, source, destination) : new Set<string>();
  for (const [file, known] of [...files]) {
    if (!isWithin(file, source) || left.has(file)) continue;
    const target = rebased(file, source, destination);
    const row = sides.remote.get(target);
    const isOnlyMoved = row !== undefined && hasOnlyMoved(row, known);
    const base = isOnlyMoved ? { ...known, revision: row.revision } : known;
    cycle.memory.forget(file);
    const isInPlace = !known.away || known.away.to === target;
    // What was taken out of the folder here goes its own way there, too.
    const isKept = !isServerMove || find(known.id, target);
    if (isInPlace) bases.push([target, { ...base, away: undefined }]);
    else if (isKept) bases.push([target, base]);
  }
  for (const [target, base] of bases) files.set(target, base);

  moveAlong(source, destination, folders);
}

/**
 * New files that have reached the server, though its answers were lost. Where their folder has moved
 * on meanwhile, nobody would know them again at its new place.
 */
async function noteSentFiles(
  { cycle, sides: { local, remote } }: FolderContext,
  saved: string,
  here: string,
): Promise<void> {
  const { files } = cycle.memory;
  for (const [file, row] of remote) {
    if (!isWithin(file, saved) || files.has(file) || staysOnServer(file)) continue;
    const place = rebased(file, saved, here);
    const entry = local.get(place);
    if (!entry || entry.size !== row.size) continue;
    if (await isSameContent(cycle, row, { path: place, ...entry }))
      files.set(file, { id: row.id, revision: row.revision, hash: entry.hash });
  }
}

/**
 * Files that came into a folder here while it was moved on the server, which has made one anew for
 * them. They are moved after it there, too, and that new folder goes once it is empty.
 */
function filesLeftThere(
  { cycle, sides, there }: FolderContext,
  source: string,
  destination: string,
): ReadonlySet<string> {
  const { memory } = cycle;
  const left = new Set<string>();
  for (const [file, base] of memory.files) {
    const target = rebased(file, source, destination);
    const isLeft = isWithin(file, source) && sides.remote.get(file)?.id === base.id;
    if (!isLeft || !sides.local.has(target)) continue;
    left.add(file);
    memory.noteAway(file, { to: target });
  }
  const anew = there.get(source);
  if (left.size > 0 && anew)
    cycle.dissolved.set(source, { ...memory.folders.get(source)!, id: anew.id });
  return left;
}

/** One revision more is the move itself: the server has the same content as before. */
export function hasOnlyMoved({ id, revision }: ServerFileRow, base: FileBase): boolean {
  return id === base.id && revision === base.revision + 1;
}

/** Of its files it is noted where they are now, and they go one by one. */
function dissolve({ cycle }: FolderContext, saved: string) {
  const {
    dissolved,
    memory: { folders },
  } = cycle;
  dissolved.set(saved, folders.get(saved)!);
  folders.delete(saved);
}

/**
 * The saved move in its canonical form. Nothing where it doesn't fit the saved folders: both sides
 * show themselves then what came of it.
 */
export function pendingFolderMove({
  memory,
  config,
}: Pick<RunningCycle, "memory" | "config">): FolderMoveRequest | undefined {
  const { folderHead, folders } = memory;
  if (!folderHead?.pendingMove) return undefined;
  let request: FolderMoveRequest;
  try {
    request = canonicalFolderMoveRequest(folderHead.pendingMove);
  } catch {
    return undefined;
  }
  const { source, destination, folderId } = request;
  const below = `${config.remoteFolder}/`;
  const fits =
    source.startsWith(below) &&
    destination.startsWith(below) &&
    source !== destination &&
    !isWithin(destination.toLowerCase(), source.toLowerCase()) &&
    folders.get(source.slice(below.length))?.id === folderId;
  return fits ? request : undefined;
}
