// The connection to the user's own server: what it does now, its settings, and
// pairing. The editors never depend on it.

import { Folder, RefreshCw, Wifi } from "lucide-react";
import { useContext, useEffect, useRef, useState } from "react";
import type { ConnectionSettings } from "../../../../core/model/connection-view";
import type { ZezavavStatus } from "../../../../core/model/zezavav-status";
import { WindowReport } from "../../../look/window-notice";
import { zezavavRequest } from "../../../zezavav-request";
import "./connection-dialog.css";
import { useDialogWork } from "../../dialogs/dialog-work";
import { CloseButton, Modal } from "../../dialogs/modal";
import { FolderMoveRecovery } from "./folder-move-recovery";
import { PairingAccessNotice } from "./pairing-access-notice";
import { SyncFolderChoices } from "./sync-folder-choices";
import { SyncReport } from "./sync-report";

type ConnectionDialogProps = {
  state: ZezavavStatus;
  /** Asks for the status anew. */
  onChange: () => Promise<void>;
  onClose: () => void;
};

export function ConnectionDialog({ state, onChange, onClose }: ConnectionDialogProps) {
  const { connection, workspace } = state;
  // Taken once: what the user typed outlives later news of the connection.
  const [draft, setDraft] = useState(connection);
  const [code, setCode] = useState("");
  const { isBusy, refusal, run } = useDialogWork();
  const report = useContext(WindowReport);

  const status = useRef<HTMLParagraphElement>(null);
  const alert = useRef<HTMLParagraphElement>(null);
  useEffect(() => void alert.current?.scrollIntoView({ block: "nearest" }), [refusal]);

  function edit(changes: Partial<ConnectionSettings>) {
    setDraft((draft) => ({ ...draft, ...changes }));
  }

  const act = (work: () => Promise<unknown>) =>
    void run(async () => {
      report(""); // what was told of the connection as it was
      try {
        await work();
      } finally {
        await onChange(); // a refused pairing, too, begins the connection anew
      }
    });

  const save = () => zezavavRequest("connectionSave", draft);

  async function pair() {
    await save();
    await zezavavRequest("pair", { code });
    setCode("");
    status.current?.scrollIntoView({ block: "nearest" }); // it tells that this has worked
  }

  return (
    <Modal title="Connection & offline sync" onClose={onClose}>
      <p className="connection-status" role="status" ref={status}>
        <Wifi size={18} aria-hidden="true" /> {connection.status.message}
      </p>
      <SyncReport {...connection.status} />
      <PairingAccessNotice connection={connection} />
      <p>
        The editors work without a connection. Pair your Tamwick server to sync the Tamwick folder
        and open your permitted Mail, Photos, Music and Video libraries.
      </p>
      <form
        className="zezavav-form"
        onSubmit={(event) => {
          event.preventDefault();
          if (!isBusy) act(save);
        }}
      >
        <label>
          Trusted HTTPS server address
          <input
            placeholder="https://home.example.org"
            spellCheck={false}
            value={draft.origin}
            onChange={(event) => edit({ origin: event.target.value })}
          />
        </label>
        <label>
          Server’s home-network IPv4 address
          <input
            placeholder="192.168.1.244"
            value={draft.localAddress}
            onChange={(event) => edit({ localAddress: event.target.value })}
          />
        </label>
        <label>
          Automatic sync
          <select
            value={draft.networkPolicy}
            onChange={(event) =>
              edit({ networkPolicy: event.target.value as ConnectionSettings["networkPolicy"] })
            }
          >
            <option value="home">Home network only (default)</option>
            <option value="any">Any network</option>
          </select>
        </label>
        <label>
          Server workspace folder
          <input
            value={draft.remoteFolder}
            onChange={(event) => edit({ remoteFolder: event.target.value })}
          />
        </label>
        <FolderMoveRecovery
          value={connection.pendingMove}
          disabled={isBusy}
          onRestore={(selections) => edit({ selections })}
        />
        <SyncFolderChoices
          value={draft.selections}
          disabled={isBusy}
          onChange={(selections) => edit({ selections })}
        />
        <p className="connection-folder">
          <Folder size={18} aria-hidden="true" /> {workspace}
        </p>
        <button type="submit" disabled={isBusy}>
          Save connection settings
        </button>
      </form>
      <PairingForm
        code={code}
        isSyncOnly={connection.paired && !connection.libraryAccess}
        isBusy={isBusy}
        onChange={setCode}
        onPair={() => act(pair)}
      />
      {refusal && (
        <p className="field-error" role="alert" ref={alert}>
          {refusal}
        </p>
      )}
      <div className="dialog-actions">
        <button
          type="button"
          disabled={isBusy || !(connection.paired || connection.status.state === "locked")}
          onClick={() => act(() => zezavavRequest("disconnect"))}
        >
          Remove local pairing
        </button>
        <button
          type="button"
          disabled={isBusy || !connection.paired}
          onClick={() => act(() => zezavavRequest("sync"))}
        >
          <RefreshCw size={16} aria-hidden="true" /> Sync now
        </button>
        <CloseButton className="primary">Done</CloseButton>
      </div>
    </Modal>
  );
}

type PairingFormProps = {
  code: string;
  /** Paired for file sync alone, without the libraries. */
  isSyncOnly: boolean;
  isBusy: boolean;
  onChange: (code: string) => void;
  onPair: () => void;
};

function PairingForm(props: PairingFormProps) {
  const { code, isSyncOnly, isBusy, onChange, onPair } = props;
  return (
    <form
      className="zezavav-form pairing"
      onSubmit={(event) => {
        event.preventDefault();
        if (!isBusy && code.trim()) onPair();
      }}
    >
      <h3>Pair this computer</h3>
      {isSyncOnly && (
        <p>
          File sync is connected. Generate a new Tamwick Zezavav code to also enable server
          libraries.
        </p>
      )}
      <p>
        In your server’s Settings, generate a <b>Tamwick Zezavav</b> pairing code, then enter it
        here. Codes expire after ten minutes.
      </p>
      <label>
        One-use pairing code
        <input
          type="password"
          autoComplete="off"
          value={code}
          onChange={(event) => onChange(event.target.value)}
        />
      </label>
      <button type="submit" className="primary" disabled={isBusy || !code.trim()}>
        Pair and enable sync
      </button>
    </form>
  );
}
