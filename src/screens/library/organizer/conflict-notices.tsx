// Changes of the user's to items that another device has changed, too. He decides about each.

import type { ConflictChoice, OrganizerConflict } from "../../../core/model/organizer";
import { labelOf } from "./organizer-items";

type ConflictNoticesProps = {
  conflicts: readonly OrganizerConflict[];
  isBusy: boolean;
  onResolve: (operationId: string, choice: ConflictChoice) => void;
};

export function ConflictNotices({ conflicts, isBusy, onResolve }: ConflictNoticesProps) {
  return conflicts.map(({ operationId, value }) => (
    <section key={operationId} className="notice conflict" aria-label="Conflict">
      <div className="message">
        <strong>Changed on another device: {labelOf(value)}</strong>
        <p>
          Your edit is preserved. Choose the server version, or keep your edit as a separate new
          item.
        </p>
      </div>
      <button type="button" disabled={isBusy} onClick={() => onResolve(operationId, "copy")}>
        Keep a separate copy
      </button>
      <button type="button" disabled={isBusy} onClick={() => onResolve(operationId, "server")}>
        Use server version
      </button>
    </section>
  ));
}
