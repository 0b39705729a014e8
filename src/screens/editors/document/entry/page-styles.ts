// Office programs write much of the look of text as rules for the whole page. Here these
// go to the elements that they are for. The toolkit would do it too, but would let them
// win over what an element says itself.

import { alignAttribute } from "./text-alignment";
import { keepBlanks } from "./written-blanks";

/** In characters. Where thousands of rules hold for thousands of elements, the first are left out. */
const mostStyles = 16 * 1024 * 1024;

/** The same HTML without rules. */
export function withStylesInPlace(html: string): string {
  if (!/<style/i.test(html)) return html;
  const page = new DOMParser().parseFromString(html, "text/html");
  keepBlanks(page);
  const { head, body } = page;
  const styles = [...head.querySelectorAll("style"), ...body.querySelectorAll("style")];
  const sheet = new CSSStyleSheet();
  sheet.replaceSync(styles.map((style) => style.textContent).join("\n"));
  for (const style of styles) style.remove();
  // The last declaration counts, and that is what the element says itself. LibreOffice does
  // so in an attribute, and has a rule for all other paragraphs.
  for (const [element, rules] of rulesByElement(sheet, body)) {
    const own = `text-align:${alignAttribute(element)};${element.getAttribute("style") ?? ""}`;
    element.setAttribute("style", [...rules.reverse(), own].join(";"));
  }
  return body.innerHTML;
}

/** The last rule comes first. */
function rulesByElement({ cssRules }: CSSStyleSheet, body: HTMLElement): Map<Element, string[]> {
  const found = new Map<Element, string[]>();
  let length = 0;
  for (const rule of [...cssRules].reverse()) {
    // Rules for printed pages have selectors too, as in "@page :first".
    if (!(rule instanceof CSSStyleRule)) continue;
    const { cssText } = rule.style;
    for (const element of body.querySelectorAll(rule.selectorText)) {
      length += cssText.length;
      if (length > mostStyles) return found;
      const rules = found.get(element);
      if (rules) rules.push(cssText);
      else found.set(element, [cssText]);
    }
  }
  return found;
}
