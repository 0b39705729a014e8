// The playlists of this computer: the queue is kept as one, and comes from one.

import { ListMusic } from "lucide-react";
import { useState, useSyncExternalStore } from "react";
import { useDialogWork } from "../../editors/dialogs/dialog-work";
import { FormDialog } from "../../editors/dialogs/form-dialog";
import { Modal } from "../../editors/dialogs/modal";
import type { Player } from "./player";

type DialogProps = { player: Player; onClose: () => void };

export function SavePlaylistDialog({ player, onClose }: DialogProps) {
  const [name, setName] = useState("");
  return (
    <FormDialog
      title="Save local playlist"
      action="Save playlist"
      incomplete={!name.trim()}
      onApply={() => player.savePlaylist(name)}
      onClose={onClose}
    >
      <p>
        The playlist remembers these files on this computer. Playback starts when you choose Play.
      </p>
      <label>
        Playlist name
        <input maxLength={80} value={name} onChange={({ target }) => setName(target.value)} />
      </label>
    </FormDialog>
  );
}

export function LoadPlaylistDialog({ player, onClose }: DialogProps) {
  const { playlists } = useSyncExternalStore(player.subscribe, () => player.state.saved);
  const work = useDialogWork();

  async function load(id: string) {
    if (await work.run(() => player.loadPlaylist(id))) onClose();
  }

  return (
    <Modal title="Saved local playlists" onClose={onClose} shown={work.refusal}>
      <p>
        Load a queue from this computer. Files that have moved or changed must be selected again.
      </p>
      {work.refusal && (
        <p className="field-error" role="alert">
          {work.refusal}
        </p>
      )}
      {playlists.length === 0 && <p>Add files to a queue, then choose Save playlist.</p>}
      <ul className="saved-playlists">
        {playlists.map(({ id, name, count = 0 }) => (
          <li key={id}>
            <button type="button" disabled={work.isBusy} onClick={() => void load(id)}>
              <ListMusic size={18} aria-hidden="true" />
              <span>
                <strong>{name}</strong>
                <small>
                  {count} {count === 1 ? "file" : "files"}
                </small>
              </span>
              Load
            </button>
          </li>
        ))}
      </ul>
    </Modal>
  );
}
