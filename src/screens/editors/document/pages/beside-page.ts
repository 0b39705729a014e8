// Lays out copies of paragraphs beside the page, as they stand in it, so that the page
// itself is not laid out only to measure them.

/** What the copies inherit in the page. */
const inherited = [
  "font-family",
  "font-size",
  "font-weight",
  "font-style",
  "font-stretch",
  "font-variant-ligatures",
  "line-height",
  "letter-spacing",
  "word-spacing",
  "white-space",
  "direction",
  "tab-size",
];

/** The copies are as wide as the page lets them be. They are gone when `measure` returns. */
export function besidePage<Result>(
  surface: HTMLElement,
  copies: readonly HTMLElement[],
  measure: (page: HTMLElement) => Result,
): Result {
  const page = document.createElement("div");
  page.className = "document-content";
  page.style.width = `${surface.clientWidth}px`;
  const style = getComputedStyle(surface);
  for (const name of inherited) page.style.setProperty(name, style.getPropertyValue(name));
  page.append(...copies);

  const offScreen = document.createElement("div");
  offScreen.className = surface.closest("[class*=review-display-]")?.className ?? "";
  offScreen.style.cssText =
    "position:fixed;left:-100000px;top:0;visibility:hidden;pointer-events:none";
  offScreen.ariaHidden = "true";
  offScreen.inert = true;
  offScreen.append(page);
  document.body.append(offScreen);
  try {
    return measure(page);
  } finally {
    offScreen.remove();
  }
}
