// Brings HTML of other programs into the form that the editor itself writes: the look of
// text stands on the text, whichever element around it said so.

import type { TextStyleAttributes } from "../../../../documents/model/rich-document";
import { cssColor } from "../schema/css-values";
import { readTextStyle, textStyleHtml } from "../schema/text-style";
import { inline, keepLines, textBlock } from "./html-lines";
import { alignParagraphs } from "./text-alignment";

const heading = /^H[1-6]$/;
const programText = /^(?:PRE|CODE)$/;

/** Changes the elements in place. They belong to no page. */
export function prepareHtml(root: HTMLElement): void {
  alignParagraphs(root);
  keepLines(root);
  styleText(root, {}, { page: pageGround(root), isDark: false });
  // The editor reads deleted text as struck out, so that both look as in a browser.
  for (const added of root.querySelectorAll("ins")) added.style.textDecoration ||= "underline";
}

/** What text stands on where it comes from. Documents have no ground but white. */
type Ground = { page: string; isDark: boolean };

/** The browser says it of each piece that it copies: of plain text in a span of its own. */
function pageGround(root: HTMLElement): string {
  const plain = root.querySelector<HTMLElement>(`span[style*="display: inline !important"]`);
  return cssColor(plain?.style.backgroundColor ?? "") ?? "#ffffff";
}

function styleText(element: HTMLElement, outer: TextStyleAttributes, ground: Ground): void {
  const around = { ...outer };
  // Headings are as large as their level says, whatever the text around them is.
  if (heading.test(element.tagName)) delete around.fontSize;
  // Program text keeps its letters of one width.
  if (programText.test(element.tagName)) delete around.fontFamily;
  const own = { ...fontAttributes(element), ...readTextStyle(element, around) };
  const shading = own.backgroundColor;
  if (shading && isGround(shading, element, ground)) {
    ground = { ...ground, isDark: isDark(shading) };
    delete own.backgroundColor;
  }
  const style = { ...around, ...own };
  const onWhite = ground.isDark && !isReadable(style) ? { ...style, color: undefined } : style;
  for (const child of [...element.childNodes]) {
    if (child instanceof Text) setStyle(child, onWhite);
    if (!(child instanceof HTMLElement)) continue;
    if (child.style.display === "none") child.remove();
    else styleText(child, style, ground);
  }
  for (const name of ["color", "background-color", "font-family", "font-size"])
    element.style.removeProperty(name);
}

/** Rather than the shading of words. */
function isGround(color: string, { tagName }: HTMLElement, ground: Ground): boolean {
  return !inline.test(tagName) || color === ground.page || (ground.isDark && isDark(color));
}

function isReadable({ color, backgroundColor }: TextStyleAttributes): boolean {
  return !color || !!backgroundColor || isDark(color);
}

function isDark(color: string): boolean {
  const [red, green, blue] = [1, 3, 5].map((i) => Number.parseInt(color.slice(i, i + 2), 16));
  return red! * 0.3 + green! * 0.59 + blue! * 0.11 < 128;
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
  if (!isText || Object.values(style).every((value) => value == null)) return;
  const span = text.ownerDocument.createElement("span");
  for (const [name, value] of Object.entries(textStyleHtml(style))) span.setAttribute(name, value);
  text.replaceWith(span);
  span.append(text);
}
