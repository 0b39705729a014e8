/**
 * Does work that changes heights, and leaves what begins the view where it stands. Browsers
 * do so themselves, but not reliably while the text has the keyboard.
 */
export function keepView(text: HTMLElement, work: () => void): void {
  const area = text.closest(".document-scroll")!;
  const { top } = area.getBoundingClientRect();
  const first = [...text.children].find((block) => block.getBoundingClientRect().bottom > top);
  const before = first?.getBoundingClientRect().top;
  work();
  const moved = first ? first.getBoundingClientRect().top - before! : 0;
  if (moved !== 0) area.scrollBy({ top: moved });
}
