// A test's page lays nothing out, and the editor wants to scroll to the selection.

Object.assign(Range.prototype, {
  getClientRects: () => [],
  getBoundingClientRect: () => new DOMRect(),
});
Element.prototype.scrollIntoView ??= () => {};

export {};
