// How the parts of the screen reach their workbook.

import { createContext, useContext } from "react";
import { useValueOf } from "../use-value-of";
import type { OpenWorkbook } from "./open-workbook";

export const WorkbookContext = createContext<OpenWorkbook | null>(null);

/** The open workbook itself, for actions. It stays the same while the tab lives. */
export function useOpenWorkbook(): OpenWorkbook {
  const workbook = useContext(WorkbookContext);
  if (!workbook) throw new Error("There is no workbook around this part.");
  return workbook;
}

/**
 * A value of the open workbook. The part is drawn again when it is another one; so give
 * exactly what is shown, or a record of the model. For a new record of a few fields, pass
 * `sameValue`. It is read after every key, so it must be cheap.
 */
export function useWorkbook<Value>(
  read: (workbook: OpenWorkbook) => Value,
  isSame: (a: Value, b: Value) => boolean = Object.is,
): Value {
  return useValueOf(useOpenWorkbook(), read, isSame);
}
