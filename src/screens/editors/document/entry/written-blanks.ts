// A web page shows several blanks as one, and so a tab. Office programs copy their texts as web pages
// all the same, with the blanks and tabs that one sees there.

/** Changes the elements in place. */
export function keepBlanks({ head, body }: Document): void {
  for (const tab of body.querySelectorAll<HTMLElement>("[style*=mso-tab-count]")) {
    const [, count = "1"] = /mso-tab-count:\s*(\d+)/.exec(tab.getAttribute("style")!) ?? [];
    tab.replaceChildren(blanksOf(tab, "\t".repeat(Math.min(Number(count), mostTabs))));
  }
  const program = head.querySelector<HTMLMetaElement>("meta[name=generator i]")?.content;
  if (!/(?:Libre|Open)Office/i.test(program ?? "")) return;
  const texts = body.ownerDocument.createTreeWalker(body, NodeFilter.SHOW_TEXT);
  const found: Text[] = [];
  while (texts.nextNode()) found.push(texts.currentNode as Text);
  for (const text of found) {
    const pieces = text.data.split(blanks);
    if (pieces.length === 1) continue;
    text.replaceWith(...pieces.map((piece, at) => (at % 2 === 1 ? blanksOf(body, piece) : piece)));
  }
}

const mostTabs = 50;

/** With the letters beside them. At the end of a line they only arrange the page. */
const blanks = /(?<!\s)(\S?(?:\t| [ \t])[ \t]*(?!\s)\S?)/;

function blanksOf({ ownerDocument }: Element, text: string): HTMLElement {
  const span = ownerDocument.createElement("span");
  span.style.whiteSpace = "pre";
  span.append(text);
  return span;
}
