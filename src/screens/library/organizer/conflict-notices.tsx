// Changes of the user's that the server didn't take, or that an earlier pairing left unsent. He
// decides what becomes of each.

import { useState } from "react";
import type {
  ConflictChoice,
  OrganizerConflict,
  OrganizerKind,
} from "../../../core/model/organizer";
import { FormDialog } from "../../editors/dialogs/form-dialog";
import { labelOf, organizerKinds } from "./organizer-items";

type ConflictNoticesProps = {
  kind: OrganizerKind;
  conflicts: readonly OrganizerConflict[];
  isBusy: boolean;
  /** Opens the user's version, for another try. */
  onEdit: (conflict: OrganizerConflict) => void;
  onResolve: (conflicts: readonly OrganizerConflict[], choice: ConflictChoice) => void;
};

type WayOut = { choice: ConflictChoice; label: string; ofMany: string };

const send: WayOut = { choice: "send", label: "Send it", ofMany: "Send all" };
const copy: WayOut = {
  choice: "copy",
  label: "Keep a separate copy",
  ofMany: "Keep separate copies",
};
const keep: WayOut = { choice: "copy", label: "Keep it", ofMany: "Keep all" };
const take: WayOut = {
  choice: "server",
  label: "Use server version",
  ofMany: "Use server versions",
};
const drop: WayOut = { choice: "server", label: "Delete", ofMany: "Delete all" };

/** What many have in common is decided in one notice. */
export function ConflictNotices({ conflicts, ...props }: ConflictNoticesProps) {
  const alike = new Map<string, OrganizerConflict[]>();
  for (const conflict of conflicts) {
    const { reason, waysOut } = decisionAbout(conflict);
    const name = JSON.stringify([reason, waysOut]);
    alike.set(name, [...(alike.get(name) ?? []), conflict]);
  }
  return [...alike].map(([name, group]) =>
    group.length > 1 ? (
      <ManyConflicts key={name} conflicts={group} {...props} />
    ) : (
      <ConflictNotice key={name} conflict={group[0]!} {...props} />
    ),
  );
}

function ManyConflicts({ conflicts, ...props }: ConflictNoticesProps) {
  const { isBusy, kind, onResolve } = props;
  const [isOpen, setOpen] = useState(false);
  const [isDeleting, setDeleting] = useState(false);
  const { reason, waysOut } = decisionAbout(conflicts[0]!);
  const count = `${conflicts.length} ${organizerKinds[kind].one}s`;
  return (
    <section className="notice conflict" aria-label={reason}>
      <div className="message">
        <strong>
          {reason}: {count}
        </strong>
        <p>Decide about all of them at once, or about each.</p>
      </div>
      {waysOut.map((way) => (
        <button
          key={way.ofMany}
          type="button"
          disabled={isBusy}
          onClick={() => (way === drop ? setDeleting(true) : onResolve(conflicts, way.choice))}
        >
          {way.ofMany}
        </button>
      ))}
      <details onToggle={({ currentTarget }) => setOpen(currentTarget.open)}>
        <summary>Show each</summary>
        {isOpen &&
          conflicts.map((conflict) => (
            <ConflictNotice key={conflict.operationId} conflict={conflict} {...props} />
          ))}
      </details>
      {isDeleting && (
        <FormDialog
          title={`Delete ${count}?`}
          action="Delete"
          onApply={() => onResolve(conflicts, drop.choice)}
          onClose={() => setDeleting(false)}
        >
          <p>Your server doesn’t have them, so they can’t come back from there.</p>
        </FormDialog>
      )}
    </section>
  );
}

type LocalItemsNoticeProps = {
  kind: OrganizerKind;
  /** How many items no account has. */
  count: number;
  isBusy: boolean;
  onSend: () => void;
};

export function LocalItemsNotice({ kind, count, isBusy, onSend }: LocalItemsNoticeProps) {
  const reason = "Only in your Tamwick folder";
  return (
    <section className="notice calm conflict" aria-label={reason}>
      <div className="message">
        <strong>
          {reason}: {count} {organizerKinds[kind].one}
          {count > 1 && "s"}
        </strong>
        <p>
          Send {count > 1 ? "them" : "it"} to your server to have all in one place. Computers that
          share only your files no longer show {count > 1 ? "them" : "it"} then.
        </p>
      </div>
      <button type="button" disabled={isBusy} onClick={onSend}>
        {count > 1 ? send.ofMany : send.label}
      </button>
    </section>
  );
}

type ConflictNoticeProps = Omit<ConflictNoticesProps, "conflicts" | "kind"> & {
  conflict: OrganizerConflict;
};

function ConflictNotice({ conflict, isBusy, onEdit, onResolve }: ConflictNoticeProps) {
  const { cause, error, value } = conflict;
  const { reason, advice, canCorrect, waysOut } = decisionAbout(conflict);
  return (
    <section className="notice conflict" aria-label="Conflict">
      <div className="message">
        <strong>
          {reason}: {labelOf(value)}
        </strong>
        {cause === "refused" && <p>{error}</p>}
        <p>{advice}</p>
      </div>
      {canCorrect && (
        <button type="button" disabled={isBusy} onClick={() => onEdit(conflict)}>
          Correct it
        </button>
      )}
      {waysOut.map(({ choice, label }) => (
        <button
          key={label}
          type="button"
          disabled={isBusy}
          onClick={() => onResolve([conflict], choice)}
        >
          {label}
        </button>
      ))}
    </section>
  );
}

type Decision = { reason: string; advice: string; canCorrect: boolean; waysOut: WayOut[] };

function decisionAbout({ action, cause, error, value }: OrganizerConflict): Decision {
  const isDeletion = action === "delete";
  const isOnServer = isDeletion || value.updated_at !== undefined;
  const canCorrect = cause === "refused" && !isDeletion;
  const last = isOnServer ? take : drop;
  if (cause === "held") {
    const reason = isOnServer ? "Not sent yet" : "Not on your server";
    return {
      reason: isDeletion ? "Deletion not sent yet" : reason,
      advice: error,
      canCorrect,
      waysOut: [send, last],
    };
  }
  const reason = cause === "refused" ? "Not accepted by your server" : "Changed on another device";
  if (isDeletion)
    return {
      reason,
      advice: "You deleted it here. Get the server version back, and delete it again if you like.",
      canCorrect,
      waysOut: [last],
    };
  if (!isOnServer)
    return canCorrect
      ? {
          reason,
          advice: "It is preserved on this computer. Correct it, or delete it.",
          canCorrect,
          waysOut: [last], // a copy would be refused for the same reason
        }
      : {
          reason: "Deleted on another device",
          advice: "Your edit is preserved. Keep it as a new item, or delete it, too.",
          canCorrect,
          waysOut: [keep, last],
        };
  const choose = canCorrect ? "Correct it, choose" : "Choose";
  return {
    reason,
    advice: `Your edit is preserved. ${choose} the server version, or keep your edit as a separate new item.`,
    canCorrect,
    waysOut: [copy, last],
  };
}
