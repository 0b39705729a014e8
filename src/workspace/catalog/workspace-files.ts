// Lists a folder of the workspace page by page. A folder may have hundreds of thousands of
// entries and change at any moment: each page shows one state of it, or fails, and the next
// page continues exactly that state.
//
// Names are read byte by byte as Latin-1. This keeps every name apart, also those that are
// no proper text, and is several times faster than anything else.

import { lstatSync, readdirSync, realpathSync, type BigIntStats } from "node:fs";
import path from "node:path";
import { explainedRead } from "../../core/files/explained";
import { safePath } from "../../core/files/safe-path";
import { sha256 } from "../../core/files/sha256";
import { isWellFormed } from "../../core/model/text/unicode";
import type {
  WorkspaceEntry,
  WorkspaceListing,
  WorkspaceListRequest,
} from "../../core/model/workspace-files";
import { isLibraryFolder, isReservedName } from "../../core/model/workspace-path";
import { entryIdentity, workspaceSelection } from "../entry-identity";

const mostEntries = 200_000;
const largestPage = 1_000;
const longestCursor = 8_192; // characters

type Row = {
  /** The name's bytes, each as one character. */
  raw: string;
  /** `undefined` where the bytes are no proper text. */
  name: string | undefined;
  type: "d" | "l" | "f";
};

/** What a folder holds, in the order of the listing. */
type Namespace = { rows: Row[]; snapshot: string };

type Cursor = { version: 1; path: string; snapshot: string; offset: number };

export class WorkspaceFiles {
  /** Of the workspace folder, as it was at the start. */
  readonly identity: string;
  readonly #workspace: string;
  readonly #maxEntries: number;
  /** The folder that was read last, as the system lists it. It is sorted only when it changes. */
  #latest: { names: string[]; types: string; namespace: Namespace } | undefined;

  constructor(workspace: string, maxEntries = mostEntries) {
    if (!isWellFormed(workspace)) throw new Error("Choose a supported local workspace.");
    this.#workspace = path.resolve(workspace);
    const isDedicated = path.dirname(this.#workspace) !== this.#workspace;
    if (!isDedicated || !isWholeNumber(maxEntries, 1, mostEntries))
      throw new Error("Choose a dedicated workspace folder.");
    this.#maxEntries = maxEntries;
    this.identity = entryIdentity(realFolder(this.#workspace));
  }

  list(request: WorkspaceListRequest): WorkspaceListing {
    try {
      return this.#page(request);
    } catch (error) {
      throw explainedRead(error, path.basename(request.path || this.#workspace));
    }
  }

  #page({
    path: relative = "",
    cursor = null,
    limit = 200,
  }: WorkspaceListRequest): WorkspaceListing {
    if (!isWholeNumber(limit, 1, largestPage))
      throw new Error("Choose a page size from 1 to 1,000.");
    const folder = this.#folder(relative);
    const { rows, snapshot } = this.#namespace(folder.place);
    const offset = cursor === null ? 0 : offsetIn(cursor, relative, snapshot, rows.length);
    const items = rows.slice(offset, offset + limit).map((row) => this.#entry(row, relative));

    const again = this.#folder(relative);
    if (again.identity !== folder.identity || this.#namespace(again.place).snapshot !== snapshot)
      throw folderChanged();
    const end = offset + items.length;
    const next = end < rows.length ? cursorTo({ path: relative, snapshot, offset: end }) : null;
    return { path: relative, items, total: rows.length, offset, next, snapshot };
  }

  #folder(relative: string): { place: string; identity: string } {
    if (typeof relative !== "string") throw new Error("Choose a workspace folder.");
    if (entryIdentity(realFolder(this.#workspace)) !== this.identity) throw folderChanged();
    const place = relative ? safePath(this.#workspace, relative) : this.#workspace;
    return { place, identity: entryIdentity(realFolder(place)) };
  }

  #namespace(folder: string): Namespace {
    const entries = readdirSync(folder, { withFileTypes: true, encoding: "latin1" });
    if (entries.length > this.#maxEntries)
      throw new Error(
        `This folder exceeds the local browser limit of ${this.#maxEntries.toLocaleString("en")} entries.`,
      );
    const names = entries.map(({ name }) => name);
    const types = entries
      .map((entry) => (entry.isDirectory() ? "d" : entry.isSymbolicLink() ? "l" : "f"))
      .join("");
    const latest = this.#latest;
    const isKnown =
      latest?.types === types && latest.names.every((name, index) => name === names[index]);
    if (isKnown) return latest.namespace;

    const rows = names
      .map((raw, index) => ({ raw, name: decodedName(raw), type: types[index] as Row["type"] }))
      .filter(({ name }) => name === undefined || !isReservedName(name))
      .sort(inListingOrder);
    const namespace = { rows, snapshot: digest(rows) };
    this.#latest = { names, types, namespace };
    return namespace;
  }

  #entry(row: Row, folder: string): WorkspaceEntry {
    const { name = "Unrepresentable filename", type } = row;
    const common = { id: idOf(row), name, directory: type === "d" };
    try {
      if (type === "l") throw new Error("Links and junctions are not followed.");
      if (row.name === undefined) throw new Error("This filename cannot be represented safely.");
      const relative = folder ? `${folder}/${name}` : name;
      const status = lstatSync(safePath(this.#workspace, relative), { bigint: true });
      const isAsListed = common.directory ? status.isDirectory() : status.isFile();
      if (!isAsListed) throw new Error("This entry changed or is not a regular file or folder.");
      const size = common.directory ? 0 : Number(status.size);
      if (!Number.isSafeInteger(size))
        throw new Error("This file size cannot be represented safely.");
      return {
        ...common,
        path: relative,
        size,
        supported: true,
        reason: "",
        selection: workspaceSelection(status),
        managed: common.directory && isLibraryFolder(relative),
      };
    } catch (error) {
      const { code, message } = error as NodeJS.ErrnoException;
      const reason = code === "ENOENT" ? "This entry changed. Refresh the folder." : message;
      const unsupported = { path: null, size: 0, supported: false, selection: null };
      return { ...common, ...unsupported, reason, managed: false };
    }
  }
}

function realFolder(folder: string): BigIntStats {
  const status = lstatSync(folder, { bigint: true });
  if (!status.isDirectory() || realpathSync.native(folder) !== folder)
    throw new Error("The local workspace folder is unavailable or changed.");
  return status;
}

const utf8 = new TextDecoder("utf-8", { fatal: true, ignoreBOM: true });

function decodedName(raw: string): string | undefined {
  if (/^[\x00-\x7f]*$/.test(raw)) return raw;
  try {
    return utf8.decode(Buffer.from(raw, "latin1"));
  } catch {
    return undefined;
  }
}

function idOf({ raw }: Row): string {
  return sha256(Buffer.from(raw, "latin1"));
}

const byName = new Intl.Collator("en", { numeric: true, sensitivity: "variant" });

/** Folders first, then by name as people read it. */
function inListingOrder(one: Row, other: Row): number {
  const shown = ({ name = "Unrepresentable filename" }: Row) => name;
  return (
    Number(other.type === "d") - Number(one.type === "d") ||
    byName.compare(shown(one), shown(other)) ||
    (idOf(one) < idOf(other) ? -1 : 1)
  );
}

/** Changes when an entry comes, goes or gets another name or type. */
function digest(rows: readonly Row[]): string {
  const text = rows.map(({ raw, type }) => `${raw}\0${type}\0`).join("");
  return sha256(Buffer.from(text, "latin1"));
}

function cursorTo({ path, snapshot, offset }: Omit<Cursor, "version">): string {
  const cursor: Cursor = { version: 1, path, snapshot, offset };
  return Buffer.from(JSON.stringify(cursor)).toString("base64url");
}

/** The cursor belongs to one state of one folder. */
function offsetIn(cursor: unknown, path: string, snapshot: string, total: number): number {
  const isText = typeof cursor === "string" && /^[\w-]+$/.test(cursor);
  if (!isText || cursor.length > longestCursor) throw folderChanged();
  let value: Partial<Cursor> | null;
  try {
    value = JSON.parse(utf8.decode(Buffer.from(cursor, "base64url"))) as Partial<Cursor> | null;
  } catch {
    throw folderChanged();
  }
  const isValid =
    value?.version === 1 &&
    value.path === path &&
    value.snapshot === snapshot &&
    isWholeNumber(value.offset, 0, total);
  if (!isValid) throw folderChanged();
  return value!.offset!;
}

function isWholeNumber(value: unknown, least: number, most: number): boolean {
  return Number.isInteger(value) && (value as number) >= least && (value as number) <= most;
}

function folderChanged() {
  const message = "This folder changed. Refresh it before continuing; your files are preserved.";
  return Object.assign(new Error(message), { code: "DIRECTORY_CHANGED" });
}
