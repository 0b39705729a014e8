// The remarks on formulas in view. They are looked for once nobody types or scrolls any more.

import { useEffect, useState } from "react";
import { sameValue } from "../../../../core/model/same-value";
import { cellName } from "../../../../formula/cell-address";
import { remarkOn } from "../values/remarks";
import type { SheetValues } from "../values/sheet-values";
import type { ColumnWindow } from "./geometry/sheet-window";

/** By address. */
export type RemarksInView = Readonly<Record<string, string>>;

// Milliseconds.
const pause = 300;
const longestTurn = 10; // then come the keys that were pressed meanwhile

export function useRemarks(
  values: SheetValues,
  rows: readonly { row: number }[],
  { pieces }: ColumnWindow,
): RemarksInView {
  const [remarks, setRemarks] = useState<RemarksInView>({});

  // Each drawing begins anew.
  useEffect(() => {
    const found: Record<string, string> = {};
    const waiting = rows
      .flatMap(({ row }) => pieces.map(({ start }) => cellName(row, start)))
      .filter((address) => values.cell(address)?.formula);
    let timer = setTimeout(look, pause);
    function look() {
      const end = performance.now() + longestTurn;
      while (waiting.length > 0 && performance.now() < end) {
        const address = waiting.pop()!;
        const remark = remarkOn(values, address);
        if (remark) found[address] = remark;
      }
      if (waiting.length > 0) timer = setTimeout(look);
      else setRemarks((before) => (sameValue(before, found) ? before : found));
    }
    return () => clearTimeout(timer);
  });

  return remarks;
}
