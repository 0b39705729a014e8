// Links lose their address in a letter, and with it what makes them links to a browser. The
// letter's own styles for them go on: its buttons are links, often white ones on a dark ground.

import { styleMarks } from "./style-marks";

/** Of the elements that were links. */
export const linkMark = "data-link";

/** Each counts as much as what it stands for, so that the same rules win. */
const selectorsForLinks: [RegExp, string][] = [
  [/(^|[\s,>+~(])a(?![\w-])/gi, `$1span:where([${linkMark}])`],
  [/:(?:any-)?link(?![\w-])|\[href\]/gi, `[${linkMark}]`],
];
const longestSelectors = 10_000; // in UTF-16 units: nobody styles his links with more

/** Has the letter's styles mean the marked elements. False when none is about links. */
export function styleLinks(fragment: DocumentFragment): boolean {
  let isStyled = false;
  for (const style of fragment.querySelectorAll("style")) {
    const styles = withMarkedLinks(style.textContent);
    if (styles === style.textContent) continue;
    style.textContent = styles;
    isStyled = true;
  }
  return isStyled;
}

function withMarkedLinks(styles: string): string {
  const written: string[] = [];
  let at = 0;
  let start = 0; // of what may be the selectors of a rule
  for (const { 0: found, index } of styles.matchAll(styleMarks)) {
    if (!"{};".includes(found)) continue;
    const selectors = found === "{" ? styles.slice(start, index) : "";
    if (selectors.length <= longestSelectors && !selectors.includes("@")) {
      const marked = selectorsForLinks.reduce(
        (text, [link, mark]) => text.replace(link, mark),
        selectors,
      );
      if (marked !== selectors) {
        written.push(styles.slice(at, start), marked);
        at = index;
      }
    }
    start = index + 1;
  }
  return written.join("") + styles.slice(at);
}
