// Writes lists with their bullets and numbers. Each level stands further in than the one around it.

import type {
  BulletListNode,
  ListItemNode,
  OrderedListNode,
} from "../../../../documents/model/rich-document";

const levels = [1, 2, 3, 4, 5, 6, 7, 8, 9, 10]; // all that programs know
const indent = 0.25; // inches

const styles = {
  bulletList: { name: "TamwickBullets", element: "bullet", look: `text:bullet-char="•"` },
  orderedList: {
    name: "TamwickNumbers",
    element: "number",
    look: `style:num-format="1" style:num-suffix="."`,
  },
};

type OpenList = { style: string; id?: string };

/** An item that goes on behind a table is a header there, which has no number. */
type OpenItem = { list: OpenList; element: "list-item" | "list-header" };

export function odtListWriter() {
  const used = new Set<keyof typeof styles>();
  let open: OpenItem[] = []; // from the outermost
  let continued = 0;

  return {
    list(
      { type, attrs, content = [] }: BulletListNode | OrderedListNode,
      write: (item: ListItemNode) => string,
    ): string {
      used.add(type);
      const list: OpenList = { style: `text:style-name="${styles[type].name}"` };
      const start = attrs && "start" in attrs ? (attrs.start ?? 1) : 1;
      const items = content.map((item, at) => {
        const first = at === 0 && start !== 1 ? ` text:start-value="${start}"` : "";
        const own: OpenItem = { list, element: "list-item" };
        open.push(own);
        const written = write(item);
        open.pop();
        return `<text:list-item${first}>${written}</text:${own.element}>`;
      });
      const id = list.id ? ` xml:id="${list.id}"` : "";
      return `<text:list${id} ${list.style}>${items.join("")}</text:list>`;
    },

    /** Other programs leave out a table in a list: the lists end before it, and go on behind it. */
    betweenLists(writeTable: () => string): string {
      const around = open;
      open = [];
      const table = writeTable();
      open = around;
      const ends = around.map(({ element }) => `</text:${element}></text:list>`).toReversed();
      const starts = around.map((item) => {
        item.element = "list-header";
        const { list } = item;
        list.id ??= `list${(continued += 1)}`;
        return `<text:list ${list.style} text:continue-list="${list.id}"><text:list-header>`;
      });
      return [...ends, table, ...starts].join("");
    },

    definitions: () => [...used].map(definition).join(""),
  };
}

function definition(type: keyof typeof styles): string {
  const { name, element, look } = styles[type];
  const written = levels.map((level) => {
    const left = (level * 2 * indent).toFixed(2);
    return (
      `<text:list-level-style-${element} text:level="${level}" ${look}>` +
      `<style:list-level-properties text:list-level-position-and-space-mode="label-alignment">` +
      `<style:list-level-label-alignment text:label-followed-by="listtab" fo:margin-left="${left}in" fo:text-indent="-${indent}in"/>` +
      `</style:list-level-properties></text:list-level-style-${element}>`
    );
  });
  return `<text:list-style style:name="${name}">${written.join("")}</text:list-style>`;
}
