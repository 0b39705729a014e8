// The pointer tells that something asked for is still being done: a preview of many pages, for
// instance, opens after seconds.

import { useEffect } from "react";
import { useWindowState } from "../app-context";

const soon = 300; // milliseconds: what is done by then needs no sign

export function BusyPointer() {
  const isBusy = useWindowState((state) => state.running > 0);
  useEffect(() => {
    if (!isBusy) return undefined;
    const { classList } = document.documentElement;
    const timer = setTimeout(() => classList.add("busy"), soon);
    return () => {
      clearTimeout(timer);
      classList.remove("busy");
    };
  }, [isBusy]);
  return null;
}
