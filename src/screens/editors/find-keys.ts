/*
 * Listens on the window while its component is mounted, and cancels the browser's default before
 * it decides whether the search opens.
 */
import { useEffect, useEffectEvent } from "react";
import { shortcutKey } from "../shortcut-key";

/** Ctrl+F and Ctrl+H, wherever the keyboard is, in place of the browser's own search. */
export function useFindKeys(isShown: () => boolean, showFind: () => void): void {
  const press = useEffectEvent((event: KeyboardEvent) => {
    const isFind = (event.ctrlKey || event.metaKey) && ["f", "h"].includes(shortcutKey(event));
    if (!isFind || event.altKey || event.shiftKey || !isShown()) return;
    event.preventDefault();
    // With a dialog in the page, the key is still taken but opens nothing.
    if (!document.querySelector('[role="dialog"]')) showFind();
  });

  useEffect(() => {
    const listener = (event: KeyboardEvent) => press(event);
    window.addEventListener("keydown", listener);
    return () => window.removeEventListener("keydown", listener);
  }, []);
}
