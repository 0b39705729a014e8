// The user's folder in the window. One folder shows at a time, in pages, so that even the
// largest opens at once.

import {
  ChevronLeft,
  ChevronRight,
  CornerLeftUp,
  Ellipsis,
  FolderOpen,
  FolderPlus,
  RefreshCw,
  Trash2,
} from "lucide-react";
import { useRef, useState } from "react";
import { numberLanguage } from "../../../core/model/user-language";
import type { WorkspaceEntry } from "../../../core/model/workspace-files";
import type { FilesLocation } from "../../editors/app/work-area/hosted-screens";
import { IconButton } from "../../look/icon-button";
import { QuietPanel } from "../../look/quiet-panel";
import { sizeText } from "../../size-text";
import { EntryIcon } from "./entry-icon";
import { FileActionDialog, type ChosenAction } from "./file-action-dialog";
import { FileMenu } from "./file-menu";
import "./files-panel.css";
import { useKeptPlace } from "./keep-place";
import { TrashList } from "./trash-list";
import { useListing, type Listing } from "./use-listing";
import { VersionList } from "./version-list";

type FilesPanelProps = {
  initialLocation: FilesLocation;
  onLocationChange: (location: FilesLocation) => void;
  /** Called with the path of a file. */
  onOpen: (path: string) => void;
};

type OpenDialog =
  { menuOf: WorkspaceEntry } | { versionsOf: WorkspaceEntry } | "trash" | ChosenAction | null;

export function FilesPanel({ initialLocation, onLocationChange, onOpen }: FilesPanelProps) {
  const [location, setLocation] = useState(initialLocation);
  const [reloads, setReloads] = useState(0);
  const [dialog, setDialog] = useState<OpenDialog>(null);
  const [notice, setNotice] = useState("");
  const listing = useListing(location, reloads);
  const panel = useRef<HTMLElement>(null);
  const { beginAnew, onFocus } = useKeptPlace(panel, !listing.isLoading && !dialog);
  const { folder, cursor, history } = location;
  const { page, isLoading, failure } = listing;

  function goTo(location: FilesLocation) {
    setLocation(location);
    onLocationChange(location);
  }

  function openFolder(folder: string) {
    setNotice("");
    beginAnew();
    goTo({ folder, cursor: null, history: [] });
  }

  function refresh() {
    if (cursor !== null) beginAnew();
    goTo({ folder, cursor: null, history: [] });
    setReloads((count) => count + 1);
  }

  return (
    <section className="files-panel" aria-label="Local files" ref={panel} onFocus={onFocus}>
      <header>
        <IconButton
          label="Up one folder"
          icon={CornerLeftUp}
          disabled={isLoading || folder === ""}
          onClick={() => openFolder(folder.slice(0, Math.max(0, folder.lastIndexOf("/"))))}
        />
        <FolderHeading folder={folder} />
        <button type="button" disabled={isLoading} onClick={() => setDialog({ kind: "mkdir" })}>
          <FolderPlus size={18} aria-hidden="true" />
          New folder
        </button>
        <button type="button" disabled={isLoading} onClick={() => setDialog("trash")}>
          <Trash2 size={18} aria-hidden="true" />
          Trash
        </button>
        <IconButton
          label="Refresh local files"
          icon={RefreshCw}
          disabled={isLoading}
          onClick={refresh}
        />
      </header>
      {failure && (
        <p className="field-error" role="alert">
          {failure}
        </p>
      )}
      <p className={notice && "notice calm"} role="status">
        {notice}
      </p>
      <Entries
        // Each page begins at its top.
        key={`${folder}/${cursor}`}
        {...listing}
        onOpen={({ directory, path }) => (directory ? openFolder(path!) : onOpen(path!))}
        onMenu={(row) => setDialog({ menuOf: row })}
      />
      <footer>
        <button
          type="button"
          className="quiet"
          disabled={isLoading || failure !== "" || history.length === 0}
          onClick={() => goTo({ folder, cursor: history.at(-1)!, history: history.slice(0, -1) })}
        >
          <ChevronLeft size={18} aria-hidden="true" />
          Previous files
        </button>
        <span role="status">{positionText(listing)}</span>
        <button
          type="button"
          className="quiet"
          disabled={isLoading || failure !== "" || page.next === null}
          onClick={() => goTo({ folder, cursor: page.next, history: [...history, cursor] })}
        >
          Next files
          <ChevronRight size={18} aria-hidden="true" />
        </button>
      </footer>
      <PanelDialog
        dialog={dialog}
        folder={folder}
        onOpen={setDialog}
        onDone={(notice) => {
          setNotice(notice);
          refresh();
        }}
      />
    </section>
  );
}

/** Where there is no room for the whole path, the folder's own name stays in sight. */
function FolderHeading({ folder }: { folder: string }) {
  const start = folder.lastIndexOf("/") + 1;
  return (
    <h2 title={folder}>
      {start > 0 && <span>{folder.slice(0, start)}</span>}
      <span>{folder.slice(start) || "Tamwick folder"}</span>
    </h2>
  );
}

type EntriesProps = Listing & {
  onOpen: (row: WorkspaceEntry) => void;
  onMenu: (row: WorkspaceEntry) => void;
};

function Entries({ page, isLoading, failure, onOpen, onMenu }: EntriesProps) {
  if (page.items.length === 0)
    return failure ? null : (
      <QuietPanel icon={FolderOpen}>
        {isLoading ? "Loading local files…" : "This folder is empty."}
      </QuietPanel>
    );
  return (
    <div className="entries">
      <table>
        <thead>
          <tr>
            <th scope="col">Name</th>
            <th scope="col">Size</th>
            <th scope="col">Actions</th>
          </tr>
        </thead>
        <tbody>
          {page.items.map((row) => {
            const isReady = !isLoading && !failure;
            return (
              <tr key={row.id}>
                <td>
                  <button
                    type="button"
                    className="quiet entry-name"
                    title={row.name}
                    data-once
                    disabled={!isReady || !row.supported}
                    onClick={() => onOpen(row)}
                  >
                    <EntryIcon {...row} />
                    <span>{row.name}</span>
                  </button>
                  {row.reason && <small>{row.reason}</small>}
                </td>
                <td>{sizeOf(row)}</td>
                <td>
                  <IconButton
                    label={`Actions for ${row.name}`}
                    icon={Ellipsis}
                    disabled={!isReady || !row.supported}
                    onClick={() => onMenu(row)}
                  />
                </td>
              </tr>
            );
          })}
        </tbody>
      </table>
    </div>
  );
}

type PanelDialogProps = {
  dialog: OpenDialog;
  folder: string;
  /** Puts another dialog in place of this one, or none. */
  onOpen: (dialog: OpenDialog) => void;
  onDone: (notice: string) => void;
};

function PanelDialog({ dialog, folder, onOpen, onDone }: PanelDialogProps) {
  const close = () => onOpen(null);
  if (dialog === null) return null;
  if (dialog === "trash")
    return (
      <TrashList onRestore={(trashed) => onOpen({ kind: "restore", trashed })} onClose={close} />
    );
  if ("menuOf" in dialog) {
    const row = dialog.menuOf;
    return (
      <FileMenu
        row={row}
        onChoose={(kind) => onOpen({ kind, row })}
        onVersions={() => onOpen({ versionsOf: row })}
        onClose={close}
      />
    );
  }
  if ("versionsOf" in dialog) {
    const row = dialog.versionsOf;
    const copy = (version: string) => onOpen({ kind: "copy", row, version });
    return <VersionList row={row} onCopy={copy} onClose={close} />;
  }
  return <FileActionDialog {...dialog} folder={folder} onDone={onDone} onClose={close} />;
}

function sizeOf({ supported, directory, size }: WorkspaceEntry): string {
  if (!supported) return "Unavailable";
  return directory ? "Folder" : sizeText(size);
}

function positionText({ page, isLoading }: Listing): string {
  const { offset, items, total } = page;
  if (isLoading) return "Loading…";
  if (total === 0) return "0 entries";
  const all = total.toLocaleString(numberLanguage);
  return `${offset + 1}–${offset + items.length} of ${all} entries`;
}
