// An input method may write into what the editor has drawn, and the toolkit then reads that
// place as strangers' HTML. Comments, tracked changes and sizes can't be told from HTML. So
// the editor knows which mark it has drawn an element for.

import { Extension } from "@tiptap/core";
import {
  DOMParser,
  DOMSerializer,
  type Mark,
  type Schema,
  type TagParseRule,
} from "@tiptap/pm/model";
import { Plugin } from "@tiptap/pm/state";

const drawnMarks = new WeakMap<Node, Mark>();

export const DrawnMarks = Extension.create({
  name: "drawnMarks",
  /** Not by the plugin: plugins join after all is drawn, and it would be drawn a second time. */
  onBeforeCreate() {
    const { extensionManager, schema } = this.editor;
    const markViews = Object.fromEntries(Object.keys(schema.marks).map((name) => [name, draw]));
    Object.defineProperty(extensionManager, "markViews", { value: markViews });
  },
  addProseMirrorPlugins() {
    return [new Plugin({ props: { domParser: parserOfEdits(this.editor.schema) } })];
  },
});

function draw(mark: Mark, _view: unknown, isInline: boolean) {
  const drawn = DOMSerializer.renderSpec(document, mark.type.spec.toDOM!(mark, isInline));
  const dom = drawn.dom as HTMLElement;
  drawnMarks.set(dom, mark);
  if (mark.type.name === "link") {
    // To the browser, the edges of a link are outside it: an input method would leave there
    // what it has begun.
    dom.removeAttribute("href");
    dom.role = "link";
  }
  return { ...drawn, dom };
}

type ParseOptions = NonNullable<Parameters<DOMParser["parse"]>[1]> & {
  /** Of the toolkit's view, but not among its types. */
  ruleFromNode?: (node: Node) => Partial<TagParseRule> | null | undefined;
};

function parserOfEdits(schema: Schema): DOMParser {
  return new (class extends DOMParser {
    parse(place: Node, options: ParseOptions = {}) {
      const ruleFromNode = (node: Node) => options.ruleFromNode?.(node) ?? ruleOfMark(node);
      return super.parse(place, { ...options, ruleFromNode } as ParseOptions);
    }
  })(schema, DOMParser.fromSchema(schema).rules);
}

function ruleOfMark(node: Node): Partial<TagParseRule> | null {
  const mark = drawnMarks.get(node);
  return mark ? { mark: mark.type.name, attrs: mark.attrs } : null;
}
