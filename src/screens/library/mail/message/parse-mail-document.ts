// Turns the HTML of a letter into elements that may be shown: without scripts, and without
// anything that could be filled in or would reach out by itself. That takes its time, so the
// letters shown last are kept. They stay in a document of their own, where no picture loads.

import sanitiser from "dompurify";
import { plainLetterHtml } from "../../../../core/model/text/letter-html";
import { strangersText } from "../../../../core/model/text/strangers-text";

const mostLetters = 16;
const mostBytes = 4 * 1024 * 1024; // of their HTML, as it is held in memory
const largestLetter = 2 * 1024 * 1024; // bytes

const forbiddenElements = [
  ...["script", "iframe", "object", "embed", "form", "input", "button"],
  ...["link", "meta", "base", "title"],
  // None could play or do anything, or should. What they hold is shown.
  ...["audio", "video", "template", "marquee"],
];

/** The one shown last is at the end. */
const mailPreviewCache = new Map<string, DocumentFragment>();
let cachedBytes = 0;
/** Too large to be kept. But showing it takes several looks at it. */
let largeLetter: { text: string; fragment: DocumentFragment } | undefined;

/** The letter, to be changed as needed. */
export function parseMailDocument(html: string | null | undefined): DocumentFragment {
  return mailDocument(html).cloneNode(true) as DocumentFragment;
}

/** The letter, only to be read. */
export function mailDocument(html: string | null | undefined): DocumentFragment {
  const text = html ?? "";
  if (text === largeLetter?.text) return largeLetter.fragment;
  const cached = mailPreviewCache.get(text);
  const fragment = cached ?? sanitised(text);
  if (sizeOf(text) > largestLetter) {
    largeLetter = { text, fragment };
    return fragment;
  }
  largeLetter = undefined;
  if (cached) mailPreviewCache.delete(text);
  else cachedBytes += sizeOf(text);
  mailPreviewCache.set(text, fragment);
  for (const oldest of mailPreviewCache.keys()) {
    if (mailPreviewCache.size <= mostLetters && cachedBytes <= mostBytes) break;
    mailPreviewCache.delete(oldest);
    cachedBytes -= sizeOf(oldest);
  }
  return fragment;
}

function sanitised(html: string): DocumentFragment {
  const fragment = sanitiser.sanitize(plainLetterHtml(html), {
    RETURN_DOM_FRAGMENT: true,
    FORCE_BODY: true, // or a style at the beginning would get lost
    FORBID_TAGS: forbiddenElements,
    FORBID_ATTR: ["srcset"],
  });
  removePiledMarks(fragment!); // only XML can be beyond reading
  return fragment!;
}

/** Marks pile up on one letter also where each few of them stand in an element of their own. */
function removePiledMarks(fragment: DocumentFragment) {
  const texts = fragment.ownerDocument.createTreeWalker(fragment, NodeFilter.SHOW_TEXT);
  let before = "";
  while (texts.nextNode()) {
    const node = texts.currentNode as Text;
    const text = strangersText(before + node.data).slice(before.length);
    if (text !== node.data) node.data = text;
    before = (before + text).slice(-40); // as long as the marks that one letter may have
  }
}

function sizeOf(text: string): number {
  return 2 * text.length;
}
