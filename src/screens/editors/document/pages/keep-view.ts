/**
 * Does work that changes heights, and leaves the block with the cursor where it stands, or what
 * begins the view when that is out of sight. Browsers do so themselves, but not reliably while
 * the text has the keyboard.
 */
export function keepView(text: HTMLElement, work: () => void): void {
  const area = text.closest(".document-scroll")!;
  const { top, bottom } = area.getBoundingClientRect();
  const inView = [...text.children].filter((block) => {
    const place = block.getBoundingClientRect();
    return place.bottom > top && place.top < bottom;
  });
  const cursor = getSelection()?.focusNode ?? null;
  const kept = inView.find((block) => block.contains(cursor)) ?? inView[0];
  const before = kept?.getBoundingClientRect().top;
  work();
  const moved = kept ? kept.getBoundingClientRect().top - before! : 0;
  if (moved !== 0) area.scrollBy({ top: moved });
}
