// The document that speed is measured with: 20,000 nodes, about 300 pages, with
// notes, contents, tracked changes and comments, and pictures of 1 MiB if asked.

import type { DocumentComment } from "../model/review-state";
import type { BlockNode, InlineNode, Mark, RichDocument } from "../model/rich-document";
import { heading, paragraph, text } from "./documents";
import { noisePng, pngUrl } from "./pictures";

const date = "2024-05-31T09:00:00Z";
const author = "Ada Lovelace";
const words = "The quick brown fox jumps over the lazy dog while nobody looks.".split(" ");

const sentence = (seed: number) =>
  Array.from({ length: 5 }, (_, i) => words[(seed * 7 + i * 3) % words.length]).join(" ");

export function longDocument({ pictures = 0, paragraphs = 3_900 } = {}): RichDocument {
  const comments: DocumentComment[] = [];
  const content: BlockNode[] = [{ type: "tableOfContents", attrs: { levels: 3 } }];
  for (let i = 0; i < paragraphs; i += 1) {
    if (i % 50 === 0) content.push(heading(1 + ((i / 50) % 3), `Chapter ${i / 50 + 1}`));
    content.push(paragraph(sentence(i), ...middle(i, comments), sentence(i + 5)));
  }
  for (let i = 1; i <= pictures; i += 1)
    content.push({ type: "image", attrs: { src: pngUrl(noisePng(1_024, 1_023, i)) } });
  return {
    kind: "document",
    doc: { type: "doc", content },
    review: { enabled: true, author, comments },
  };
}

/** Two nodes in the middle of a paragraph, now and then with something special. */
function middle(i: number, comments: DocumentComment[]): InlineNode[] {
  const marks: Mark[] = [];
  if (i % 3 === 0) marks.push({ type: "bold" });
  if (i % 40 === 1) marks.push({ type: "insertion", attrs: { id: i + 1, author, date } });
  if (i % 40 === 2) marks.push({ type: "deletion", attrs: { id: i + 1, author, date } });
  if (i % 20 === 3) {
    comments.push({ id: i + 1, text: sentence(i), author, date, resolved: false });
    marks.push({ type: "comment", attrs: { id: i + 1 } });
  }
  const note: InlineNode = { type: "footnote", attrs: { text: sentence(i + 9) } };
  return [text(` ${words[i % words.length]} `, ...marks), i % 20 === 0 ? note : text("and ")];
}
