// Changes of the user's that the server didn't take, or that an earlier pairing left unsent. He
// decides what becomes of each.

import type { ConflictChoice, OrganizerConflict } from "../../../core/model/organizer";
import { labelOf } from "./organizer-items";

type ConflictNoticesProps = {
  conflicts: readonly OrganizerConflict[];
  isBusy: boolean;
  /** Opens the user's version, for another try. */
  onEdit: (conflict: OrganizerConflict) => void;
  onResolve: (conflicts: readonly OrganizerConflict[], choice: ConflictChoice) => void;
};

export function ConflictNotices({ conflicts, ...props }: ConflictNoticesProps) {
  const { isBusy, onResolve } = props;
  const held = conflicts.filter(({ isHeld }) => isHeld);
  return (
    <>
      {held.length > 1 && (
        <section className="notice" aria-label="Not sent yet">
          <span className="message">{held.length} changes are not on your server yet.</span>
          <button type="button" disabled={isBusy} onClick={() => onResolve(held, "send")}>
            Send all
          </button>
        </section>
      )}
      {conflicts.map((conflict) => (
        <ConflictNotice key={conflict.operationId} conflict={conflict} {...props} />
      ))}
    </>
  );
}

type ConflictNoticeProps = Omit<ConflictNoticesProps, "conflicts"> & {
  conflict: OrganizerConflict;
};

function ConflictNotice({ conflict, isBusy, onEdit, onResolve }: ConflictNoticeProps) {
  const { action, error, isHeld, isRefused, value } = conflict;
  const canCorrect = isRefused && action === "save";
  // The server has no version of it, and would refuse its copy for the same reason.
  const isNew = (canCorrect || isHeld) && action === "save" && !value.updated_at;
  const { reason, advice } = wordsFor(conflict, { canCorrect, isNew });
  return (
    <section className="notice conflict" aria-label="Conflict">
      <div className="message">
        <strong>
          {reason}: {labelOf(value)}
        </strong>
        {isRefused && <p>{error}</p>}
        <p>{advice}</p>
      </div>
      {isHeld && (
        <button type="button" disabled={isBusy} onClick={() => onResolve([conflict], "send")}>
          Send it
        </button>
      )}
      {canCorrect && (
        <button type="button" disabled={isBusy} onClick={() => onEdit(conflict)}>
          Correct it
        </button>
      )}
      {!isNew && !isHeld && action === "save" && (
        <button type="button" disabled={isBusy} onClick={() => onResolve([conflict], "copy")}>
          Keep a separate copy
        </button>
      )}
      <button type="button" disabled={isBusy} onClick={() => onResolve([conflict], "server")}>
        {isNew ? "Delete" : "Use server version"}
      </button>
    </section>
  );
}

type Way = { canCorrect: boolean | undefined; isNew: boolean | undefined };

function wordsFor(conflict: OrganizerConflict, { canCorrect, isNew }: Way) {
  const { action, error, isHeld, isRefused } = conflict;
  if (isHeld)
    return {
      reason: action === "delete" ? "Deletion not sent yet" : "Not sent yet",
      advice: error,
    };
  const reason = isRefused ? "Not accepted by your server" : "Changed on another device";
  if (action === "delete")
    return {
      reason,
      advice: "You deleted it here. Get the server version back, and delete it again if you like.",
    };
  if (isNew)
    return { reason, advice: "It is preserved on this computer. Correct it, or delete it." };
  const choose = canCorrect ? "Correct it, choose" : "Choose";
  return {
    reason,
    advice: `Your edit is preserved. ${choose} the server version, or keep your edit as a separate new item.`,
  };
}
