// Where the keyboard goes when the row that had it is gone: the folder was opened, the file
// moved, or a dialog has closed over a new list.

import { useEffect, useRef, type FocusEvent, type RefObject } from "react";

/** `isSettled` is true while nothing loads and no dialog is open. */
export function useKeptPlace(panel: RefObject<HTMLElement | null>, isSettled: boolean) {
  const place = useRef<{ element: HTMLElement; row: number } | null>(null);

  useEffect(() => {
    const isLost = document.activeElement === document.body;
    if (!isSettled || !isLost || !place.current || !panel.current) return;
    const { element, row } = place.current;
    const names = panel.current.querySelectorAll<HTMLElement>(".entry-name:enabled");
    const candidates = [
      element,
      names[Math.min(row, names.length - 1)],
      ...buttonsIn(panel.current),
    ];
    candidates.find((each) => each?.isConnected && !each.matches(":disabled"))?.focus();
  }, [panel, isSettled]);

  return {
    /** Goes on at the top of the next list. */
    beginAnew: () => {
      if (place.current) place.current = { ...place.current, row: 0 };
    },
    onFocus: ({ target, currentTarget }: FocusEvent<HTMLElement>) => {
      // Dialogs are drawn elsewhere, but tell of their focus here, too.
      if (!currentTarget.contains(target)) return;
      const row = target.closest("tr")?.rowIndex ?? 1;
      place.current = { element: target as HTMLElement, row: row - 1 };
    },
  };
}

function buttonsIn(panel: HTMLElement) {
  return panel.querySelectorAll<HTMLElement>("button");
}
