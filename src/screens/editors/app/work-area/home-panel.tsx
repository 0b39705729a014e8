// What the documents and spreadsheets sections show while no file is in front:
// ways to begin, unsaved work to recover, and the user's folder.

import {
  FileText,
  Folder,
  FolderOpen,
  NotepadText,
  RotateCcw,
  Sheet,
  type LucideIcon,
} from "lucide-react";
import { strangersLine } from "../../../../core/model/text/strangers-text";
import { dateAndTime } from "../../../date-and-time";
import { LazyList } from "../../lazy-list";
import { useApp, useWindowState } from "../app-context";
import "./home-panel.css";

const blankFiles = {
  document: { icon: FileText, title: "Blank document", text: "Pages, tables and rich text" },
  workbook: {
    icon: Sheet,
    title: "Blank spreadsheet",
    text: "Formulas, multiple sheets and formatting",
  },
};

export function HomePanel() {
  const app = useApp();
  const isForSpreadsheets = useWindowState((state) => state.section === "spreadsheets");
  const workspace = useWindowState((state) => state.status!.workspace);
  const kind = isForSpreadsheets ? "workbook" : "document";
  return (
    <div className="page home">
      <header>
        <p className="overline">YOUR WORKSPACE</p>
        <h2>
          {isForSpreadsheets
            ? "Make room for your next idea."
            : "Your work, ready wherever you are."}
        </h2>
        <p>
          Create and save files on this computer. Your Tamwick folder syncs when your chosen network
          is available.
        </p>
      </header>
      <div className="cards">
        <Card kind={kind} {...blankFiles[kind]} onClick={() => app.createFile(kind)} />
        <Card
          kind="text"
          icon={NotepadText}
          title="Plain text"
          text="A simple UTF-8 TXT file"
          onClick={() => app.createFile("text")}
        />
        <Card
          kind="open"
          icon={FolderOpen}
          title="Open a file"
          text="DOCX, XLSX, templates, CSV or text"
          onClick={() => app.openFile()}
        />
      </div>
      <Recovery />
      <div className="workspace-line">
        <Folder size={18} aria-hidden="true" />
        <div>
          <strong>Tamwick folder</strong>
          <span title={workspace}>{workspace}</span>
        </div>
        <button type="button" onClick={() => app.chooseSection("files")}>
          Browse files
        </button>
      </div>
    </div>
  );
}

type CardProps = {
  kind: string;
  icon: LucideIcon;
  title: string;
  text: string;
  onClick: () => unknown;
};

function Card({ kind, icon: Icon, title, text, onClick }: CardProps) {
  return (
    <button type="button" className={`card start ${kind}`} data-once onClick={() => void onClick()}>
      <span className="cover">
        <Icon size={22} aria-hidden="true" />
      </span>
      <strong>{title}</strong>
      <span>{text}</span>
    </button>
  );
}

function Recovery() {
  const app = useApp();
  const recovery = useWindowState((state) => state.status!.recovery);
  if (recovery.length === 0) return null;
  return (
    <section className="recovery">
      <h3>Recover unsaved work</h3>
      <div className="drafts" role="list">
        <LazyList items={recovery} usualHeight={45}>
          {({ id, name, updated }) => (
            <div key={id} role="listitem">
              <button type="button" onClick={() => void app.recover(id)}>
                <RotateCcw size={16} aria-hidden="true" />
                <span>{strangersLine(name)}</span>
                <time dateTime={new Date(updated).toISOString()}>
                  {dateAndTime.format(updated)}
                </time>
              </button>
            </div>
          )}
        </LazyList>
      </div>
    </section>
  );
}
