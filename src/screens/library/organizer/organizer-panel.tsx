// The tasks, calendar and contacts sections: what there is of one kind, also without a
// connection, and what still has to reach the server.

import { CalendarX2, MapPinHouse, Plus, RefreshCw } from "lucide-react";
import { useEffect, useEffectEvent, useMemo, useRef, useState, type ComponentProps } from "react";
import type { ConflictChoice, OrganizerItem, OrganizerView } from "../../../core/model/organizer";
import type { HostedScreens } from "../../editors/app/work-area/hosted-screens";
import { attempt } from "../../attempt";
import { SearchField } from "../../look/search-field";
import { zezavavRequest } from "../../zezavav-request";
import { useKeptPlace } from "../files/keep-place";
import { CalendarDeleteDialog } from "./calendar/calendar-delete-dialog";
import { CalendarView } from "./calendar/calendar-view";
import { ConflictNotices } from "./conflict-notices";
import { DeleteItemDialog } from "./delete-item-dialog";
import { findItems, sortItems } from "./find-items";
import { assertNoForm, forgetForm, formInWork, useKeptForm } from "./form-in-work";
import { ItemList } from "./item-list";
import { OrganizerItemForm } from "./organizer-item-form";
import { changedFields, organizerItemDefaults, organizerKinds } from "./organizer-items";
import "./organizer-panel.css";
import { useOrganizerView } from "./use-organizer-view";
import { WorkSettingsDialog } from "./work-settings/work-settings-dialog";

type OrganizerPanelProps = ComponentProps<HostedScreens["OrganizerPanel"]>;

type OpenDialog =
  | { action: "edit" | "delete"; item: OrganizerItem }
  | { action: "clean up" | "work settings" }
  | null;

const noItems: readonly OrganizerItem[] = [];

export function OrganizerPanel({ kind, report, registerFlush }: OrganizerPanelProps) {
  const { view: latest, failure, reload } = useOrganizerView(kind, report);
  const [search, setSearch] = useState("");
  const [dialog, setDialog] = useState<OpenDialog>(() => {
    const kept = formInWork(kind);
    return kept ? { action: "edit", item: kept.shown } : null;
  });
  const isReady = useKeptForm(kind, ({ shown }) => setDialog({ action: "edit", item: shown }));
  const view = isReady ? latest : undefined;
  const [isSyncing, setSyncing] = useState(false);
  const panel = useRef<HTMLDivElement>(null);
  const { onFocus } = useKeptPlace(panel, !dialog && !isSyncing, ".open-item");
  const items = view?.items ?? noItems;
  const sorted = useMemo(() => sortItems(kind, items), [kind, items]);
  const found = useMemo(() => findItems(sorted, search.trim()), [sorted, search]);
  const { one } = organizerKinds[kind];
  // It stays when the panel goes: the words wait for the next one.
  useEffect(() => registerFlush(assertNoForm), [registerFlush]);
  const close = () => setDialog(null);
  const open = (item: OrganizerItem) => setDialog({ action: "edit", item });
  const askToDelete = (item: OrganizerItem) => setDialog({ action: "delete", item });

  async function sync(ask: () => Promise<unknown> = () => zezavavRequest("organizerSync")) {
    setSyncing(true);
    await attempt(report, ask);
    await reload();
    setSyncing(false);
  }

  // A new account is empty until its first sync.
  const isNew = latest && !latest.local && latest.updated === null;
  const syncNew = useEffectEvent(() => void sync());
  useEffect(() => {
    if (isNew) syncNew();
  }, [isNew]);

  const resolve = (operationId: string, choice: ConflictChoice) =>
    sync(async () => {
      await zezavavRequest("organizerResolve", { operationId, choice });
      void reload(); // the notice goes at once, even if the server takes its time
      await zezavavRequest("organizerSync");
    });

  /** Only what was changed travels, so that another computer's edit of other fields stays. */
  async function save(item: OrganizerItem, shown: OrganizerItem, account: string) {
    if (!shown.id) await zezavavRequest("organizerSave", { kind, value: item, account });
    else {
      const value = changedFields(item, shown);
      if (Object.keys(value).length === 1) return; // the id alone
      await zezavavRequest("organizerSave", { kind, value, shown, account });
    }
    forgetForm(kind); // if the application ended now, it would open again and be saved twice
    await reload(); // before the form closes, as after a deletion: a new day is another list
  }

  function openDialog() {
    // What is gone leaves the list first, so that the keyboard finds its neighbour.
    const done = async () => {
      await reload();
      close();
    };
    switch (dialog?.action) {
      case undefined:
        return null;
      case "edit": {
        const { item } = dialog;
        return (
          <OrganizerItemForm
            kind={kind}
            value={item}
            account={view?.account ?? ""}
            onClose={close}
            onSave={(edited, account) => save(edited, item, account)}
          />
        );
      }
      case "delete":
        if (kind === "calendar")
          return <CalendarDeleteDialog event={dialog.item} onClose={close} onDone={done} />;
        return <DeleteItemDialog kind={kind} item={dialog.item} onClose={close} onDone={done} />;
      case "clean up":
        return <CalendarDeleteDialog event={undefined} onClose={close} onDone={done} />;
      case "work settings":
        return <WorkSettingsDialog onClose={close} onSaved={() => void sync()} />;
    }
  }

  return (
    <div className="organizer-panel" ref={panel} onFocus={onFocus}>
      <header>
        <button
          type="button"
          className="primary"
          disabled={!view}
          onClick={() => open({ ...organizerItemDefaults[kind] })}
        >
          <Plus size={18} aria-hidden="true" />
          New {one}
        </button>
        {kind === "calendar" && (
          <>
            <button type="button" onClick={() => setDialog({ action: "work settings" })}>
              <MapPinHouse size={18} aria-hidden="true" />
              Work location & out of office
            </button>
            <button type="button" onClick={() => setDialog({ action: "clean up" })}>
              <CalendarX2 size={18} aria-hidden="true" />
              Clean up past items
            </button>
          </>
        )}
        <SearchField label={`Search ${kind}`} value={search} onChange={setSearch} />
        <button type="button" disabled={isSyncing || view?.local} onClick={() => void sync()}>
          <RefreshCw size={18} aria-hidden="true" />
          {isSyncing ? "Syncing…" : "Sync now"}
        </button>
      </header>
      <p className="organizer-status" role="status">
        {view ? statusOf(view) : failure}
      </p>
      {view && (
        <ConflictNotices
          conflicts={view.conflicts}
          isBusy={isSyncing}
          onResolve={(operationId, choice) => void resolve(operationId, choice)}
        />
      )}
      {view && kind === "calendar" && (
        <CalendarView rows={found} search={search.trim()} onEdit={open} onDelete={askToDelete} />
      )}
      {view && kind !== "calendar" && (
        <ItemList kind={kind} items={found} onOpen={open} onDelete={askToDelete} />
      )}
      {openDialog()}
    </div>
  );
}

function statusOf({ local, pending, status }: OrganizerView): string {
  if (local) return "Saved locally in your Tamwick folder. Pair a server to use its organizer.";
  if (pending > 0) return `${pending} changes saved offline, waiting to sync.`;
  return status || "Protected offline cache. Automatic sync follows your network preference.";
}
