// The contents and the list of sources, as they are when the document is saved. Word
// makes the contents anew when it opens the file.

import { bibliographyLabel, listedHeadings } from "../../model/references";
import { plainRun, runText, word } from "./markup";
import { paragraph, paragraphFormat } from "./paragraphs";
import type { Writing } from "./writing";

/** Spaced like the paragraphs of the text. */
const usual = paragraphFormat({}, { quotes: 0 });

export function writeContents(levels: number, { references, counts }: Writing): string {
  counts.contents += 1;
  const { begin, end } = contentsField(levels);
  const listed = listedHeadings(references.headings, levels);
  const entries = listed.map(({ level, title, href }, index) => {
    const link = word("hyperlink", { anchor: href, history: 1 }, `<w:r>${runText(title)}</w:r>`);
    const content = (index === 0 ? begin : "") + link + (index === listed.length - 1 ? end : "");
    return paragraph({ pStyle: { val: `TOC${level}` } }, content);
  });
  const title = paragraph({ ...usual, pStyle: { val: "TOCHeading" } }, plainRun("Contents"));
  const content = entries.join("") || paragraph({}, begin + end);
  // With the title in it, LibreOffice opens no file that begins with it in a table.
  return `${title}<w:sdt>${contentsProperties}<w:sdtContent>${content}</w:sdtContent></w:sdt>`;
}

/** What stands before and behind the entries. */
export function contentsField(levels: number): { begin: string; end: string } {
  return {
    begin:
      `<w:r><w:fldChar w:fldCharType="begin" w:dirty="true"/></w:r>` +
      `<w:r><w:instrText xml:space="preserve"> TOC \\o "1-${levels}" \\h </w:instrText></w:r>` +
      `<w:r><w:fldChar w:fldCharType="separate"/></w:r>`,
    end: `<w:r><w:fldChar w:fldCharType="end"/></w:r>`,
  };
}

const contentsProperties =
  `<w:sdtPr><w:alias w:val="Contents"/><w:docPartObj>` +
  `<w:docPartGallery w:val="Table of Contents"/><w:docPartUnique/></w:docPartObj></w:sdtPr>`;

export function writeBibliography({ references }: Writing): string {
  const title = paragraph({ ...usual, pStyle: { val: "Heading1" } }, plainRun("References"));
  return (
    title +
    references.citations
      .map((source) => paragraph(usual, plainRun(bibliographyLabel(source))))
      .join("")
  );
}
