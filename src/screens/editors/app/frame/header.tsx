// What is shown now, whether it is saved, and what can be done with it.

import {
  FolderOpen,
  History,
  LayoutTemplate,
  Maximize,
  Plus,
  Save,
  type LucideIcon,
} from "lucide-react";
import { keepKeyboard } from "../../keep-keyboard";
import { useApp, useWindowState } from "../app-context";
import type { FileSummary } from "../app-window";
import { createFile } from "../create-file";
import { sections } from "../sections";
import { useVisibleFile } from "../visible-file";

export function Header() {
  const app = useApp();
  const file = useVisibleFile();
  const section = useWindowState((state) => state.section);
  const message = useWindowState((state) => state.status!.connection.status.message);
  const startsFiles = ["documents", "spreadsheets", "files"].includes(section);
  const kind = section === "spreadsheets" ? "spreadsheet" : "document";
  return (
    <header className="window-header" onMouseDown={keepKeyboard}>
      <div className="title">
        <h1 title={file?.name}>{file?.name ?? sections[section].label}</h1>
        <p role="status">{file ? savedState(file) : message}</p>
      </div>
      <div className="actions">
        {file && (
          <>
            <Action icon={Maximize} label="Full Screen" onClick={() => app.setFullScreen(true)} />
            {!file.imported && !file.isOpening && (
              <Action
                icon={LayoutTemplate}
                label="Save as template"
                onClick={() => app.setDialog("template")}
              />
            )}
            {file.path && (
              <Action
                icon={History}
                label="Version history"
                onClick={() => app.showVersions({ id: file.id, name: file.name })}
              />
            )}
          </>
        )}
        {startsFiles && (
          <>
            <Action icon={FolderOpen} label="Open" onClick={() => app.openFile()} />
            <button
              type="button"
              className="primary"
              data-once
              onClick={() => void createFile(app)}
            >
              <Plus size={17} aria-hidden="true" />
              <span>New {kind}</span>
            </button>
          </>
        )}
        {file && (
          <button
            type="button"
            aria-label="Save current file"
            disabled={!file.editable}
            onClick={() => app.save()}
          >
            <Save size={17} aria-hidden="true" />
            <span>Save</span>
          </button>
        )}
      </div>
    </header>
  );
}

function Action(props: { icon: LucideIcon; label: string; onClick: () => unknown }) {
  const { icon: Icon, label, onClick } = props;
  return (
    <button type="button" className="quiet" title={label} onClick={() => void onClick()}>
      <Icon size={17} aria-hidden="true" />
      <span>{label}</span>
    </button>
  );
}

function savedState(file: FileSummary) {
  if (file.isOpening) return "Opening…";
  if (file.dirty) return "Unsaved changes";
  return file.path ? "Saved on this computer" : "New local file";
}
