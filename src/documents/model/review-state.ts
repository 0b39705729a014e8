// What a document remembers of its review: whether changes are tracked, by whom,
// how they are shown, and the comments with their replies. The text carries the
// other half, the marks that anchor comments and record changes.

import type {
  HardBreakNode,
  LinkMark,
  SimpleMark,
  SimpleMarkType,
  TextNode,
  TextStyleMark,
} from "./rich-document";

export type ReviewDisplay = "markup" | "final" | "original";

export type DocumentReview = {
  enabled?: boolean; // changes are tracked
  author?: string;
  display?: ReviewDisplay;
  comments?: DocumentComment[]; // roots and replies together, in any order
  commentFormatting?: CommentTextMark[]; // how comment text looks where a run says nothing else
};

/** A review with every default filled in. */
export type FullReview = Required<Omit<DocumentReview, "commentFormatting">> &
  Pick<DocumentReview, "commentFormatting">;

export type DocumentComment = {
  id: number; // 1 to 2,147,483,647, one range with tracked changes
  text: string;
  author: string;
  date: string; // as in 2024-05-31T09:00:00Z
  resolved: boolean;
  body?: CommentBody | null; // its plain text is `text`
  parentId?: number; // a reply names its root comment; replies have no replies
  durableId?: string; // eight hexadecimal digits, kept by newer Word files
  dateUtc?: string;
  initials?: string;
};

// ── The rich text of a comment ───────────────────────────────────────────────

export type CommentBody = {
  type: "doc";
  attrs?: EmptyAttributes;
  content: CommentBlock[];
};

export type CommentBlock = CommentParagraph | CommentBulletList | CommentOrderedList;

export type CommentParagraph = {
  type: "paragraph";
  attrs?: EmptyAttributes;
  content?: CommentInline[];
};
type CommentBulletList = {
  type: "bulletList";
  attrs?: EmptyAttributes;
  content: CommentListItem[];
};
type CommentOrderedList = {
  type: "orderedList";
  attrs?: { start?: number | null; type?: "1" | null };
  content: CommentListItem[];
};
/** One paragraph, then nested lists only. */
export type CommentListItem = {
  type: "listItem";
  attrs?: EmptyAttributes;
  content: CommentBlock[];
};

export type CommentInline =
  | (Pick<TextNode, "type" | "text"> & { marks?: CommentTextMark[] })
  | (Pick<HardBreakNode, "type"> & { marks?: CommentTextMark[]; text?: undefined });

export type CommentTextMark =
  (SimpleMark & { type: Exclude<SimpleMarkType, "code"> }) | TextStyleMark | LinkMark;

type EmptyAttributes = Record<string, null>;
