// Changes of the user's that the server didn't take. He decides what becomes of each.

import type { OrganizerConflict } from "../../../core/model/organizer";
import { labelOf } from "./organizer-items";

type ConflictNoticesProps = {
  conflicts: readonly OrganizerConflict[];
  isBusy: boolean;
  /** Opens the user's version, for another try. */
  onEdit: (conflict: OrganizerConflict) => void;
  onResolve: (conflict: OrganizerConflict, choice: "server" | "copy") => void;
};

export function ConflictNotices({ conflicts, ...props }: ConflictNoticesProps) {
  return conflicts.map((conflict) => (
    <ConflictNotice key={conflict.operationId} conflict={conflict} {...props} />
  ));
}

const ofConflict =
  "Your edit is preserved. Choose the server version, or keep your edit as a separate new item.";
const ofRefused =
  "Your edit is preserved. Correct it, choose the server version, or keep your edit as a separate new item.";
const ofNew = "It is preserved on this computer. Correct it, or delete it.";

type ConflictNoticeProps = Omit<ConflictNoticesProps, "conflicts"> & {
  conflict: OrganizerConflict;
};

function ConflictNotice({ conflict, isBusy, onEdit, onResolve }: ConflictNoticeProps) {
  const { action, error, isRefused, value } = conflict;
  const canCorrect = isRefused && action === "save";
  // The server has no version of it, and would refuse its copy for the same reason.
  const isNew = canCorrect && !value.updated_at;
  return (
    <section className="notice conflict" aria-label="Conflict">
      <div className="message">
        <strong>
          {isRefused ? "Not accepted by your server: " : "Changed on another device: "}
          {labelOf(value)}
        </strong>
        {isRefused && <p>{error}</p>}
        <p>{isNew ? ofNew : canCorrect ? ofRefused : ofConflict}</p>
      </div>
      {canCorrect && (
        <button type="button" disabled={isBusy} onClick={() => onEdit(conflict)}>
          Correct it
        </button>
      )}
      {!isNew && (
        <button type="button" disabled={isBusy} onClick={() => onResolve(conflict, "copy")}>
          Keep a separate copy
        </button>
      )}
      <button type="button" disabled={isBusy} onClick={() => onResolve(conflict, "server")}>
        {isNew ? "Delete" : "Use server version"}
      </button>
    </section>
  );
}
