import { Copy, FolderInput, History, PencilLine, Trash2 } from "lucide-react";
import type { WorkspaceEntry } from "../../../core/model/workspace-files";
import { Modal } from "../../editors/dialogs/modal";
import { fileActions, type FileAction } from "./file-actions";

const choices = [
  ["rename", PencilLine],
  ["copy", Copy],
  ["move", FolderInput],
  ["trash", Trash2],
] as const;

type FileMenuProps = {
  row: WorkspaceEntry;
  onChoose: (kind: FileAction) => void;
  onVersions: () => void;
  onClose: () => void;
};

export function FileMenu({ row, onChoose, onVersions, onClose }: FileMenuProps) {
  return (
    <Modal title="File actions" onClose={onClose}>
      <p className="entry-path">{row.name}</p>
      <div className="file-menu">
        {choices.map(([kind, Icon]) => (
          <button
            key={kind}
            type="button"
            className="quiet"
            disabled={kind !== "copy" && row.managed}
            onClick={() => onChoose(kind)}
          >
            <Icon size={18} aria-hidden="true" />
            {fileActions[kind].title}
          </button>
        ))}
        {!row.directory && (
          <button type="button" className="quiet" onClick={onVersions}>
            <History size={18} aria-hidden="true" />
            Earlier versions
          </button>
        )}
      </div>
      {row.managed && (
        <p className="field-hint">
          Tamwick library folders stay in place. Their contents can be managed individually.
        </p>
      )}
    </Modal>
  );
}
