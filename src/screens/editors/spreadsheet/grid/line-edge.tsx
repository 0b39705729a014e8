// The edge of a column letter or row number, by which the mouse sets the size. A line shows
// where the edge will be; the worksheet changes when the button goes up.

import { type PointerEvent, useState } from "react";
import { cellName } from "../../../../formula/cell-address";
import { resizeCells } from "../../../../workbook/edits/resize-cells";
import { useOpenWorkbook } from "../use-workbook";

type LineEdgeProps = { axis: "row" | "column"; index: number; size: number };

// Pixels of the narrowest column that is drawn, and of the lowest row.
const least = { row: 8, column: 60 };
// What the workbook holds, points and characters.
const most = { row: 409.5, column: 100 };
const inWorkbook = {
  row: (pixels: number) => (pixels * 3) / 4,
  column: (pixels: number) => (pixels - 12) / 8,
};

export function LineEdge({ axis, index, size }: LineEdgeProps) {
  const workbook = useOpenWorkbook();
  const [grip, setGrip] = useState<{ from: number; moved: number }>();
  const pointer = (event: PointerEvent) => (axis === "row" ? event.clientY : event.clientX);

  function resize(value: number, automatic = false) {
    const address = axis === "row" ? cellName(index, 0) : cellName(0, index);
    void workbook.queueEdit((model, { sheetIndex }) =>
      resizeCells(model, sheetIndex, address, { axis, value, automatic }),
    );
  }

  function take(event: PointerEvent) {
    if (event.button !== 0) return;
    event.preventDefault();
    event.stopPropagation();
    event.currentTarget.setPointerCapture(event.pointerId);
    setGrip({ from: pointer(event), moved: 0 });
  }

  function drag(event: PointerEvent) {
    if (grip) setGrip({ ...grip, moved: Math.max(pointer(event) - grip.from, least[axis] - size) });
  }

  function release() {
    setGrip(undefined);
    if (grip?.moved) resize(Math.min(inWorkbook[axis](size + grip.moved), most[axis]));
  }

  const move = axis === "row" ? "translateY" : "translateX";
  return (
    <span
      aria-hidden="true"
      className={grip ? `${axis}-edge moving` : `${axis}-edge`}
      style={grip && { transform: `${move}(${grip.moved}px)` }}
      onPointerDown={take}
      onPointerMove={drag}
      onPointerUp={release}
      onPointerCancel={() => setGrip(undefined)}
      onDoubleClick={() => resize(0, true)}
    />
  );
}
