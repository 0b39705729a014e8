// Brings HTML of other programs into the form that the editor itself writes: the look of
// text stands on the text, whichever element around it said so.

import type { TextStyleAttributes } from "../../../../documents/model/rich-document";
import { readTextStyle, textStyleHtml } from "../schema/text-style";

const inline = /^(?:A|ABBR|B|BIG|CITE|CODE|EM|FONT|I|MARK|S|SMALL|SPAN|STRONG|SUB|SUP|U)$/;
const textBlock = /^(?:P|H[1-6]|PRE)$/;

/** Changes the elements in place. They belong to no page. */
export function prepareHtml(root: HTMLElement): void {
  for (const element of root.querySelectorAll<HTMLElement>("[align]"))
    element.style.textAlign ||= element.getAttribute("align")!.toLowerCase();
  styleText(root, {});
}

function styleText(element: HTMLElement, around: TextStyleAttributes): void {
  const own = { ...fontAttributes(element), ...readTextStyle(element) };
  // A page's own ground is not the shading of its words.
  if (!inline.test(element.tagName)) delete own.backgroundColor;
  const style = { ...around, ...own };
  for (const child of [...element.childNodes]) {
    if (child instanceof Text) setStyle(child, style);
    if (!(child instanceof HTMLElement)) continue;
    if (child.style.display === "none") child.remove();
    else styleText(child, style);
  }
  for (const name of ["color", "background-color", "font-family", "font-size"])
    element.style.removeProperty(name);
}

function fontAttributes(element: HTMLElement): TextStyleAttributes {
  if (!(element instanceof HTMLFontElement)) return {};
  const span = element.ownerDocument.createElement("span");
  span.style.color = element.color;
  span.style.fontFamily = element.face;
  return readTextStyle(span);
}

function setStyle(text: Text, style: TextStyleAttributes): void {
  const parent = text.parentElement!.tagName;
  // Blanks between blocks are no text, and must not become any.
  const isText = /\S/.test(text.data) || inline.test(parent) || textBlock.test(parent);
  if (!isText || Object.keys(style).length === 0) return;
  const span = text.ownerDocument.createElement("span");
  for (const [name, value] of Object.entries(textStyleHtml(style))) span.setAttribute(name, value);
  text.replaceWith(span);
  span.append(text);
}
