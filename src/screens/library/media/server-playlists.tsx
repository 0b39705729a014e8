// The playlists on the user's server: a new one, and which of them hold a title.

import { useState } from "react";
import type {
  MediaKind,
  MediaRow,
  PlaylistEntry,
  PlaylistMembership,
} from "../../../core/model/media";
import { attempt } from "../../attempt";
import { FormDialog } from "../../editors/dialogs/form-dialog";
import { Modal } from "../../editors/dialogs/modal";
import { zezavavRequest } from "../../zezavav-request";

type NewPlaylistProps = {
  kind: MediaKind;
  /** Gets all playlists, and the id of the new one. */
  onCreated: (playlists: PlaylistEntry[], id: string) => void;
  onClose: () => void;
};

export function NewPlaylistDialog({ kind, onCreated, onClose }: NewPlaylistProps) {
  const [name, setName] = useState("");

  async function create() {
    const created = (await zezavavRequest("serverPlaylistCreate", { kind, name })) as
      { id?: string } | undefined;
    onCreated(await zezavavRequest("serverMediaPlaylists", { kind }), created?.id ?? "");
  }

  return (
    <FormDialog
      title="New server playlist"
      action="Create playlist"
      incomplete={!name.trim()}
      onApply={create}
      onClose={onClose}
    >
      <label>
        Playlist name
        <input maxLength={80} value={name} onChange={({ target }) => setName(target.value)} />
      </label>
    </FormDialog>
  );
}

export type ChosenItem = {
  row: MediaRow;
  /** All episodes of its series are meant. */
  wholeShow: boolean;
  playlists: PlaylistMembership[];
};

/** Which playlists hold it. */
export function membership({ row, wholeShow }: Omit<ChosenItem, "playlists">) {
  return zezavavRequest("serverPlaylistMembership", { kind: row.kind, id: row.id, wholeShow });
}

type MembershipProps = {
  item: ChosenItem;
  report: (message: string) => void;
  onClose: () => void;
};

export function MembershipDialog({ item, report, onClose }: MembershipProps) {
  const { row, wholeShow } = item;
  const [playlists, setPlaylists] = useState(item.playlists);
  const [isBusy, setIsBusy] = useState(false);
  const what = wholeShow ? "show" : row.kind === "music" ? "song" : "video";

  async function change(playlist: string, included: boolean) {
    setIsBusy(true);
    await attempt(report, async () => {
      const { id, kind } = row;
      await zezavavRequest("serverPlaylistSet", { kind, id, wholeShow, playlist, included });
      setPlaylists(await membership(item));
    });
    setIsBusy(false);
  }

  return (
    <Modal title="Add to server playlists" onClose={onClose}>
      <h3>{(wholeShow && row.show) || row.name}</h3>
      <p>Choose the playlists for this {what}. Removing it keeps your watch progress.</p>
      {playlists.length === 0 && <p>Create a server playlist first.</p>}
      <div className="zezavav-form field-checks">
        {playlists.map(({ id, name, included }) => (
          <label key={id}>
            <input
              type="checkbox"
              checked={included}
              disabled={isBusy}
              onChange={() => void change(id, !included)}
            />
            {name}
          </label>
        ))}
      </div>
      <div className="dialog-actions">
        <button type="button" className="primary" onClick={onClose}>
          Done
        </button>
      </div>
    </Modal>
  );
}
