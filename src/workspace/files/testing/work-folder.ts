// A workspace with saved files and their versions, and the file actions on it.

import { lstatSync, mkdirSync, readFileSync, readdirSync } from "node:fs";
import path from "node:path";
import { scratchFolder } from "../../../core/files/testing/scratch-folder";
import type { WorkspaceActionRequest } from "../../../core/model/workspace-files";
import type { LocalSyncChange, Remember } from "../../../core/services/workspace";
import { DocumentStore } from "../../../core/store/document-store";
import { fakeFormats } from "../../../core/store/testing/fake-formats";
import { openedStore } from "../../../core/store/testing/opened-store";
import { readVersionEntries } from "../../../core/store/version-history";
import { workspaceSelection } from "../../entry-identity";
import type { MoveEntry } from "../../helpers/move-entry";
import { WorkspaceActions } from "../workspace-actions";

type Parts = {
  move?: MoveEntry;
  remember?: Remember;
  /** Another way to the same folder. */
  workspace?: string;
};

export function workFolder(folder = scratchFolder()) {
  const opened = openedStore(folder);
  const { workspace } = opened.store;
  const at = (file: string) => path.join(workspace, file);

  /** Saves these texts one after the other. All but the last become versions. */
  async function save(file: string, ...texts: string[]) {
    const { store } = opened;
    const target = at(file);
    mkdirSync(path.dirname(target), { recursive: true });
    const { id } = store.create("text");
    for (const text of texts) await store.save(id, { kind: "text", text }, target);
    store.close(id);
  }

  /** The file actions of an application that has just started. */
  function start({ move, remember = noted().remember, workspace: way }: Parts = {}) {
    const store = way
      ? new DocumentStore(path.join(folder, "data"), way, fakeFormats)
      : opened.restart();
    const actions = new WorkspaceActions(store, {
      coordinate: async (operation) => operation(() => {}, remember),
      ...(move && { move }),
    });
    /** With the selection that a listing would show. */
    const perform = (
      kind: WorkspaceActionRequest["kind"],
      source?: string,
      more: Partial<WorkspaceActionRequest> = {},
    ) =>
      actions.perform({ kind, ...(source && { source, selection: selection(source) }), ...more });
    return { store, actions, perform, recover: () => actions.recover(remember) };
  }

  const selection = (file: string) => workspaceSelection(lstatSync(at(file), { bigint: true }));
  /** The user's files and folders, without anything hidden. */
  const visible = () =>
    readdirSync(workspace, { recursive: true })
      .map(String)
      .filter((name) => !name.includes(".tamwick-"))
      .sort();
  return { ...opened, workspace, at, save, selection, start, visible };
}

/** Notes changes as the sync client of a pairing does. */
export function noted(stateKey: string | null = null) {
  const changes: LocalSyncChange[] = [];
  const note = (change: LocalSyncChange) => void changes.push(change);
  const remember: Remember = Object.assign(note, {
    stateKey,
    assertFollows: () => {},
    copyRules: () => () => {},
    moveRules: () => {},
  });
  return { changes, remember };
}

/**
 * Every text in the workspace, the Trash included, each with its earlier versions: what
 * must be the same after a file action, however it ended.
 */
export function keptTexts(store: DocumentStore): string[] {
  return filesBelow(store.workspace)
    .map((file) => {
      const versions = readVersionEntries(store, file).map(({ previous }) => previous);
      return [file, ...versions].map((each) => readFileSync(each, "utf8")).join(" < ");
    })
    .sort();
}

/** Node's own recursive listing follows links, in some versions. */
function filesBelow(folder: string): string[] {
  return readdirSync(folder, { withFileTypes: true })
    .filter(({ name }) => !name.startsWith(".tamwick-save-"))
    .flatMap((entry) => {
      const place = path.join(folder, entry.name);
      if (entry.isDirectory()) return filesBelow(place);
      return entry.isFile() ? [place] : [];
    });
}
