// The word in which the cursor stands.

type WordAtCursor = {
  word: string;
  /** Writes something else in its place, which can be undone. */
  replace(other: string): void;
};

const before = /[\p{L}\p{M}'’-]*$/u;
const behind = /^[\p{L}\p{M}'’-]*/u;

/** Nothing where spelling isn't checked, and where something is selected. */
export function wordAtCursor(owner: HTMLElement): WordAtCursor | undefined {
  if (!owner.spellcheck) return undefined;
  if (owner instanceof HTMLTextAreaElement || owner instanceof HTMLInputElement) {
    const { selectionStart: cursor, selectionEnd, value } = owner;
    if (cursor === null || cursor !== selectionEnd) return undefined;
    return wordIn(value, cursor, (start, end) => owner.setSelectionRange(start, end));
  }
  const selection = getSelection()!;
  const { focusNode: node, focusOffset } = selection;
  if (!selection.isCollapsed || !node || !owner.contains(node)) return undefined;
  return wordIn(...aroundCursor(node, focusOffset));
}

function wordIn(
  text: string,
  cursor: number,
  select: (start: number, end: number) => void,
): WordAtCursor | undefined {
  const start = cursor - before.exec(text.slice(0, cursor))![0].length;
  const end = cursor + behind.exec(text.slice(cursor))![0].length;
  if (start === end) return undefined;
  return {
    word: text.slice(start, end),
    replace(other) {
      select(start, end);
      document.execCommand("insertText", false, other);
    },
  };
}

/** A word may have letters of several looks, each a text of its own. */
function aroundCursor(node: Node, offset: number): Parameters<typeof wordIn> {
  const element = node instanceof Element ? node : node.parentElement!;
  const block = element.closest("p, h1, h2, h3, h4, h5, h6, pre, td, th, li, div") ?? element;
  const texts: Text[] = [];
  const walker = document.createTreeWalker(block, NodeFilter.SHOW_TEXT);
  while (walker.nextNode()) texts.push(walker.currentNode as Text);
  const range = document.createRange();
  range.setStart(block, 0);
  range.setEnd(node, offset);
  const cursor = range.toString().length;

  /** The text that holds this place, and where in it. */
  function place(at: number, isEnd: boolean): [Node, number] {
    for (const text of texts) {
      if (at < text.length || (isEnd && at === text.length)) return [text, at];
      at -= text.length;
    }
    return [block, block.childNodes.length];
  }
  return [
    texts.map(({ data }) => data).join(""),
    cursor,
    (start, end) => getSelection()!.setBaseAndExtent(...place(start, false), ...place(end, true)),
  ];
}
