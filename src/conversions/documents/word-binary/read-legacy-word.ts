// Opens binary Word files as plain text with its paragraphs, line breaks and page breaks.

import type { ModelReadResult } from "../../../core/model/document-model";
import type { BlockNode, InlineNode, RichDocument } from "../../../documents/model/rich-document";
import { withShortRuns } from "../short-runs";
import { legacyWordStoryText } from "./story-text";

export function readLegacyWord(bytes: Uint8Array): ModelReadResult<RichDocument> {
  const { text, notices } = legacyWordStoryText(bytes);
  const pages = text.split("\f").map(paragraphs);
  const content = pages.flatMap((page, i): BlockNode[] =>
    i === 0 ? page : [{ type: "pageBreak" }, ...page],
  );
  return {
    model: { kind: "document", doc: withShortRuns({ type: "doc", content }) },
    editable: true,
    reason: [
      "Converted binary Word text copy. Paragraph, line and page breaks are retained. Formatting, pictures, headers, notes, embedded objects and macros are not imported. Save this copy as DOCX; the original DOC or DOT file is unchanged.",
      ...notices,
    ].join(" "),
  };
}

function paragraphs(page: string): BlockNode[] {
  return page
    .replace(/\r$/, "")
    .split("\r")
    .map((text) => {
      const content = lines(text);
      return content.length > 0 ? { type: "paragraph", content } : { type: "paragraph" };
    });
}

function lines(paragraph: string): InlineNode[] {
  return paragraph
    .split(/[\v\n]/)
    .flatMap((text, i): InlineNode[] => [
      ...(i > 0 ? [{ type: "hardBreak" } as const] : []),
      ...(text !== "" ? [{ type: "text", text } as const] : []),
    ]);
}
