// Where somebody asks for the menu over a text, and what can be done with the text there.

export type TextPlace = {
  /** Has the keyboard while the text is in work. */
  owner: HTMLElement;
  canChange: boolean;
  hasSelection: boolean;
};

const types = ["text", "search", "url", "email", "password", "number", "tel"];
const fields = ["textarea", "input:not([type])", ...types.map((type) => `input[type=${type}]`)];

/** Nothing where there is no text to be changed and none selected. */
export function textPlace(element: Element): TextPlace | undefined {
  // It asks for the menu only where something is selected.
  if (element instanceof HTMLIFrameElement)
    return { owner: element, canChange: false, hasSelection: true };
  const field = element.closest<HTMLInputElement>(fields.join());
  if (field && !field.matches(".unseen")) {
    const { selectionStart, selectionEnd, value } = field;
    // Numbers and addresses tell nothing about their selection.
    const hasSelection = selectionStart === null ? value !== "" : selectionStart !== selectionEnd;
    return { owner: field, canChange: !field.readOnly && !field.disabled, hasSelection };
  }
  const cells = element.closest<HTMLElement>("[role=grid]");
  const owner = document.activeElement as HTMLElement;
  if (cells?.contains(owner))
    return { owner, canChange: cells.ariaReadOnly !== "true", hasSelection: true };
  const text = element.closest<HTMLElement>("[contenteditable=true]");
  const selection = getSelection();
  // Pictures and cells are selected in a way that the browser doesn't know.
  const hasSelection =
    selection?.isCollapsed === false ||
    text?.querySelector(".ProseMirror-selectednode, .selectedCell") != null;
  if (text) return { owner: text, canChange: text.ariaReadOnly !== "true", hasSelection };
  const isSelected = hasSelection && selection!.containsNode(element, true);
  return isSelected ? { owner, canChange: false, hasSelection } : undefined;
}
