// Many people double-click buttons. What the first click opens or uncovers lies below the pointer
// at once, and the second one would hit it: a file in the folder, a cell behind the dialog, a button
// that has just moved there. So it counts only on the button on which the first one was.

/** Marks where it never counts: it would open a second file, or delete what one has yet to read. */
const once = "[data-once], [data-once] *";

const types = ["mousedown", "click", "dblclick"] as const;

export function dropSecondClicks(): () => void {
  let first: Element | null = null;

  const follow = (event: MouseEvent) => {
    const button = (event.target as Element).closest("button");
    if (event.detail !== 2) first = button;
    else if (first && (button !== first || first.matches(once))) {
      event.preventDefault(); // the keyboard stays where it is
      event.stopImmediatePropagation();
    }
  };

  for (const type of types) window.addEventListener(type, follow, true);
  return () => {
    for (const type of types) window.removeEventListener(type, follow, true);
  };
}
