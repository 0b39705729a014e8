// Changes of the user's that the server didn't take. He decides what becomes of each.

import type { OrganizerConflict } from "../../../core/model/organizer";
import { labelOf } from "./organizer-items";

type ConflictNoticesProps = {
  conflicts: readonly OrganizerConflict[];
  isBusy: boolean;
  onResolve: (conflict: OrganizerConflict, choice: "server" | "copy") => void;
};

export function ConflictNotices({ conflicts, isBusy, onResolve }: ConflictNoticesProps) {
  return conflicts.map((conflict) => (
    <section key={conflict.operationId} className="notice conflict" aria-label="Conflict">
      <div className="message">
        <strong>
          {conflict.isRefused ? "Not accepted by your server: " : "Changed on another device: "}
          {labelOf(conflict.value)}
        </strong>
        {conflict.isRefused && <p>{conflict.error}</p>}
        <p>
          Your edit is preserved. Choose the server version, or keep your edit as a separate new
          item.
        </p>
      </div>
      <button type="button" disabled={isBusy} onClick={() => onResolve(conflict, "copy")}>
        Keep a separate copy
      </button>
      <button type="button" disabled={isBusy} onClick={() => onResolve(conflict, "server")}>
        Use server version
      </button>
    </section>
  ));
}
