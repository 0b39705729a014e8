// What was last copied or cut in one of the window's documents. HTML has no
// place for notes, citations and much of a paragraph's settings, so between our own
// editors the content itself is pasted; the HTML only says that it is still the latest.

import type { Editor } from "@tiptap/core";
import { DOMParser, DOMSerializer, Fragment, Slice, type Schema } from "@tiptap/pm/model";
import { hiddenMark } from "../tracking/hidden-text";
import { withoutChanges } from "./plain-changes";
import { prepareHtml } from "./prepare-html";

/** The attribute with which the HTML says so. */
export const ownCopy = "data-tamwick-copy";

let copied: { token: string; content: Fragment; text: string } | undefined;

/**
 * For the editor's property of this name. Changes that show as ordinary text are written as
 * such: other programs would underline them and strike them out.
 */
export function clipboardSerializer(editor: Editor): DOMSerializer {
  const serializer = DOMSerializer.fromSchema(editor.schema);
  return new (class extends DOMSerializer {
    serializeFragment(content: Fragment, options?: { document?: Document }) {
      const shown = hiddenMark(editor.state.doc) ? withoutChanges(content) : content;
      const html = serializer.serializeFragment(shown, options) as DocumentFragment;
      copied = { token: crypto.randomUUID(), content, text: textOf(html) };
      html.firstElementChild?.setAttribute(ownCopy, copied.token);
      return html;
    }
  })(serializer.nodes, serializer.marks);
}

/** For the start of dragging: the clipboard still holds what was copied before. */
export function keepCopied(): void {
  const before = copied;
  queueMicrotask(() => (copied = before)); // when the toolkit has written out what is dragged
}

/** For the editor's property of this name. */
export function clipboardParser(schema: Schema): DOMParser {
  const { rules } = DOMParser.fromSchema(schema);
  return new (class extends DOMParser {
    parseSlice(html: HTMLElement, options?: Parameters<DOMParser["parseSlice"]>[1]) {
      const token = html.querySelector(`[${ownCopy}]`)?.getAttribute(ownCopy);
      // Editors in web pages keep the token on a text that is changed there and copied back.
      if (copied && token === copied.token && textOf(html) === copied.text)
        return Slice.maxOpen(inSchema(copied.content, schema));
      prepareHtml(html);
      return super.parseSlice(html, options);
    }
  })(schema, rules);
}

/** On its way, HTML may get other blanks. */
const textOf = ({ textContent }: Node) => textContent!.replace(/\s+/g, "");

/** Every editor has a schema of its own. */
function inSchema(content: Fragment, schema: Schema): Fragment {
  const isOwn = content.firstChild?.type.schema === schema;
  return isOwn ? content : Fragment.fromJSON(schema, content.toJSON());
}
