// Says that the cells in sight cost more than one calculation may.

import { useEffect, useState } from "react";
import { useWorkbook } from "../use-workbook";

export function CalculationAlert() {
  const values = useWorkbook((workbook) => workbook.values);
  const [isPaused, setPaused] = useState(false);

  // The cells are calculated as they are drawn, so this is known only afterwards.
  useEffect(() => {
    const look = () => setPaused(values.isPaused);
    look();
    return values.onPause(look);
  }, [values]);

  if (!isPaused) return null;
  return (
    <p className="calculation-alert" role="alert">
      Calculation paused because this workbook exceeds the local calculation limit. Reduce the
      formulas or ranges before saving. Your saved file is unchanged.
    </p>
  );
}
