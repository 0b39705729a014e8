// Where the keyboard goes when the row that had it is gone: the folder was opened, the file
// moved, or a dialog has closed over a new list.

import { useEffect, useRef, type FocusEvent, type RefObject } from "react";

/**
 * `isSettled` is true while nothing loads and no dialog is open. `main` finds the one button
 * of each row that gets the keyboard.
 */
export function useKeptPlace(
  panel: RefObject<HTMLElement | null>,
  isSettled: boolean,
  main = ".entry-name",
) {
  const place = useRef<{ element: HTMLElement; row: number } | null>(null);

  useEffect(() => {
    const { activeElement, body } = document;
    const isLost = activeElement === body || !!activeElement?.matches(":disabled");
    if (!isSettled || !isLost || !place.current || !panel.current) return;
    const { element, row } = place.current;
    const names = panel.current.querySelectorAll<HTMLElement>(`${main}:enabled`);
    const candidates = [
      element,
      names[Math.min(row, names.length - 1)],
      ...buttonsIn(panel.current),
    ];
    const next = candidates.find((each) => each?.isConnected && !each.matches(":disabled"));
    // Where it was all the time, it needs no look: the user may have been led to something else.
    next?.focus({ preventScroll: next === element });
  }, [panel, isSettled, main]);

  return {
    /** Goes on at the top of the next list. */
    beginAnew: () => {
      if (place.current) place.current = { ...place.current, row: 0 };
    },
    onFocus: ({ target, currentTarget }: FocusEvent<HTMLElement>) => {
      // Dialogs are drawn elsewhere, but tell of their focus here, too.
      if (!currentTarget.contains(target)) return;
      const entry = target.closest("tr, li, [role=listitem]");
      const row = [...currentTarget.querySelectorAll(main)].findIndex((each) =>
        entry?.contains(each),
      );
      place.current = { element: target as HTMLElement, row: Math.max(0, row) };
    },
  };
}

function buttonsIn(panel: HTMLElement) {
  return panel.querySelectorAll<HTMLElement>("button");
}
