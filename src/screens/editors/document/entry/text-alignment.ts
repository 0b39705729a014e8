// HTML says once for a whole table cell or page where its lines stand, as spreadsheets do
// for numbers. Documents say it of each paragraph.

import { inline, textBlock } from "./html-lines";

const notAtStart = /^(?:center|right|justify)$/;

/** Changes the elements in place. */
export function alignParagraphs(root: HTMLElement): void {
  for (const element of root.querySelectorAll<HTMLElement>("center, [align]"))
    element.style.textAlign ||= alignAttribute(element);
  alignWithin(root, "");
}

/** Of a table or picture, the attribute says where it stands itself. */
export function alignAttribute(element: Element): string {
  if (/^(?:TABLE|IMG)$/.test(element.tagName)) return "";
  const said = element.getAttribute("align")?.toLowerCase();
  if (said === undefined) return element.tagName === "CENTER" ? "center" : "";
  return /^[a-z]+$/.test(said) ? said : "";
}

function alignWithin(element: HTMLElement, outer: string): void {
  const align = element.style.textAlign || outer;
  if (textBlock.test(element.tagName)) {
    element.style.textAlign = align;
    return;
  }
  const inherited = notAtStart.test(align) ? align : "";
  let line: HTMLElement | undefined;
  for (const child of [...element.childNodes]) {
    if (isInLine(child)) {
      if (!inherited || (!line && !child.textContent!.trim())) continue;
      if (!line) child.replaceWith((line = paragraph(element, inherited)));
      line.append(child);
    } else {
      line = undefined;
      if (child instanceof HTMLElement) alignWithin(child, inherited);
    }
  }
}

function isInLine(node: Node): boolean {
  if (!(node instanceof HTMLElement)) return node instanceof Text;
  const isInline = inline.test(node.tagName) || node.tagName === "BR";
  return isInline && [...node.querySelectorAll("*")].every(isInLine);
}

function paragraph({ ownerDocument }: HTMLElement, align: string): HTMLElement {
  const line = ownerDocument.createElement("p");
  line.style.textAlign = align;
  return line;
}
