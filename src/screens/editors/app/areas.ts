// The areas of the window, round which F6 leads the keyboard, and Shift+F6 the other way. In
// between lie only a few steps with the Tab key, which writes in texts and cells.

/** In the order of reading. An area may stand within another one, which then is the rest. */
const areas = [
  ".sidebar",
  ".full-screen-bar, .window-header, .file-tabs",
  ".ribbon-tabs, .ribbon, .text-toolbar",
  ".work-area",
  // The charts stand above the cells, but from these Shift+F6 leads to the ribbon as everywhere.
  ".review-panel, .sheet-analysis-panel",
  ".status-bar, .sheet-tabs",
  ".notice",
];
const work = areas.indexOf(".work-area");
const texts = ".document-content, [role=grid], .text-editor .cm-content";
const controls =
  "a[href], button, summary, input, select, textarea, [tabindex], [contenteditable=true]";

/** Where the keyboard was in the work when it left. */
let left: Element | null = null;

export function goToNextArea(direction: 1 | -1): void {
  const from = document.activeElement;
  const here = from ? areaOf(from) : -1;
  if (from && isInWork(from)) left = from;
  const start = here < 0 && direction < 0 ? 0 : here;
  for (let step = 1; step <= areas.length; step += 1) {
    const area = (start + direction * step + areas.length * 2) % areas.length;
    const place = placeIn(area);
    if (!place) continue;
    // Scrolling to a long text would show its start instead of the place in work.
    place.focus({ preventScroll: area === work });
    return;
  }
}

/** Gives the keyboard to the text or the cells of an open file. */
export function goToText(panel: Element | null): void {
  panel?.querySelector<HTMLElement>(texts)?.focus({ preventScroll: true });
}

/** Rather than among the commands around it. */
export const isInWork = (element: Element) => areaOf(element) === work;

function areaOf(element: Element): number {
  const area = element.closest(areas.join());
  return area ? areas.findIndex((selector) => area.matches(selector)) : -1;
}

function placeIn(area: number): HTMLElement | undefined {
  const places = [...document.querySelectorAll<HTMLElement>(controls)].filter(
    (place) =>
      areaOf(place) === area && !place.matches(":disabled, [inert] *") && place.checkVisibility(),
  );
  const inOrder = places.filter(({ tabIndex }) => tabIndex >= 0);
  return (
    (area === work && inOrder.find((place) => place === left)) ||
    inOrder.find((place) => place.matches(area === work ? texts : "[aria-current]")) ||
    inOrder[0] ||
    places[0]
  );
}
