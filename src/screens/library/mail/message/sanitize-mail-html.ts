// Prepares a letter for its frame: what scrolled lies open, nothing leads anywhere, and remote
// pictures are either those that the main process has fetched, or a word in their place.

import { isPictureAddress } from "../../../../core/model/mail-pictures";
import { removeEffects } from "./calm-effects";
import { mailLinkUrl } from "./mail-links";
import { parseMailDocument } from "./parse-mail-document";
import { releaseScrollLimits } from "./release-scroll-limits";
import { loadableImage, mailImageSlots, type ImageSources } from "./remote-images";
import { linkMark, styleLinks } from "./style-links";

/** In columns and rows. Thousands of cells that span thousands take a browser minutes. */
const widestCell = 100;
/** How many places all cells together may take beyond their own: far more than any letter needs. */
const mostSpanned = 100_000;

type PreparedMail = {
  fragment: DocumentFragment;
  /** The server has written the letter anew, in its own plain way. */
  native: boolean;
};

export function sanitizeMailHtml(html: string, sources: ImageSources): PreparedMail {
  const fragment = parseMailDocument(html);
  releaseScrollLimits(fragment);
  removeEffects(fragment);
  limitSpans(fragment);
  const native = fragment.querySelector('[data-mail-presentation="native"]') !== null;
  showBackgrounds(fragment, sources);
  disableLinks(fragment, { native, isStyled: !native && styleLinks(fragment) });
  for (const image of fragment.querySelectorAll("img")) showImage(image, sources);
  return { fragment, native };
}

function limitSpans(fragment: DocumentFragment) {
  let spanned = 0;
  for (const cell of fragment.querySelectorAll<HTMLTableCellElement>("td, th")) {
    const widest = spanned < mostSpanned ? widestCell : 1;
    if (cell.colSpan > widest) cell.colSpan = widest;
    if (cell.rowSpan > widest) cell.rowSpan = widest;
    spanned += cell.colSpan * cell.rowSpan - 1;
  }
}

function showBackgrounds(fragment: DocumentFragment, sources: ImageSources) {
  const slots = mailImageSlots(fragment);
  const shown = (style: string) =>
    style.replace(/var\(\s*--tamwick-mail-image-(\d+)\s*\)/g, (_, index: string) => {
      const address = slots[Number(index)];
      const image = address && loadableImage(sources, address);
      return image ? `url(${JSON.stringify(image)})` : "none";
    });
  for (const style of fragment.querySelectorAll("style"))
    style.textContent = shown(style.textContent);
  for (const element of fragment.querySelectorAll('[style*="--tamwick-mail-image-"]'))
    element.setAttribute("style", shown(element.getAttribute("style")!));
  for (const element of fragment.querySelectorAll("[data-mail-images]"))
    element.removeAttribute("data-mail-images");
}

function disableLinks(
  fragment: DocumentFragment,
  { native, isStyled }: { native: boolean; isStyled: boolean },
) {
  for (const anchor of fragment.querySelectorAll("a")) {
    if (anchor.namespaceURI !== fragment.ownerDocument.documentElement.namespaceURI) continue;
    if (native && mailLinkUrl(anchor.getAttribute("href"))) {
      for (const name of ["target", "ping", "download"]) anchor.removeAttribute(name);
      anchor.setAttribute("aria-disabled", "true");
      continue;
    }
    const text = fragment.ownerDocument.createElement("span");
    for (const name of ["style", "class", "title"])
      if (anchor.hasAttribute(name)) text.setAttribute(name, anchor.getAttribute(name)!);
    if (isStyled) text.setAttribute(linkMark, "");
    text.append(...anchor.childNodes);
    anchor.replaceWith(text);
  }
  // Drawings and image maps have links, too, each in its own way.
  for (const element of fragment.querySelectorAll("[*|href], [xlink\\:href]"))
    for (const { name } of [...element.attributes])
      if (/^(.*:)?href$/.test(name)) element.removeAttribute(name);
}

/** One with a source of its own stays: the frame's policy decides whether it loads. */
function showImage(image: HTMLImageElement, sources: ImageSources) {
  const address = image.getAttribute("data-remote-src");
  if (isPictureAddress(address)) {
    image.setAttribute("src", loadableImage(sources, address) ?? "");
    image.setAttribute("referrerpolicy", "no-referrer");
  }
  if (image.getAttribute("src")) {
    image.removeAttribute("data-remote-src");
    return;
  }
  const placeholder = image.ownerDocument.createElement("span");
  placeholder.className = "mail-image-placeholder";
  // Pictures that only decorate say so by an empty text.
  placeholder.textContent = image.getAttribute("alt") ?? "Image";
  image.replaceWith(placeholder);
}
