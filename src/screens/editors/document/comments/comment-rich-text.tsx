// The text of a comment as it was written.

import type { CSSProperties, MouseEvent, ReactNode } from "react";
import { documentFontFamily } from "../../../../documents/model/font-family";
import { ligatureCss } from "../../../../documents/model/ligatures";
import type {
  CommentBlock,
  CommentInline,
  CommentListItem,
  CommentTextMark,
  DocumentComment,
} from "../../../../documents/model/review-state";
import type { TextStyleAttributes } from "../../../../documents/model/rich-document";
import { commentBody } from "../../../../documents/review/comment-body";
import { commentLinkHref } from "../../../../documents/review/comment-link";

type OpenLink = (address: string) => void;

type CommentRichTextProps = {
  comment: Pick<DocumentComment, "text" | "body">;
  onOpenLink: OpenLink;
};

export function CommentRichText({ comment, onOpenLink }: CommentRichTextProps) {
  const blocks = commentBody(comment).content;
  return (
    <div className="comment-rich-text">{blocks.map((block, i) => draw(block, i, onOpenLink))}</div>
  );
}

/** The key is the place among its siblings: comments don't change in place. */
function draw(
  node: CommentBlock | CommentListItem | CommentInline,
  key: number,
  onOpenLink: OpenLink,
): ReactNode {
  const content = () =>
    "content" in node && node.content?.map((child, i) => draw(child, i, onOpenLink));
  switch (node.type) {
    case "paragraph":
      return <p key={key}>{content()}</p>;
    case "bulletList":
      return <ul key={key}>{content()}</ul>;
    case "orderedList":
      return (
        <ol key={key} start={node.attrs?.start ?? 1}>
          {content()}
        </ol>
      );
    case "listItem":
      return <li key={key}>{content()}</li>;
    case "hardBreak":
      return <br key={key} />;
    case "text":
      return (
        <span key={key}>
          {(node.marks ?? []).reduce<ReactNode>(
            (inner, mark) => drawMark(mark, inner, onOpenLink),
            node.text,
          )}
        </span>
      );
  }
}

function drawMark(mark: CommentTextMark, inner: ReactNode, onOpenLink: OpenLink): ReactNode {
  switch (mark.type) {
    case "bold":
      return <strong>{inner}</strong>;
    case "italic":
      return <em>{inner}</em>;
    case "underline":
      return <u>{inner}</u>;
    case "strike":
      return <s>{inner}</s>;
    case "superscript":
      return <sup>{inner}</sup>;
    case "subscript":
      return <sub>{inner}</sub>;
    case "textStyle":
      return <span style={textCss(mark.attrs ?? {})}>{inner}</span>;
    case "link": {
      const address = commentLinkHref(mark.attrs.href);
      const open = (event: MouseEvent) => {
        event.preventDefault();
        onOpenLink(address);
      };
      return (
        <a href={address} title={address} rel="noopener noreferrer" onClick={open}>
          {inner}
        </a>
      );
    }
  }
}

function textCss(attrs: TextStyleAttributes): CSSProperties {
  return {
    color: attrs.color ?? undefined,
    backgroundColor: attrs.backgroundColor ?? undefined,
    fontFamily: attrs.fontFamily ? documentFontFamily(attrs.fontFamily) : undefined,
    fontSize: attrs.fontSize ?? undefined,
    fontVariantLigatures: ligatureCss(attrs.ligatures),
  };
}
