// Cuts text between two lines.

/** Lines before the place stay in the block; the rest goes into a new one behind it. */
export function splitText(
  block: HTMLElement,
  { node, offset }: { node: Node; offset: number },
): HTMLElement {
  const rest = document.createRange();
  if (offset > 0) rest.setStart(node, offset);
  else rest.setStartBefore(outermost(node, block));
  rest.setEnd(block, block.childNodes.length);
  const next = block.cloneNode() as HTMLElement;
  next.removeAttribute("id");
  next.append(rest.extractContents());
  Object.assign(next.style, { textIndent: "0", marginTop: "0", breakBefore: "auto" });
  Object.assign(block.style, { marginBottom: "0", breakAfter: "auto" }); // the rest stays with what follows
  if (getComputedStyle(block).textAlign === "justify") justifyLastLine(block);
  block.after(next);
  return next;
}

/** What begins with the node goes along: an empty number of a note would have no page. */
function outermost(node: Node, block: HTMLElement): Node {
  const parent = node.parentNode!;
  return parent === block || node.previousSibling ? node : outermost(parent, block);
}

/** It was not the last one, unless a line break ended it. */
function justifyLastLine(block: HTMLElement) {
  const nodes = document.createTreeWalker(block, NodeFilter.SHOW_TEXT | NodeFilter.SHOW_ELEMENT);
  let last: Text | HTMLBRElement | undefined;
  while (nodes.nextNode()) {
    const node = nodes.currentNode;
    if (node instanceof HTMLBRElement || (node instanceof Text && node.data !== "")) last = node;
  }
  if (!(last instanceof Text) || last.data.endsWith("\n")) return;
  last.data = last.data.replace(/ +$/, ""); // a blank at the end would count as a part of it
  block.style.textAlignLast = "justify";
}
