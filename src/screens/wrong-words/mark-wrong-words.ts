// Marks the wrong words of a text that can be edited. The browser's own marks come only where
// somebody types, and go when a paragraph is drawn anew.

import { zezavavRequest } from "../zezavav-request";
import { ParagraphText } from "./paragraph-text";
import "./wrong-words.css";

const delay = 300; // ms after a change
const paragraphs = "p, h1, h2, h3, h4, h5, h6, pre, .cm-line";

const name = "wrong-word"; // of the marks, also in the style sheet
const isWrong = new Map<string, boolean>();

/** As long as its attribute "spellcheck" is true. */
export function markWrongWords(surface: HTMLElement): () => void {
  const marks = CSS.highlights.get(name) ?? new Highlight();
  CSS.highlights.set(name, marks);
  const marked = new Map<Element, Range[]>();
  const waiting = new Set<Element>();
  let unfinished: Element | undefined; // where a word is being typed
  let timer: ReturnType<typeof setTimeout> | undefined;

  // The browser goes through all marks at each key, and a long text may have thousands.
  const sight = new IntersectionObserver((entries) => {
    for (const { target, isIntersecting } of entries)
      for (const range of marked.get(target) ?? [])
        if (isIntersecting) marks.add(range);
        else marks.delete(range);
  });

  function checkSoon(changed: Iterable<Element>) {
    for (const paragraph of changed) waiting.add(paragraph);
    timer ??= setTimeout(check, delay);
  }

  async function check() {
    timer = undefined;
    const texts = [...waiting].map((paragraph) => new ParagraphText(paragraph));
    waiting.clear();
    await learn(texts.flatMap(({ words }) => words));
    unmark([...marked.keys()].filter((paragraph) => !surface.contains(paragraph)));
    for (const text of texts)
      if (text.paragraph.isConnected && !waiting.has(text.paragraph)) mark(text);
  }

  function mark(text: ParagraphText) {
    unmark([text.paragraph]);
    if (!surface.spellcheck || !surface.isContentEditable) return;
    const wrong = text.ranges((word) => isWrong.get(word)!);
    const finished = wrong.filter((range) => !endsAtCursor(range));
    if (finished.length < wrong.length) unfinished = text.paragraph;
    marked.set(text.paragraph, finished);
    if (finished.length > 0) sight.observe(text.paragraph);
  }

  function unmark(gone: Element[]) {
    for (const paragraph of gone) {
      marked.get(paragraph)?.forEach((range) => marks.delete(range));
      marked.delete(paragraph);
      sight.unobserve(paragraph);
    }
  }

  function finishWord() {
    if (unfinished) checkSoon([unfinished]);
    unfinished = undefined;
  }

  const observer = new MutationObserver((changes) => checkSoon(changes.flatMap(changedBy)));
  observer.observe(surface, {
    subtree: true,
    childList: true,
    characterData: true,
    attributeFilter: ["spellcheck", "contenteditable"],
  });
  document.addEventListener("selectionchange", finishWord);
  checkSoon(surface.querySelectorAll(paragraphs));

  return () => {
    clearTimeout(timer);
    observer.disconnect();
    sight.disconnect();
    document.removeEventListener("selectionchange", finishWord);
    unmark([...marked.keys()]);
  };
}

function changedBy({ type, target, addedNodes }: MutationRecord): Element[] {
  const element = target instanceof Element ? target : target.parentElement;
  const own = element?.closest(paragraphs);
  if (own) return [own];
  const whole = type === "attributes" ? [target] : [...addedNodes];
  return whole
    .filter((node) => node instanceof Element)
    .flatMap((node) => [
      ...(node.matches(paragraphs) ? [node] : node.querySelectorAll(paragraphs)),
    ]);
}

function endsAtCursor({ endContainer, endOffset }: Range): boolean {
  const { isCollapsed, focusNode, focusOffset } = getSelection()!;
  return isCollapsed && focusNode === endContainer && focusOffset === endOffset;
}

async function learn(words: string[]) {
  const unknown = [...new Set(words)].filter((word) => !isWrong.has(word));
  if (unknown.length === 0) return;
  const wrong = new Set(await zezavavRequest("wrongWords", { words: unknown }));
  for (const word of unknown) isWrong.set(word, wrong.has(word));
}
