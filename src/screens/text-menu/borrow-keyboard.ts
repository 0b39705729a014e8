// Gives a menu the keyboard without telling the field that had it: a cell in which somebody
// types would else take the text as entered.

/** Gives what returns the keyboard to its owner. */
export function borrowKeyboard(menu: HTMLElement, owner: HTMLElement): () => void {
  const returned = new AbortController();
  const keepQuiet = (event: FocusEvent) => {
    const ends = [event.target, event.relatedTarget];
    if (ends.some((end) => end instanceof Node && menu.contains(end)))
      event.stopImmediatePropagation();
  };
  // Formatted text must hear of it, to find back to what is selected.
  if (!owner.isContentEditable)
    for (const type of ["focus", "blur", "focusin", "focusout"] as const)
      window.addEventListener(type, keepQuiet, { capture: true, signal: returned.signal });
  menu.focus({ preventScroll: true });
  return () => {
    if (menu.contains(document.activeElement)) owner.focus({ preventScroll: true });
    returned.abort();
  };
}
