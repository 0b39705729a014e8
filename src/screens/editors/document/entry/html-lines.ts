// Keeps the lines of pasted HTML as the browser shows them: no text joins the line before
// it, and no break makes an empty line that wasn't there.

/** Elements within a line. */
export const inline = /^(?:A|ABBR|B|BIG|CITE|CODE|EM|FONT|I|MARK|S|SMALL|SPAN|STRONG|SUB|SUP|U)$/;
/** Elements whose text is one paragraph. */
export const textBlock = /^(?:P|H[1-6]|PRE)$/;
const block = /^(?:P|H[1-6R]|PRE|DIV|[UOD]L|TABLE|BLOCKQUOTE|SECTION|ARTICLE|FIGURE)$/;

/** Blocks that the toolkit would read as part of the line before them. */
const otherBlocks = `dt, summary, details, main, nav, center, legend, :not(pre) > span[style*="display: block"]`;

/** Changes the elements in place. */
export function keepLines(root: HTMLElement): void {
  for (const element of root.querySelectorAll<HTMLElement>(otherBlocks)) makeDivision(element);
  for (const picture of root.querySelectorAll(`img[src^="data:"]`)) standAlone(picture);
  for (const code of root.querySelectorAll("pre")) dropLastLineEnd(code);
  for (const lineBreak of root.querySelectorAll("br")) endBlock(lineBreak);
}

function makeDivision(element: HTMLElement): void {
  const division = element.ownerDocument.createElement("div");
  division.style.cssText = element.style.cssText;
  division.append(...element.childNodes);
  element.replaceWith(division);
}

/** A picture within a paragraph parts it in two, as documents have it. */
function standAlone(picture: Element): void {
  const before = picture.closest(`p, h1, h2, h3, h4, h5, h6`);
  if (!before) return;
  const rest = picture.ownerDocument.createRange();
  rest.setStartAfter(picture);
  rest.setEnd(before, before.childNodes.length);
  const behind = before.cloneNode() as Element;
  behind.append(rest.extractContents());
  before.after(picture, behind);
  for (const part of [before, behind])
    if (!part.textContent!.trim() && !part.querySelector("img, br")) part.remove();
}

/** The browser doesn't show it either. */
function dropLastLineEnd(code: HTMLPreElement): void {
  let last: ChildNode | null = code;
  while (last?.lastChild) last = last.lastChild;
  if (last instanceof Text) last.data = last.data.replace(/\n$/, "");
}

/** At the end of its text, a break says nothing. Where no text is, it is an empty line. */
function endBlock(lineBreak: HTMLBRElement): void {
  const before = beside(lineBreak, "previousSibling");
  const after = beside(lineBreak, "nextSibling");
  const isBlock = (node: Node) => block.test(node.nodeName);
  if (after && !isBlock(after)) return;
  // Something must stand there, or the toolkit drops a break before it too.
  if (before && !isBlock(before)) lineBreak.replaceWith("");
  else if (before ? after : startsDivision(lineBreak))
    lineBreak.replaceWith(lineBreak.ownerDocument.createElement("p"));
}

/** Mails write their lines like this. Paragraphs, list items and cells have a line anyway. */
function startsDivision({ parentElement }: Element): boolean {
  if (parentElement && inline.test(parentElement.nodeName)) return startsDivision(parentElement);
  return parentElement?.nodeName === "DIV" && parentElement.parentNode !== null;
}

/** What stands beside it in the same block, or the block there. */
function beside(node: Node, side: "previousSibling" | "nextSibling"): Node | null {
  const sibling = node[side];
  if (sibling) return isBlank(sibling) ? beside(sibling, side) : sibling;
  const parent = node.parentNode;
  return parent && inline.test(parent.nodeName) ? beside(parent, side) : null;
}

function isBlank(node: Node): boolean {
  return node instanceof Comment || (node instanceof Text && !/[^ \t\r\n\f]/.test(node.data));
}
