// How lists look on the editing page and in print. Word's marks stand at a fixed
// place before the text, which the browser's own markers don't.

import type { ParagraphAttributes } from "./rich-document";

/** For the lists inside the elements that `selector` matches. */
export function documentListCss(selector: string): string {
  const bullets = `${selector} ul`;
  const numbers = `${selector} ol`;
  const own = ':is(p,h1,h2,h3,h4,h5,h6)[style*="--item-left"]';
  const marks = (item: string, place: string) => [
    // The empty text after the slash keeps screen readers from saying the mark twice.
    `${bullets}>${item}::before{content:"•" / "";${place}}`,
    `${numbers}>${item}::before{content:counter(list-item) "." / "";${place}}`,
  ];
  return [
    `${bullets},${numbers}{padding-left:36pt;margin-top:0;margin-bottom:0;--list:calc(var(--around,0pt) + 36pt)}`,
    `${bullets}{list-style:disc}`,
    `${selector} li{position:relative;--around:var(--list)}`,
    `${selector} :is(td,th){--around:0pt}`,
    `${selector} li::marker{font-size:0}`,
    ...marks("li", "position:absolute;left:-18pt"),
    `${selector} li>${own}{margin-left:calc(var(--item-left) - var(--list))!important}`,
    // Its mark goes along.
    `${selector} li:has(>${own}:first-child)::before{content:none}`,
    ...marks(
      `li>${own}:first-child`,
      "display:inline-block;margin-left:var(--item-mark);min-width:var(--item-tab)",
    ),
    `${selector} li>${own}:first-child{text-indent:0!important}`,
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
