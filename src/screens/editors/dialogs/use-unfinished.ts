import { useEffect, useRef } from "react";

/**
 * Tells what somebody writes in a dialog each time it changes, so that the recovery draft can
 * hold it. Null says that there is nothing to lose, which is also told when the dialog goes.
 * Gives whether there is: for the `isUnsaved` of the dialog.
 */
export function useUnfinished<Input>(
  input: Input | null,
  tell: ((input: Input | null) => void) | undefined,
): boolean {
  const latest = useRef(tell);
  useEffect(() => {
    latest.current = tell;
  });
  useEffect(() => void latest.current?.(input), [input]);
  useEffect(() => () => void latest.current?.(null), []);
  return input !== null;
}
