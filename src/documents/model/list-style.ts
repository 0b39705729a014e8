// How lists look on the editing page and in print. Word's marks stand at a fixed
// place before the text, which the browser's own markers don't.

import type { ParagraphAttributes } from "./rich-document";

/** For the lists inside the elements that `selector` matches. */
export function documentListCss(selector: string): string {
  const bullets = `${selector} ul`;
  const numbers = `${selector} ol`;
  const text = ":is(p,h1,h2,h3,h4,h5,h6)";
  const first = `li>${text}:first-child`;
  // The empty text after the slash keeps screen readers from saying the mark twice.
  const marks = (item: string, place: string) => [
    `${bullets}>${item}::before{content:"•" / "";${place}}`,
    `${numbers}>${item}::before{content:counter(list-item) "." / "";${place}}`,
  ];
  return [
    `${bullets},${numbers}{padding-left:36pt;margin-top:0;margin-bottom:0;--list:calc(var(--around,0pt) + 36pt)}`,
    `${bullets}{list-style:disc}`,
    // Items count anyway, but only where it is said do the numbers follow when one of them goes.
    `${selector} li{position:relative;counter-increment:list-item;--around:var(--list)}`,
    `${selector} :is(td,th){--around:0pt}`,
    `${selector} li::marker{font-size:0}`,
    // A mark stands on the line of its text. An item without any has one of its own.
    ...marks("li", "position:absolute;left:-18pt"),
    `${selector} li:has(>${text}:first-child)::before{content:none}`,
    ...marks(
      first,
      "display:inline-block;margin-left:var(--item-mark,-18pt);min-width:var(--item-tab,18pt);text-indent:0",
    ),
    `${selector} li>${text}[style*="--item-left"]{margin-left:calc(var(--item-left) - var(--list))!important}`,
    `${selector} ${first}{text-indent:0!important}`,
  ].join("\n");
}

/**
 * In Word files an indentation counts from the margin of the page, also in lists. Other text
 * has no use for these.
 */
export function itemIndentCss(attrs: ParagraphAttributes): string[] {
  const { indentLeft, indentRight, indentFirst } = attrs;
  if (indentLeft == null && indentRight == null && indentFirst == null) return [];
  const first = indentFirst ?? 0;
  // From the mark to the text, which begins at the next tab stop where it doesn't hang.
  const tab = first < 0 ? -first : 36;
  return [`--item-left:${indentLeft ?? 0}pt`, `--item-mark:${first}pt`, `--item-tab:${tab}pt`];
}
