// The mouse sets the size of a row or column by the end of its number or letter. A line
// shows where that will be; the worksheet changes when the button goes up.

import { useState, type PointerEvent } from "react";
import { cellName } from "../../../../formula/cell-address";
import {
  resizeCells,
  type ResizeRequest,
} from "../../../../workbook/edits/rows-and-columns/resize-cells";
import { useOpenWorkbook } from "../use-workbook";

type Axis = ResizeRequest["axis"];

/** A row or column whose end the pointer holds. Places are pixels of the window. */
type Grip = {
  axis: Axis;
  index: number;
  start: number;
  end: number;
  size: number; // before
  way: number; // from the pointer to the end
};

const reach = 5; // pixels before the end

// Pixels of the lowest row and the narrowest column that are drawn.
const least = { row: 8, column: 60 };
const inWorkbook = {
  row: (pixels: number) => Math.min((pixels * 3) / 4, 409.5), // points
  column: (pixels: number) => Math.min((pixels - 12) / 8, 100), // characters
};

export function useLineSizing() {
  const workbook = useOpenWorkbook();
  const [grip, setGrip] = useState<Grip>();

  function take(event: PointerEvent) {
    const taken = workbook.isEditable && event.button === 0 && gripAt(event);
    if (!taken) return;
    event.currentTarget.setPointerCapture(event.pointerId);
    setGrip(taken);
  }

  function drag(event: PointerEvent) {
    if (!grip) return;
    const end = placeOn(grip.axis, event) + grip.way;
    setGrip({ ...grip, end: Math.max(end, grip.start + least[grip.axis]) });
  }

  function release() {
    if (!grip) return;
    setGrip(undefined);
    const { axis, index } = grip;
    const size = grip.end - grip.start;
    if (size === grip.size) return;
    const address = axis === "row" ? cellName(index, 0) : cellName(0, index);
    void workbook.queueEdit((model, { sheetIndex }) =>
      resizeCells(model, sheetIndex, address, { axis, value: inWorkbook[axis](size) }),
    );
  }

  return { grip, take, drag, release };
}

function gripAt(event: PointerEvent): Grip | undefined {
  const heading = (event.target as Element).closest<HTMLElement>("[data-row], [data-column]");
  if (!heading) return undefined;
  const { row, column } = heading.dataset;
  const axis = row === undefined ? "column" : "row";
  const { left, right, top, bottom } = heading.getBoundingClientRect();
  const [start, end] = axis === "row" ? [top, bottom] : [left, right];
  const way = end - placeOn(axis, event);
  if (way > reach) return undefined;
  return { axis, index: Number(row ?? column), start, end, size: end - start, way };
}

function placeOn(axis: Axis, { clientX, clientY }: PointerEvent): number {
  return axis === "row" ? clientY : clientX;
}
