// The items of one kind as the main process has them, asked for again every few seconds:
// other computers change them, too.

import { useCallback, useEffect, useRef, useState } from "react";
import type { OrganizerKind, OrganizerView } from "../../../core/model/organizer";
import { sameValue } from "../../../core/model/same-value";
import { failureMessage } from "../../failure-message";
import { useToldFailure } from "../../look/window-notice";
import { zezavavRequest } from "../../zezavav-request";

const reloadsEvery = 5_000; // ms

export function useOrganizerView(kind: OrganizerKind, report: (message: string) => void) {
  const [view, setView] = useState<OrganizerView>();
  const [failure, setFailure] = useState("");
  const asked = useRef(0);
  const answered = useRef(0);

  const reload = useCallback(async () => {
    const number = (asked.current += 1);
    // A late answer doesn't replace a newer one.
    const isNews = () => number > answered.current && !!(answered.current = number);
    try {
      const news = await zezavavRequest("organizerView", { kind });
      if (!isNews()) return;
      setFailure("");
      setView((shown) => (shown && isSameView(shown, news) ? shown : news));
    } catch (failure) {
      if (isNews()) setFailure(failureMessage(failure));
    }
  }, [kind]);

  useToldFailure(failure, report);

  useEffect(() => {
    void reload();
    const timer = setInterval(() => void reload(), reloadsEvery);
    return () => {
      clearInterval(timer);
      answered.current = asked.current;
    };
  }, [reload]);

  return { view, failure, reload };
}

/** Unchanged items come as the same list. When the server was last asked isn't shown. */
function isSameView(one: OrganizerView, other: OrganizerView): boolean {
  const shown = (view: OrganizerView) => ({ ...view, items: null, updated: null });
  return one.items === other.items && sameValue(shown(one), shown(other));
}
