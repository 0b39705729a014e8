// The small editor of a comment's text. It holds only what comments may hold: an edit
// that would break one of their rules is refused with that rule's sentence.

import { Editor, Extension, Mark } from "@tiptap/core";
import type { Node } from "@tiptap/pm/model";
import { Plugin } from "@tiptap/pm/state";
import { StarterKit } from "@tiptap/starter-kit";
import type { CommentBody } from "../../../../documents/model/review-state";
import { longestCommentText, validateCommentBody } from "../../../../documents/review/comment-body";
import { commentLinkHref } from "../../../../documents/review/comment-link";
import { isListStart } from "../../../../documents/review/comment-structure";
import { cleanPasted } from "../entry/clean-pasted";
import { JoinKeys } from "../keys/join-keys";
import { toRecord } from "../model/records";
import { Strike, Subscript, Superscript } from "../schema/marks";
import { textStyle } from "../schema/text-style";
import {
  ListItem as DocumentItem,
  listsBeginAsTyped,
  OrderedList as DocumentList,
} from "../schema/text-blocks";
import { tablesAsLines } from "./tables-as-lines";

type CommentEditorOptions = {
  body: CommentBody;
  /** What screen readers say. */
  label: string;
  /** Takes the sentence of each refusal. */
  refused: (sentence: string) => void;
};

const longestPastedHtml = 512_000; // characters

export function createCommentEditor({ body, label, refused }: CommentEditorOptions): Editor {
  return new Editor({
    element: null,
    injectCSS: false,
    enableInputRules: listsBeginAsTyped,
    enablePasteRules: false,
    extensions: [
      StarterKit.configure({
        blockquote: false,
        bulletList: { keepMarks: true },
        code: false,
        codeBlock: false,
        heading: false,
        horizontalRule: false,
        link: false,
        listItem: false,
        listKeymap: false,
        orderedList: false,
        strike: false,
        trailingNode: false,
      }),
      Strike,
      Superscript,
      Subscript,
      ...textStyle,
      OrderedList.configure({ keepMarks: true }),
      ListItem,
      JoinKeys,
      CommentLink,
      commentBounds(refused),
    ],
    editorProps: {
      attributes: {
        class: "comment-edit-content",
        "aria-label": label,
        "aria-multiline": "true",
        spellcheck: "true",
      },
      transformPastedHTML: tablesAsLines,
      transformPasted: (slice) => cleanPasted(slice),
      handleDOMEvents: {
        paste: (_, event) => isTooLarge(event) && refusePaste(event, refused),
        click: (_, event) => void (isInLink(event.target) && event.preventDefault()),
      },
    },
    // Content that breaks the schema must fail here, not become an empty comment.
    onBeforeCreate: ({ editor }) => {
      editor.options.content = editor.schema.nodeFromJSON(body) as object;
    },
  });
}

/** The comment as it would be kept. */
export function commentBodyOf(doc: Node): CommentBody {
  return toRecord(doc) as unknown as CommentBody;
}

function isTooLarge({ clipboardData }: ClipboardEvent): boolean {
  const length = (type: string) => clipboardData?.getData(type).length ?? 0;
  return length("text/plain") > longestCommentText || length("text/html") > longestPastedHtml;
}

function refusePaste(event: Event, refused: (sentence: string) => void): true {
  event.preventDefault();
  refused("This paste exceeds the comment size limit.");
  return true;
}

function isInLink(target: EventTarget | null): boolean {
  return target instanceof Element && target.closest("a") !== null;
}

// ── What a comment may hold ──────────────────────────────────────────────────

const OrderedList = DocumentList.extend({
  addAttributes: () => ({
    start: {
      default: 1,
      parseHTML: (list: HTMLElement) => {
        const start = Number(list.getAttribute("start"));
        return isListStart(start) ? start : 1;
      },
    },
  }),
});

const ListItem = DocumentItem.extend({ content: "paragraph (bulletList | orderedList)*" });

const CommentLink = Mark.create({
  name: "link",
  inclusive: false,
  addAttributes: () => ({ href: { default: null, parseHTML: addressOf } }),
  // Text of a link that a comment may not hold is read as plain text.
  parseHTML: () => [{ tag: "a[href]", getAttrs: (link) => addressOf(link) !== null && null }],
  renderHTML: ({ mark }) => [
    "a",
    {
      href: commentLinkHref(mark.attrs.href),
      class: "comment-link",
      rel: "noopener noreferrer",
      target: "_blank",
    },
    0,
  ],
});

function addressOf(link: HTMLElement): string | null {
  try {
    return commentLinkHref(link.getAttribute("href"));
  } catch {
    return null;
  }
}

function commentBounds(refused: (sentence: string) => void) {
  const filterTransaction: NonNullable<Plugin["spec"]["filterTransaction"]> = (edit) => {
    if (!edit.docChanged) return true;
    try {
      validateCommentBody(commentBodyOf(edit.doc), { allowEmpty: true });
      return true;
    } catch (failure) {
      refused((failure as Error).message);
      return false;
    }
  };
  return Extension.create({
    name: "commentBounds",
    addProseMirrorPlugins: () => [new Plugin({ filterTransaction })],
  });
}
