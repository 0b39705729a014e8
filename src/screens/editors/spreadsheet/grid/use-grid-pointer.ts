// What the pointer does in the grid: it selects cells and opens them, and takes the ends of
// letters and numbers. While a selection is drawn beyond an edge, the grid scrolls on.

import { useEffect, useRef, type MouseEvent, type PointerEvent, type RefObject } from "react";
import { useOpenWorkbook } from "../use-workbook";
import { headings } from "./geometry/headings";
import type { useLineSizing } from "./use-line-sizing";

const fastest = 60; // pixels in one frame
const rightButton = 2;

export function useGridPointer(
  grid: RefObject<HTMLElement | null>,
  sizing: ReturnType<typeof useLineSizing>,
) {
  const workbook = useOpenWorkbook();
  const endDrag = useRef<() => void>(undefined);
  useEffect(() => () => endDrag.current?.(), []);

  function selectBeyondEdges() {
    const element = grid.current!;
    let frame = 0;
    let pointer = { x: 0, y: 0 };
    const scroll = () => {
      const { x, y, way } = nearestCells(element, pointer);
      if (way.x === 0 && way.y === 0) return void (frame = 0);
      element.scrollBy(way.x, way.y);
      const address = addressAt(document.elementFromPoint(x, y));
      if (address) workbook.dragTo(address);
      frame = requestAnimationFrame(scroll);
    };
    const follow = ({ clientX, clientY }: globalThis.MouseEvent) => {
      pointer = { x: clientX, y: clientY };
      frame ||= requestAnimationFrame(scroll);
    };
    const end = () => {
      cancelAnimationFrame(frame);
      window.removeEventListener("mousemove", follow);
      window.removeEventListener("mouseup", end);
    };
    window.addEventListener("mousemove", follow);
    window.addEventListener("mouseup", end);
    endDrag.current = end;
  }

  return {
    onPointerDown: sizing.take,
    onMouseDown(event: MouseEvent) {
      const address = cellOf(event);
      // The browser would give the keyboard away and select text. On a scroll bar, the target
      // is the grid itself: whoever looks around in the worksheet goes on typing afterwards.
      if (address || event.target === grid.current) event.preventDefault();
      if (!address) return;
      if (event.button === rightButton && !isSelected(event)) workbook.pressCell(address);
      if (event.button !== 0) return;
      workbook.pressCell(address, event.shiftKey);
      selectBeyondEdges();
    },
    onPointerMove: sizing.drag,
    onPointerOver(event: PointerEvent) {
      const address = cellOf(event);
      if (address && event.buttons === 1) workbook.dragTo(address);
    },
    onPointerUp: sizing.release,
    onDoubleClick(event: MouseEvent) {
      const address = cellOf(event);
      if (address) workbook.openCell(address);
    },
  };
}

/** In an editor, the pointer belongs to the editor. */
function cellOf({ target }: MouseEvent): string | undefined {
  return (target as Element).matches("input, textarea") ? undefined : addressAt(target as Element);
}

/** The menu is for all selected cells, or for the one under the pointer. */
function isSelected({ target }: MouseEvent): boolean {
  return (target as Element).closest("[data-cell]")?.ariaSelected === "true";
}

function addressAt(element: Element | null): string | undefined {
  return element?.closest<HTMLElement>("[data-cell]")?.dataset.cell;
}

/** The point in the cells that is nearest to the pointer, and how far to scroll there. */
function nearestCells(grid: HTMLElement, pointer: { x: number; y: number }) {
  const { left, top } = grid.getBoundingClientRect();
  const within = (value: number, least: number, most: number) =>
    Math.min(Math.max(value, least + 1), most - 1);
  const x = within(pointer.x, left + headings.width, left + grid.clientWidth);
  const y = within(pointer.y, top + headings.height, top + grid.clientHeight);
  const speed = (distance: number) => within(distance / 2, -fastest, fastest);
  return { x, y, way: { x: speed(pointer.x - x), y: speed(pointer.y - y) } };
}
