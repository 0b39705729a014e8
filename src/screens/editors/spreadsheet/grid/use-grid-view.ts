// What of its worksheet the grid shows: followed while the user scrolls or the window
// changes its size, and moved to show a cell.

import { useCallback, useEffect, useLayoutEffect, useState, type RefObject } from "react";
import { flushSync } from "react-dom";
import { sameValue } from "../../../../core/model/same-value";
import { parseCellRef } from "../../../../formula/cell-address";
import type { OpenWorkbook } from "../open-workbook";
import { useOpenWorkbook } from "../use-workbook";
import { sheetHeight } from "./geometry/headings";
import { viewOfCell } from "./geometry/scroll-into-view";
import { sizesFor } from "./geometry/sheet-sizes";
import type { View } from "./geometry/sheet-window";
import { placeAt, scrolledPlace, type TallPlace } from "./geometry/tall-sheet";

type GridView = View & TallPlace;

/** A new grid is taken to be as large as the latest one, which spares drawing it twice. */
let usualView: GridView = { top: 0, left: 0, width: 1000, height: 600, shift: 0 };

/** `editor` has the keyboard of the grid. */
export function useGridView(
  grid: RefObject<HTMLElement | null>,
  editor: RefObject<HTMLElement | null>,
): [GridView, () => void] {
  const workbook = useOpenWorkbook();
  const [firstView] = useState(usualView);
  const [view, setView] = useState(firstView);

  /** Draws before the browser shows the new place, which would be empty. */
  const follow = useCallback(() => {
    const { scrollTop, scrollLeft, clientWidth, clientHeight } = grid.current!;
    if (clientHeight === 0) return; // in a tab that is hidden now
    const sheet = sheetHeight(sizesNow(workbook).rows);
    const size = { width: clientWidth, height: clientHeight };
    usualView = { ...usualView, ...size };
    flushSync(() =>
      setView((before) => {
        const place = scrolledPlace(before, scrollTop, { sheet, view: clientHeight });
        const next = { ...place, left: scrollLeft, ...size };
        return sameValue(before, next) ? before : next;
      }),
    );
  }, [grid, workbook]);

  useEffect(() => {
    const element = grid.current!;
    const observer = new ResizeObserver(follow);
    observer.observe(element);
    return () => observer.disconnect();
  }, [grid, follow]);

  useLayoutEffect(() => {
    const element = grid.current!;
    workbook.grid = {
      isShown: () => element.checkVisibility(),
      focus: () => editor.current!.focus({ preventScroll: true }),
      scrollCellIntoView(address) {
        const cell = parseCellRef(address);
        if (!cell) return;
        const sizes = sizesNow(workbook);
        const isTopFrozen = Boolean(workbook.sheet.freezeTopRow);
        setView((before) => {
          const next = viewOfCell(before, cell, sizes, isTopFrozen);
          const heights = { sheet: sheetHeight(sizes.rows), view: next.height };
          return next.top === before.top ? next : { ...next, ...placeAt(next.top, heights) };
        });
      },
    };
    return () => void (workbook.grid = null);
  }, [grid, editor, workbook]);

  // Only now is the page large enough for a place that was not there before.
  useLayoutEffect(() => {
    if (view === firstView) return; // a new grid stands there, and asking would lay it out early
    const element = grid.current!;
    const top = view.top - view.shift;
    // Browsers round to the pixels of the screen.
    if (Math.abs(element.scrollTop - top) >= 1) element.scrollTop = top;
    if (Math.abs(element.scrollLeft - view.left) >= 1) element.scrollLeft = view.left;
  }, [grid, view, firstView]);

  return [view, follow];
}

const sizesNow = ({ values, activeCell }: OpenWorkbook) => sizesFor(values, activeCell);
