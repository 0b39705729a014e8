// Asks for what one action with a file or folder still needs, and does it.

import { useEffect, useState } from "react";
import { inWrittenOrder } from "../../../core/model/text/strangers-text";
import type { TrashEntry, WorkspaceEntry } from "../../../core/model/workspace-files";
import { decoratedWorkspaceName } from "../../../core/model/workspace-path";
import { FormDialog } from "../../editors/dialogs/form-dialog";
import { TextField } from "../../editors/dialogs/form-fields";
import { zezavavRequest } from "../../zezavav-request";
import { fileActions, type FileAction } from "./file-actions";

const longestName = 200; // in UTF-16 units

export type ChosenAction = {
  kind: FileAction;
  /** What it is done with, for all but new folders and items of the Trash. */
  row?: WorkspaceEntry;
  /** The item to restore. */
  trashed?: TrashEntry;
  /** The id of an earlier version of the row, to copy that one. */
  version?: string;
};

type FileActionDialogProps = ChosenAction & {
  /** The folder that the window shows. */
  folder: string;
  onDone: (notice: string) => void;
  onClose: () => void;
};

export function FileActionDialog(props: FileActionDialogProps) {
  const { kind, row, trashed, version, folder: shownFolder, onDone, onClose } = props;
  const { title, done } = fileActions[kind];
  const [name, setName] = useState(() => proposedName(props));
  const [folder, setFolder] = useState(shownFolder);

  // Typing gives a file another name. What kind it is stays.
  const [stem] = useState(() => stemLength(name, (row ?? trashed)?.directory));
  useEffect(() => {
    const field = document.activeElement;
    if (field instanceof HTMLInputElement) field.setSelectionRange(0, stem);
  }, [stem]);

  async function act() {
    await zezavavRequest("workspaceAction", {
      kind,
      ...(row && { source: row.path!, selection: row.selection }),
      folder,
      name,
      ...(trashed && { trashId: trashed.id }),
      ...(version && { version }),
    });
    onDone(done);
  }

  return (
    <FormDialog
      title={title}
      action={title}
      actionWhileBusy="Working…"
      onApply={act}
      onClose={onClose}
      staysWhileBusy
    >
      {row && <p className="entry-path">{inWrittenOrder(row.path!)}</p>}
      {kind === "trash" ? (
        <p>
          The saved file or folder will remain recoverable in Tamwick Trash. Synchronization also
          reflects this removal.
        </p>
      ) : (
        <TextField
          caption="Name"
          isCode
          label="File or folder name"
          value={name}
          onChange={setName}
          required
          maxLength={longestName}
        />
      )}
      {kind !== "trash" && kind !== "rename" && (
        <div className="hinted-field">
          <TextField caption="Destination folder" value={folder} onChange={setFolder} isCode />
          <p className="field-hint">
            Use an existing folder inside Tamwick, such as Documents. Leave blank for the Tamwick
            folder.
          </p>
        </div>
      )}
      {kind === "copy" && !version && (
        <p className="field-hint">
          Copies saved file contents. Unsaved editor changes stay in their tabs.
        </p>
      )}
      {trashed?.incomplete && (
        <p className="field-hint">
          This is an incomplete copy. Verify its contents before using it.
        </p>
      )}
    </FormDialog>
  );
}

function stemLength(name: string, directory: boolean | undefined): number {
  return decoratedWorkspaceName(name, "/", directory).indexOf("/"); // no name has one
}

function proposedName({ kind, row, trashed, version }: ChosenAction): string {
  if (trashed?.incomplete)
    return decoratedWorkspaceName(trashed.name, " (incomplete copy)", trashed.directory);
  const copied = version ? " - recovered version" : " - copy";
  if (row && kind === "copy") return decoratedWorkspaceName(row.name, copied, row.directory);
  return trashed?.name ?? row?.name ?? "";
}
