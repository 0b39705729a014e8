// Documents of plain paragraphs, as tests of macros write them and read them back.

import type { RichDocument } from "../../../../documents/model/rich-document";
import { frozen } from "../../../../workbook/testing/frozen";

/** A paragraph for each text. "#" makes it a heading; a line feed is a line break. */
export function plainDocument(...texts: string[]): RichDocument {
  const content = texts.map((text) => {
    const inline = (text.replace(/^#/, "").match(/\n|[^\n]+/g) ?? []).map((part) =>
      part === "\n" ? { type: "hardBreak" as const } : { type: "text" as const, text: part },
    );
    const filled = inline.length > 0 ? { content: inline } : {};
    return text.startsWith("#")
      ? { type: "heading" as const, attrs: { level: 1 }, ...filled }
      : { type: "paragraph" as const, ...filled };
  });
  return frozen<RichDocument>({ kind: "document", doc: { type: "doc", content } });
}

/** The reverse of `plainDocument`. */
export function plainTexts({ doc }: RichDocument): string[] {
  return (doc.content ?? []).map((block) => {
    const text = (block.content ?? []).map((node) => node.text ?? "\n").join("");
    return block.type === "heading" ? `#${text}` : text;
  });
}
