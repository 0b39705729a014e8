// The web addresses that a letter leads to. In the letter itself nothing can be followed:
// they are offered beside it, each with the host that it really means.

import { mailDocument } from "./parse-mail-document";

export type MailLink = { address: string; label: string; host: string };

/** The address in order, for what may be opened in the user's browser. */
export function mailLinkUrl(text: string | null | undefined): string | undefined {
  if (!text || !/^https?:\/\//i.test(text) || !URL.canParse(text)) return undefined;
  const { href, username, password } = new URL(text);
  return username || password ? undefined : href;
}

/** Each address once, in the order of the letter. */
export function messageLinks(html: string): MailLink[] {
  const links = new Map<string, MailLink>();
  for (const anchor of mailDocument(html).querySelectorAll("a[href]")) {
    const address = mailLinkUrl(anchor.getAttribute("href"));
    if (!address || links.has(address)) continue;
    const label = anchor.textContent.trim() || address;
    links.set(address, { address, label, host: new URL(address).host });
  }
  return [...links.values()];
}
