// Effects that a letter can't have, and what they are in their place.

export const calmEffects = {
  filter: "none",
  "backdrop-filter": "none",
  "will-change": "auto",
  transition: "none",
  "animation-delay": "0s",
  "animation-duration": "0s",
  "animation-iteration-count": "1",
  // In each other, they take a browser minutes to fill.
  columns: "auto",
};

/** What an element has as important itself would count before the frame's own styles. */
export function removeEffects(fragment: DocumentFragment): void {
  for (const element of fragment.querySelectorAll<HTMLElement>('[style*="!"]'))
    for (const name of Object.keys(calmEffects)) element.style.removeProperty(name);
}
