// The way to every section, the state of sync and the settings.

import { Cloud, HardDrive, MessageSquareHeart, RefreshCw, Settings2 } from "lucide-react";
import type { ConnectionView } from "../../../../core/model/connection-view";
import { Mark } from "../../../look/mark";
import { keepKeyboard } from "../../keep-keyboard";
import { useApp, useWindowState } from "../app-context";
import { maker } from "../maker";
import { sections, type Section } from "../sections";

export function Sidebar() {
  const app = useApp();
  const shown = useWindowState((state) => state.section);
  const connection = useWindowState((state) => state.status!.connection);
  return (
    <aside className="sidebar" onMouseDown={keepKeyboard}>
      <div className="brand">
        <Mark />
        <div>
          <strong>Tamwick</strong>
          <a
            href="#website"
            aria-label={`Brought to you by ${maker.name}, ${maker.website || "web site"}`}
            onClick={(event) => {
              event.preventDefault();
              void app.ask("website");
            }}
          >
            Brought to you by <span className="wordmark">{maker.name}</span>
          </a>
        </div>
      </div>
      <nav aria-label="Tamwick applications">
        {(Object.keys(sections) as Section[]).map((section) => {
          const { label, icon: Icon } = sections[section];
          return (
            <button
              key={section}
              type="button"
              className={section === shown ? "active" : ""}
              aria-current={section === shown ? "page" : undefined}
              title={label}
              onClick={() => app.chooseSection(section)}
            >
              <Icon size={18} aria-hidden="true" />
              <span>{label}</span>
            </button>
          );
        })}
      </nav>
      <footer>
        <SyncSummary connection={connection} />
        <button
          type="button"
          title="Settings & connection"
          onClick={() => app.setDialog("connection")}
        >
          <Settings2 size={18} aria-hidden="true" />
          <span>Settings &amp; connection</span>
        </button>
        <button type="button" title="Tip / feedback" onClick={() => app.setDialog("feedback")}>
          <MessageSquareHeart size={18} aria-hidden="true" />
          <span>Tip / feedback</span>
        </button>
      </footer>
    </aside>
  );
}

function SyncSummary({ connection }: { connection: ConnectionView }) {
  const { paired, networkPolicy, status } = connection;
  const isSyncing = status.state === "syncing";
  const Icon = isSyncing ? RefreshCw : paired ? Cloud : HardDrive;
  return (
    <div className="sync-summary" title={status.message}>
      <Icon size={18} aria-hidden="true" />
      <div>
        <span>{isSyncing ? "Syncing" : paired ? "Tamwick sync" : "Local workspace"}</span>
        <small>{networkPolicy === "home" ? "Home network only" : "Any network"}</small>
      </div>
    </div>
  );
}
