import { useEffect, useEffectEvent } from "react";

/** Ctrl+F and Ctrl+H, wherever the keyboard is, in place of the browser's own search. */
export function useFindKeys(isShown: () => boolean, showFind: () => void): void {
  const press = useEffectEvent((event: KeyboardEvent) => {
    const isFind = (event.ctrlKey || event.metaKey) && /^[fh]$/i.test(event.key);
    if (!isFind || event.altKey || event.shiftKey || !isShown()) return;
    event.preventDefault();
    if (!document.querySelector('[role="dialog"]')) showFind();
  });

  useEffect(() => {
    const listener = (event: KeyboardEvent) => press(event);
    window.addEventListener("keydown", listener);
    return () => window.removeEventListener("keydown", listener);
  }, []);
}
