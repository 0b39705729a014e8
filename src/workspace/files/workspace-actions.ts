// What people do with their files and folders in the window: rename, move, copy, create,
// trash and restore. These files exist only once. So everything is checked before anything
// changes, and the change itself is a single move that is written down beforehand and never
// replaces anything. What a crash interrupts, the next start or action settles first.

import { lstatSync, mkdirSync, rmSync, rmdirSync } from "node:fs";
import path from "node:path";
import { entryAt } from "../../core/files/entry-at";
import { explained } from "../../core/files/explained";
import { assertMayChange } from "../../core/files/may-change";
import { operationPath } from "../../core/files/operation-path";
import { makeOwnFolder } from "../../core/files/open-folder";
import { quietly } from "../../core/files/quietly";
import { safePath } from "../../core/files/safe-path";
import type {
  TrashEntry,
  TrashList,
  WorkspaceActionRequest,
  WorkspaceActionResult,
} from "../../core/model/workspace-files";
import { decoratedWorkspaceName, isLibraryFolder } from "../../core/model/workspace-path";
import type {
  Check,
  LocalSyncChange,
  Remember,
  WorkspaceActions as WorkspaceActionsService,
  WorkspaceMutation,
} from "../../core/services/workspace";
import { readVersionEntries, type VersionEntry } from "../../core/store/version-history";
import { entryIdentity, entryStamp, workspaceSelection } from "../entry-identity";
import { moveWorkspaceEntry, type MoveEntry } from "../helpers/move-entry";
import { isAtOrBelow } from "../sync-rules";
import { copyTree } from "./copy-tree";
import { assertTree, filesOf, selectedEntry, walkTree } from "./entry-tree";
import { freePlace } from "./free-place";
import { JournaledMoves, type Documents } from "./journaled-moves";
import { closedSelection } from "./open-files";
import { RemoteChanges } from "./remote-changes";
import { isUnderWay, payloadOf, type WorkspaceOperation } from "./workspace-operation";

type ActionOptions = {
  /** Runs one action at a time, and none while sync works on the files. */
  coordinate: <Result>(operation: WorkspaceMutation<Result>) => Promise<Result>;
  move?: MoveEntry;
};

/** Who asked for an action: the user, or sync, which needs not be told. */
type Context = { id: string; check: Check; remember: Remember | undefined };

type Move = Pick<WorkspaceOperation, "source" | "destination" | "privatePayloads"> &
  Partial<Pick<WorkspaceOperation, "original" | "restoreId" | "syncStateKey">> & {
    kind: LocalSyncChange["kind"];
  };

type Building = Pick<WorkspaceOperation, "destination" | "directory"> & {
  kind: "copy" | "mkdir";
  /** Makes the new entry. `onBegin` is called as soon as there is one. */
  make: (place: string, onBegin: () => Promise<void>) => Promise<void>;
};

const kinds = new Set(["rename", "move", "trash", "restore", "copy", "mkdir"]);

export class WorkspaceActions implements WorkspaceActionsService {
  readonly #documents: Documents;
  readonly #options: ActionOptions;
  readonly #remote: RemoteChanges;
  #openMoves: JournaledMoves | undefined;

  constructor(documents: Documents, options: ActionOptions) {
    this.#documents = documents;
    this.#options = options;
    this.#remote = new RemoteChanges(documents, {
      guard: () => this.#moves.journal.guard(),
      recover: () => this.#moves.recover(),
      act: (request, check) => this.#act(request, check),
    });
  }

  /** Opened when it is first needed: a fault of its folders ends an action, not the start. */
  get #moves(): JournaledMoves {
    const { move = moveWorkspaceEntry } = this.#options;
    return (this.#openMoves ??= new JournaledMoves(this.#documents, move));
  }

  async perform(request: WorkspaceActionRequest): Promise<WorkspaceActionResult> {
    if (!kinds.has(request?.kind)) throw new Error("Choose a supported local file operation.");
    try {
      return await this.#options.coordinate((check, remember) =>
        this.#act(request, check, remember),
      );
    } catch (error) {
      throw explained(error, "Your files are preserved.");
    }
  }

  async needsRecovery(stateKey: string | null): Promise<boolean> {
    return this.#moves.needsRecovery(stateKey);
  }

  async recover(remember?: Remember): Promise<string[]> {
    return this.#moves.recover(remember);
  }

  async trash(): Promise<TrashList> {
    const { entries, damaged, unreadable } = await this.#moves.journal.entries();
    const items: TrashEntry[] = [];
    const issues = [...damaged, ...unreadable];
    for (const { operation } of entries) {
      const { id, kind, state, original, destination, directory, created } = operation;
      const incomplete = state === "incomplete";
      // Another program may have taken the files of an item away.
      const isThere = entryAt(path.join(this.#documents.workspace, payloadIn(operation)));
      if ((kind === "trash" || incomplete) && isThere) {
        const place = original ?? destination;
        const name = path.posix.basename(place);
        items.push({ id, name, original: place, directory, created, incomplete });
      } else if (isUnderWay(operation)) issues.push(id);
    }
    return { items: items.sort((one, other) => other.created - one.created), issues };
  }

  // What the server asks for

  adoptRemoteCasePath(source: string, destination: string, check: Check) {
    return this.#remote.changeCase("file", source, destination, check);
  }

  adoptRemoteCaseDirectory(source: string, destination: string, check: Check) {
    return this.#remote.changeCase("folder", source, destination, check);
  }

  adoptRemoteDirectoryMove(source: string, destination: string, check: Check) {
    return this.#remote.move("folder", source, destination, check);
  }

  adoptRemoteFileMove(source: string, destination: string, check: Check) {
    return this.#remote.move("file", source, destination, check);
  }

  adoptRemoteDirectory(relative: string, check: Check) {
    return this.#remote.createFolder(relative, check);
  }

  retireRemoteDirectory(relative: string, expected: string, check: Check) {
    return this.#remote.retireFolder(relative, expected, check);
  }

  retireRemoteEntry(relative: string, check: Check) {
    return this.#remote.retire(relative, check);
  }

  // The actions

  async #act(
    request: WorkspaceActionRequest,
    check: Check,
    remember?: Remember,
  ): Promise<WorkspaceActionResult> {
    await this.#moves.recover(remember);
    const context = { id: crypto.randomUUID(), check, remember };
    const { kind } = request;
    if (kind === "mkdir") return this.#createFolder(request, context);
    if (kind === "restore") return this.#restore(request, context);
    const source = this.#selectedSource(request);
    if (kind === "copy") return this.#copy(source, request, context);
    if (this.#isLibrary(source))
      throw new Error("Keep the Tamwick library folders in place. Manage their contents instead.");
    if (kind === "trash") {
      const destination = payloadOf(context.id);
      const move = { kind, source, destination, original: source } as const;
      return this.#moveEntry({ ...move, privatePayloads: [destination] }, context);
    }
    const { folder = "", name = path.posix.basename(source) } = request;
    const { workspace } = this.#documents;
    const destination = await (kind === "rename"
      ? freePlace(workspace, folderOf(source), name, source)
      : freePlace(workspace, folder, name));
    return this.#moveEntry({ kind: "move", source, destination, privatePayloads: [] }, context);
  }

  /** What the window listed, if it is still as it was. */
  #selectedSource({ source, selection }: WorkspaceActionRequest): string {
    const status = selectedEntry(safePath(this.#documents.workspace, source!));
    if (workspaceSelection(status) !== selection)
      throw new Error("The selected file changed. Refresh local files before retrying.");
    return source!;
  }

  #isLibrary(source: string): boolean {
    const place = path.join(this.#documents.workspace, source);
    return isLibraryFolder(source) && entryAt(place)?.isDirectory() === true;
  }

  async #trashed(id: string): Promise<WorkspaceOperation> {
    const { journal } = this.#moves;
    const trashed = journal.has(id) ? await journal.read(id) : undefined;
    if (trashed?.state === "trashed" || trashed?.state === "incomplete") return trashed;
    throw new Error("This Trash item has already been restored or changed.");
  }

  async #restore(
    { trashId = "", folder = "", name }: WorkspaceActionRequest,
    context: Context,
  ): Promise<WorkspaceActionResult> {
    const trashed = await this.#trashed(trashId);
    const isIncomplete = trashed.state === "incomplete";
    const source = payloadIn(trashed);
    const original = trashed.original ?? trashed.destination;
    const usual = path.posix.basename(original);
    const proposed = isIncomplete
      ? decoratedWorkspaceName(usual, " (incomplete copy)", trashed.directory)
      : usual;
    return this.#moveEntry(
      {
        kind: "restore",
        source,
        destination: await freePlace(this.#documents.workspace, folder, name || proposed),
        privatePayloads: [source],
        restoreId: trashId,
        original,
        // A change of an earlier pairing is none of the present one's business.
        ...(trashed.syncStateKey && { syncStateKey: trashed.syncStateKey }),
      },
      context,
    );
  }

  async #moveEntry(
    { syncStateKey, ...move }: Move,
    { id, check, remember }: Context,
  ): Promise<WorkspaceActionResult> {
    const { workspace, sessions } = this.#documents;
    const { kind, source, destination, privatePayloads, original = source } = move;
    const ends = [source, destination].map((place) =>
      operationPath(workspace, place, privatePayloads),
    );
    const status = selectedEntry(ends[0]!);
    closedSelection(sessions, ends);
    if (isAtOrBelow(destination, source) || isBelowInAnyCase(destination, source))
      throw new Error("Choose a different destination outside the selected folder.");
    assertMayChange(path.dirname(ends[0]!));
    if (status.isDirectory()) assertMayChange(ends[0]!);

    // In the Trash, paths may be longer than elsewhere.
    const paths = kind === "trash" ? [original] : [original, destination];
    const tree = await walkTree(ends[0]!, { paths, check });
    if (tree.entries[0]!.stamp !== entryStamp(status))
      throw new Error("The selected file changed. Refresh local files before retrying.");

    const syncChange: LocalSyncChange = {
      id,
      kind,
      source: original,
      destination: kind === "trash" ? null : destination,
      files: filesOf(tree, original),
    };
    const stateKey = remember?.stateKey;
    const record: WorkspaceOperation = {
      version: 1,
      id,
      state: "prepared",
      ...move,
      identity: entryIdentity(status),
      directory: status.isDirectory(),
      created: Date.now(),
      ...(stateKey && { syncStateKey: syncStateKey ?? stateKey, syncChange }),
    };
    remember?.assertFollows(syncChange);
    return this.#moves.commit(record, tree, check, remember);
  }

  // Copies and new folders are made in a private folder, and then move like anything else.

  async #createFolder(
    { folder = "", name }: WorkspaceActionRequest,
    context: Context,
  ): Promise<WorkspaceActionResult> {
    const destination = await freePlace(this.#documents.workspace, folder, name);
    const make = async (place: string, onBegin: () => Promise<void>) => {
      mkdirSync(place, { mode: 0o700 });
      await onBegin();
    };
    return this.#build({ kind: "mkdir", destination, directory: true, make }, context);
  }

  async #copy(
    source: string,
    { folder = "", name = path.posix.basename(source), version }: WorkspaceActionRequest,
    context: Context,
  ): Promise<WorkspaceActionResult> {
    const { workspace } = this.#documents;
    const { check } = context;
    const destination = await freePlace(workspace, folder, name);
    if (isAtOrBelow(destination, source))
      throw new Error("Choose a copy destination outside the selected folder.");
    const earlier = version === undefined ? undefined : this.#versionOf(source, version);
    const from = earlier?.previous ?? safePath(workspace, source);
    const hash = earlier && "sha256" in earlier ? earlier.sha256 : undefined;
    const status = selectedEntry(from);
    const make = async (place: string, onBegin: () => Promise<void>) => {
      const tree = await walkTree(from, { paths: [source, destination], check });
      if (tree.entries[0]!.stamp !== entryStamp(status))
        throw new Error("The selected file changed before copying.");
      const guarded = async () => {
        await check();
        this.#moves.journal.guard();
      };
      await copyTree(tree, place, { check: guarded, onBegin, hash });
      await assertTree(tree, check);
    };
    const directory = status.isDirectory();
    return this.#build({ kind: "copy", destination, directory, make }, context);
  }

  #versionOf(source: string, id: string): VersionEntry {
    const file = safePath(this.#documents.workspace, source);
    const version = readVersionEntries(this.#documents, file).find((entry) => entry.id === id);
    if (version) return version;
    throw new Error("This earlier version is unavailable. The current file is unchanged.");
  }

  async #build(
    { make, ...building }: Building,
    { id, check }: Context,
  ): Promise<WorkspaceActionResult> {
    const { sessions, workspace } = this.#documents;
    const { journal } = this.#moves;
    const { destination } = building;
    await check();
    const payload = payloadOf(id);
    const container = path.join(workspace, path.dirname(payload));
    const hidden = makeOwnFolder(container);
    const place = hidden.at(path.basename(payload));
    let record: WorkspaceOperation | undefined;
    const onBegin = async () => {
      const begun: WorkspaceOperation = {
        version: 1,
        id,
        state: "staging",
        ...building,
        source: payload,
        privatePayloads: [payload],
        identity: entryIdentity(lstatSync(place, { bigint: true })),
        created: Date.now(),
      };
      await journal.write(begun);
      record = begun;
    };
    try {
      await make(place, onBegin);
      const tree = await walkTree(place, { paths: [destination], check });
      closedSelection(sessions, [safePath(workspace, destination)]);
      return await this.#moves.commit({ ...record!, state: "prepared" }, tree, check);
    } catch (error) {
      // What was made so far goes into the Trash.
      if (record && journal.has(id)) await this.#moves.settle(id);
      else if (!record) {
        quietly(() => (building.directory ? rmdirSync(place) : rmSync(place))); // still empty
        quietly(() => rmdirSync(container));
      }
      throw error;
    } finally {
      hidden.close();
    }
  }
}

type PayloadField = "state" | "source" | "destination";

/** Where the files of an item in the Trash are. */
function payloadIn({ state, source, destination }: Pick<WorkspaceOperation, PayloadField>): string {
  return state === "incomplete" ? source : destination;
}

function folderOf(file: string): string {
  return file.slice(0, Math.max(0, file.lastIndexOf("/")));
}

/** Windows would find the source itself there. */
function isBelowInAnyCase(path: string, folder: string): boolean {
  const isAlike = path.toLowerCase().startsWith(`${folder.toLowerCase()}/`);
  return process.platform === "win32" && isAlike;
}
