import { useEffect, useRef, useState } from "react";
import type { ConnectionView } from "../../../../core/model/connection-view";

/**
 * The settings while somebody edits them. What was typed outlives later news of the connection.
 * Only rules that went along with a moved folder meanwhile join the others: a save without them
 * would send to the server what they keep here.
 */
export function useConnectionDraft(connection: ConnectionView) {
  const [draft, setDraft] = useState(connection);
  const known = useRef(connection.selections);
  const { selections } = connection;
  useEffect(() => {
    const isIn = (rules: typeof selections) => (path: string) =>
      rules.some((rule) => rule.path === path);
    const isKnown = isIn(known.current);
    const added = selections.filter(({ path }) => !isKnown(path));
    known.current = selections;
    if (added.length === 0) return;
    setDraft((draft) => {
      const isThere = isIn(draft.selections);
      const missing = added.filter(({ path }) => !isThere(path));
      return missing.length > 0
        ? { ...draft, selections: [...draft.selections, ...missing] }
        : draft;
    });
  }, [selections]);
  return [draft, setDraft] as const;
}
