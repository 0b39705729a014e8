// How the parts of an editor read its open file. A part is drawn again only when the
// value that it reads has become another one.

import { useRef, useSyncExternalStore } from "react";

export type Observed = {
  /** Calls back after every change. Gives the way to end that. */
  subscribe: (listener: () => void) => () => void;
};

/** `read` runs after every key and click, so it must be cheap. */
export function useValueOf<File extends Observed, Value>(
  file: File,
  read: (file: File) => Value,
  isSame: (a: Value, b: Value) => boolean,
): Value {
  const last = useRef<{ value: Value }>(undefined);
  return useSyncExternalStore(file.subscribe, () => {
    const value = read(file);
    if (!last.current || !isSame(last.current.value, value)) last.current = { value };
    return last.current.value;
  });
}
