// The remarks on formulas in view. They are looked for once nobody types or scrolls any more.

import { useEffect, useState } from "react";
import { sameValue } from "../../../../core/model/same-value";
import { cellName } from "../../../../formula/cell-address";
import { remarkOn } from "../values/remarks";
import type { SheetValues } from "../values/sheet-values";
import type { ColumnWindow } from "./geometry/sheet-window";

/** By address. */
export type RemarksInView = Readonly<Record<string, string>>;

const pause = 300; // milliseconds

export function useRemarks(
  values: SheetValues,
  rows: readonly { row: number }[],
  { pieces }: ColumnWindow,
): RemarksInView {
  const [remarks, setRemarks] = useState<RemarksInView>({});

  // Each drawing puts it off again.
  useEffect(() => {
    const timer = setTimeout(() => {
      const found = rows
        .flatMap(({ row }) => pieces.map(({ start }) => cellName(row, start)))
        .flatMap((address) => {
          const remark = values.cell(address)?.formula && remarkOn(values, address);
          return remark ? [[address, remark]] : [];
        });
      const next = Object.fromEntries(found) as RemarksInView;
      setRemarks((before) => (sameValue(before, next) ? before : next));
    }, pause);
    return () => clearTimeout(timer);
  });

  return remarks;
}
