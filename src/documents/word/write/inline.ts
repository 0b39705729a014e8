// The content of paragraphs: runs of text with their links, tracked changes and
// comments, and references to notes and sources.

import { citationLabel } from "../../model/references";
import type { CommentInline } from "../../model/review-state";
import type { InlineNode, LinkMark, Mark, TextNode } from "../../model/rich-document";
import { hasTextControl } from "../../model/text-controls";
import { knownDate } from "../../review/dates";
import { isTrackedChange } from "../../review/tracked-changes";
import { plainRun, runText, word } from "./markup";
import { runFormat } from "./run-properties";
import type { Writing } from "./writing";

export function writeInline(
  content: readonly (InlineNode | CommentInline)[] = [],
  writing: Writing,
): string {
  let markup = "";
  for (const node of content) markup += writeNode(node, writing);
  return markup;
}

function writeNode(node: InlineNode | CommentInline, writing: Writing): string {
  switch (node.type) {
    case "text":
      return writeText(node, writing);
    case "hardBreak":
      return "<w:r><w:br/></w:r>";
    case "footnote":
    case "endnote": {
      const notes = node.type === "footnote" ? writing.footnotes : writing.endnotes;
      return noteRun(node.type, `${node.type}Reference`, { id: notes.push(node.attrs.text) });
    }
    case "citation":
      return plainRun(citationLabel(node.attrs));
  }
}

/** A run in the style of note numbers. */
export function noteRun(
  type: "footnote" | "endnote",
  element: string,
  attributes: { id?: number } = {},
): string {
  const style = type === "footnote" ? "FootnoteReference" : "EndnoteReference";
  return `<w:r><w:rPr><w:rStyle w:val="${style}"/></w:rPr>${word(element, attributes)}</w:r>`;
}

function writeText(node: Pick<TextNode, "text" | "marks">, writing: Writing): string {
  const { marks } = node;
  const anchors = writing.anchors.get(writing.counts.textRuns);
  writing.counts.textRuns += 1;
  const run = linked(writeRun(node, writing), marks, writing);
  if (!anchors) return run;
  const starts = anchors.starts.map((id) => word("commentRangeStart", { id }));
  const ends = anchors.ends.map(
    (id) => `${word("commentRangeEnd", { id })}<w:r>${word("commentReference", { id })}</w:r>`,
  );
  return starts.join("") + run + ends.join("");
}

function writeRun(node: Pick<TextNode, "text" | "marks">, writing: Writing): string {
  const { text, marks } = node;
  const change = marks?.find(isTrackedChange);
  const deleted = change?.type === "deletion";
  const run = `<w:r>${runFormat(marks)}${runText(text, { deleted })}</w:r>`;
  if (!change) return run;
  writing.counts.changes += 1;
  const { author, date } = change.attrs;
  return word(
    deleted ? "del" : "ins",
    { id: writing.counts.changes, author, date: knownDate(date) },
    run,
  );
}

function linked(run: string, marks: readonly Mark[] | undefined, writing: Writing): string {
  const link = marks?.find((mark): mark is LinkMark => mark.type === "link");
  if (!link) return run;
  const { href } = link.attrs;
  // XML can't hold control characters, which browsers escape or leave out.
  const target = hasTextControl(href) ? new URL(href).href : href;
  const address = { type: "hyperlink", target, external: true };
  return word("hyperlink", { "r:id": writing.package.relate(writing.part, address) }, run);
}
