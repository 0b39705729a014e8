// Many people open things with a double click, where one click does. What they opened takes
// the place of the first click at once, and the second one would hit it: a file in the folder,
// a cell of the worksheet, or the same file once more. So it does nothing.

/** Marks what opens at a click, as `data-opens`. */
const opening = "[data-opens]";

const types = ["pointerdown", "mousedown", "click", "dblclick"] as const;
const interval = 500; // milliseconds in which systems take two clicks for one double click
const reach = 5; // pixels

export function dropSecondClicks(): () => void {
  let opened: MouseEvent | undefined;

  /** Only a press of the pointer doesn't know its number. */
  const isSecond = (event: MouseEvent) =>
    opened !== undefined &&
    (event.type === "pointerdown"
      ? event.timeStamp - opened.timeStamp < interval &&
        Math.hypot(event.x - opened.x, event.y - opened.y) < reach
      : event.detail > 1);

  const follow = (event: MouseEvent) => {
    if (isSecond(event)) {
      event.preventDefault();
      event.stopImmediatePropagation();
    } else if (event.type === "mousedown") opened = undefined;
    else if (event.type === "click" && (event.target as Element).closest(opening)) opened = event;
  };

  for (const type of types) window.addEventListener(type, follow, true);
  return () => {
    for (const type of types) window.removeEventListener(type, follow, true);
  };
}
