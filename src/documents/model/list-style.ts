// How lists look on the editing page and in print. Word's marks stand at a fixed
// place before the text, which the browser's own markers don't.

/** For the lists inside the elements that `selector` matches. */
export function documentListCss(selector: string): string {
  const bullets = `${selector} ul`;
  const numbers = `${selector} ol`;
  const mark = "position:absolute;left:-18pt";
  return [
    `${bullets},${numbers}{padding-left:36pt;margin-top:0;margin-bottom:0}`,
    `${bullets}{list-style:disc}`,
    `${selector} li{position:relative}`,
    `${selector} li::marker{font-size:0}`,
    // The empty text after the slash keeps screen readers from saying the mark twice.
    `${bullets}>li::before{content:"•" / "";${mark}}`,
    `${numbers}>li::before{content:counter(list-item) "." / "";${mark}}`,
  ].join("\n");
}
