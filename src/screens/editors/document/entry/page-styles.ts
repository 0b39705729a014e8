// Office programs write much of the look of text as rules for the whole page. Here these
// go to the elements that they are for. The toolkit would do it too, but would let them
// win over what an element says itself.

/** The same HTML without rules. */
export function withStylesInPlace(html: string): string {
  if (!/<style/i.test(html)) return html;
  const { head, body } = new DOMParser().parseFromString(html, "text/html");
  const styles = [...head.querySelectorAll("style"), ...body.querySelectorAll("style")];
  const sheet = new CSSStyleSheet();
  sheet.replaceSync(styles.map((style) => style.textContent).join("\n"));
  for (const style of styles) style.remove();
  // The last declaration counts, so each rule stands before what is there already.
  for (const rule of [...sheet.cssRules].reverse() as Partial<CSSStyleRule>[]) {
    if (!rule.selectorText) continue;
    for (const element of body.querySelectorAll(rule.selectorText))
      element.setAttribute(
        "style",
        `${rule.style!.cssText};${element.getAttribute("style") ?? ""}`,
      );
  }
  return body.innerHTML;
}
