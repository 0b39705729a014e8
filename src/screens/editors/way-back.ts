/**
 * Leads the keyboard back to this element, or to what stands around it: the editor of a cell
 * may be gone by then.
 */
export function wayBack(element: Element | null): () => void {
  const places = [element, element?.parentElement?.closest("[tabindex]")];
  return () => {
    const place = places.find((place) => place?.isConnected);
    // Scrolling to a long text would show its start instead of the place in work.
    if (place instanceof HTMLElement) place.focus({ preventScroll: true });
  };
}
