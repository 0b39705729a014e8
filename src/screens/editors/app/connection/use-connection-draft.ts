import { useEffect, useRef, useState } from "react";
import type { ConnectionView, SyncRule } from "../../../../core/model/connection-view";

/**
 * The settings while somebody edits them. What was typed outlives later news of the connection.
 * Only what became of rules meanwhile shows: a save without one that went along with a moved folder
 * would send to the server what it keeps here.
 */
export function useConnectionDraft(connection: ConnectionView) {
  const [draft, setDraft] = useState(connection);
  const known = useRef(connection.selections);
  const { selections } = connection;
  useEffect(() => {
    const [before, now] = [known.current, selections].map(pathsOf);
    known.current = selections;
    const added = selections.filter(({ path }) => !before!.has(path));
    const isGone = (path: string) => before!.has(path) && !now!.has(path);
    if (added.length === 0 && ![...before!].some(isGone)) return;
    setDraft((draft) => {
      const there = pathsOf(draft.selections);
      const kept = draft.selections.filter(({ path }) => !isGone(path));
      return {
        ...draft,
        selections: [...kept, ...added.filter(({ path }) => !there.has(path))],
      };
    });
  }, [selections]);
  return [draft, setDraft] as const;
}

function pathsOf(rules: readonly SyncRule[]): ReadonlySet<string> {
  return new Set(rules.map((rule) => rule.path));
}
