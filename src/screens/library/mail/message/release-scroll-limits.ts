// Lets a letter be read as one page: what scrolls inside it is shown at its full height.
// Styles are changed where they stand. Looking for the elements that they mean would let
// strangers keep the window busy with their selectors.

import { styleMarks } from "./style-marks";

const released = { overflow: "visible", height: "auto", "max-height": "none" };
const releasedText = Object.entries(released)
  .map(([name, value]) => `${name}:${value}!important`)
  .join(";");

export function releaseScrollLimits(fragment: DocumentFragment): void {
  for (const element of fragment.querySelectorAll<HTMLElement>("[style*=overflow i]"))
    if (scrollsVertically(element.style))
      for (const [name, value] of Object.entries(released))
        element.style.setProperty(name, value, "important");

  const scratch = fragment.ownerDocument.createElement("p");
  for (const style of fragment.querySelectorAll("style"))
    style.textContent = withReleasedRules(style.textContent, (declarations) => {
      if (!/overflow/i.test(declarations)) return false;
      scratch.style.cssText = declarations;
      return scrollsVertically(scratch.style);
    });
}

function scrollsVertically({ overflowY }: CSSStyleDeclaration): boolean {
  return ["auto", "scroll", "overlay"].includes(overflowY);
}

/** `scrolls` looks at the declarations of each rule that has no others in it. */
function withReleasedRules(styles: string, scrolls: (declarations: string) => boolean): string {
  const written: string[] = [];
  let at = 0;
  let start: number | undefined; // of the innermost rule's declarations
  for (const { 0: found, index } of styles.matchAll(styleMarks)) {
    if (found === "{") start = index + 1;
    if (found !== "}") continue;
    if (start !== undefined && scrolls(styles.slice(start, index))) {
      written.push(styles.slice(at, index), ";", releasedText);
      at = index;
    }
    start = undefined;
  }
  return written.join("") + styles.slice(at);
}
