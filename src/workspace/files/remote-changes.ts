// Changes among the folders that the server reports. They are made here by the same file
// actions as the user's own, with the same checks. Sync asks for them in the middle of its
// cycle and notes them itself, so they neither wait for it nor tell it anything.

import { lstatSync, type BigIntStats } from "node:fs";
import path from "node:path";
import { entryAt } from "../../core/files/entry-at";
import { safePath } from "../../core/files/safe-path";
import type {
  WorkspaceActionRequest,
  WorkspaceActionResult,
} from "../../core/model/workspace-files";
import type { Check, RemoteAdoption } from "../../core/services/workspace";
import { entryIdentity, workspaceSelection } from "../entry-identity";
import { exactEntry, folderNames } from "../folder-names";
import { isAtOrBelow } from "../sync-rules";
import { idOfSave, ownersOf, type HistoryPlaces } from "./history-relocation";

type FileActions = {
  /** Throws when the storage is no longer the one of the start. */
  guard(): void;
  /** Brings interrupted actions to their end. */
  recover(): Promise<unknown>;
  act(request: WorkspaceActionRequest, check: Check): Promise<WorkspaceActionResult>;
};

const kinds = {
  file: {
    isKind: (status: BigIntStats) => status.isFile(),
    notOnlyCase: "Choose a case-only filename change in the same folder.",
    otherRecovered: "Only a regular file can recover the server filename.",
    changed: "Only an unchanged regular file can adopt the server filename.",
  },
  folder: {
    isKind: (status: BigIntStats) => status.isDirectory(),
    notOnlyCase: "Choose a case-only folder change in the same parent.",
    otherRecovered: "Only a regular folder can recover the server folder name.",
    changed: "Only an unchanged regular folder can adopt the server folder name.",
  },
};

export class RemoteChanges {
  readonly #store: HistoryPlaces;
  readonly #actions: FileActions;

  constructor(store: HistoryPlaces, actions: FileActions) {
    this.#store = store;
    this.#actions = actions;
  }

  /** A crash may have kept an earlier change from being noted: then it is found already made. */
  async changeCase(
    kind: keyof typeof kinds,
    source: string,
    destination: string,
    check: Check,
  ): Promise<RemoteAdoption> {
    const { isKind, notOnlyCase, otherRecovered, changed } = kinds[kind];
    const isOnlyCase =
      arePaths(check, source, destination) &&
      source !== destination &&
      source.toLowerCase() === destination.toLowerCase() &&
      path.posix.dirname(source) === path.posix.dirname(destination);
    await this.#begin(check, isOnlyCase ? undefined : notOnlyCase);

    const { workspace } = this.#store;
    const [from, to] = [safePath(workspace, source), safePath(workspace, destination)];
    const isThere = await exactEntry(workspace, source);
    if (!isThere && (await exactEntry(workspace, destination))) {
      if (!isKind(lstatSync(to, { bigint: true }))) throw new Error(otherRecovered);
      return { path: destination, recovered: true };
    }
    const status = isThere ? lstatSync(from, { bigint: true }) : undefined;
    if (!status || !isKind(status)) throw new Error(changed);
    const selection = workspaceSelection(status);
    const name = path.posix.basename(destination);
    return this.#actions.act({ kind: "rename", source, selection, name }, check);
  }

  async move(
    kind: keyof typeof kinds,
    source: string,
    destination: string,
    check: Check,
  ): Promise<RemoteAdoption> {
    const isOutside =
      arePaths(check, source, destination) &&
      !isAtOrBelow(destination, source) &&
      !destination.toLowerCase().startsWith(`${source.toLowerCase()}/`);
    await this.#begin(
      check,
      isOutside ? undefined : `Choose a ${kind} destination outside its source.`,
    );
    const { workspace } = this.#store;
    const from = safePath(workspace, source);
    safePath(workspace, destination);
    const isThere = await exactEntry(workspace, source);
    const status = isThere ? lstatSync(from, { bigint: true }) : undefined;
    if (!status || !kinds[kind].isKind(status))
      throw new Error(`Only an unchanged regular ${kind} can adopt the server move.`);
    const selection = workspaceSelection(status);
    return this.#actions.act({ kind: "move", source, selection, ...placeOf(destination) }, check);
  }

  async createFolder(relative: string, check: Check): Promise<RemoteAdoption> {
    await this.#begin(check);
    return this.#actions.act({ kind: "mkdir", ...placeOf(relative) }, check);
  }

  /** Only an empty folder goes, and only into the Trash. */
  async retireFolder(relative: string, expected: string, check: Check): Promise<RemoteAdoption> {
    await this.#begin(check);
    const folder = safePath(this.#store.workspace, relative);
    const status = lstatSync(folder, { bigint: true, throwIfNoEntry: false });
    if (
      !status?.isDirectory() ||
      entryIdentity(status) !== expected ||
      !(await isEmptyFolder(this.#store, folder))
    )
      throw new Error("The local folder changed. It was preserved.");
    const selection = workspaceSelection(status);
    return this.#actions.act({ kind: "trash", source: relative, selection }, check);
  }

  /** What is gone on the server goes into the Trash here, as it is. */
  async retire(relative: string, check: Check): Promise<WorkspaceActionResult> {
    await this.#begin(check);
    const place = safePath(this.#store.workspace, relative);
    const selection = workspaceSelection(lstatSync(place, { bigint: true }));
    return this.#actions.act({ kind: "trash", source: relative, selection }, check);
  }

  async #begin(check: Check, refusal?: string) {
    this.#actions.guard();
    if (refusal) throw new Error(refusal);
    await check();
    await this.#actions.recover();
  }
}

/**
 * Whether nothing of the user's is in a folder. Earlier versions of files that were in it are
 * no content: they go along with it. A save under way counts, and so does all else that is hidden.
 */
async function isEmptyFolder(store: HistoryPlaces, folder: string): Promise<boolean> {
  const saves = new Set<string>();
  for (const name of folderNames(folder)) {
    if (!name.startsWith(".tamwick-save-") || !isKeptVersion(path.join(folder, name))) return false;
    saves.add(idOfSave(name));
  }
  const owners = await ownersOf(saves, path.join(store.recoveryDirectory, "versions"));
  return owners.size === saves.size;
}

/** While a save is under way, its folder also holds the new file. */
function isKeptVersion(save: string): boolean {
  const [first, ...others] = entryAt(save)?.isDirectory() ? folderNames(save) : [];
  return first?.startsWith("previous") === true && others.length === 0;
}

function arePaths(check: unknown, ...paths: unknown[]): boolean {
  return typeof check === "function" && paths.every((path) => typeof path === "string");
}

function placeOf(relative: string): { folder: string; name: string } {
  const end = relative.lastIndexOf("/");
  return { folder: relative.slice(0, Math.max(0, end)), name: relative.slice(end + 1) };
}
