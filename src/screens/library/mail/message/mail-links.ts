// The web addresses that a letter leads to. In the letter itself nothing can be followed:
// they are offered beside it, each with the host that it really means.

import { parseUrl } from "../../../../core/model/parse-url";
import { withoutPiledMarks } from "../../../../core/model/text/strangers-text";
import { mailDocument } from "./parse-mail-document";

const longestLabel = 1_000; // in UTF-16 units, and much more than is seen

export type MailLink = { address: string; label: string; host: string };

/** The address in order, for what may be opened in the user's browser. */
export function mailLinkUrl(text: string | null | undefined): string | undefined {
  return webAddress(text)?.href;
}

function webAddress(text: string | null | undefined): URL | undefined {
  const url = text && /^https?:\/\//i.test(text) ? parseUrl(text) : undefined;
  return url?.username || url?.password ? undefined : url;
}

/** Each address once, in the order of the letter. */
export function messageLinks(html: string): MailLink[] {
  const links = new Map<string, MailLink>();
  const seen = new Set<string>();
  for (const anchor of mailDocument(html).querySelectorAll("a[href]")) {
    const written = anchor.getAttribute("href")!;
    if (seen.has(written)) continue; // most of a newsletter leads to the same few places
    seen.add(written);
    const { href: address, hostname: host } = webAddress(written) ?? {};
    if (!address || !host || links.has(address)) continue;
    const label = beginningOf(anchor).trim() || address;
    links.set(address, { address, label, host });
  }
  return [...links.values()];
}

/** Links may lie in each other by the thousand, each around the whole letter. */
function beginningOf(anchor: Element): string {
  const texts = anchor.ownerDocument.createTreeWalker(anchor, NodeFilter.SHOW_TEXT);
  let label = "";
  while (label.length < longestLabel && texts.nextNode())
    label += withoutPiledMarks((texts.currentNode as Text).data.slice(0, longestLabel));
  return label;
}
