/** Whether the user can see what stands there. A section may be hidden, or gone by now. */
export function isInSight(element: Element | null): boolean {
  return !!element?.isConnected && !element.closest("[hidden]");
}
