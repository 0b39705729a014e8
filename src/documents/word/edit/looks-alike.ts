// Whether a reader of the file alone sees the document that was saved. The file says
// everything that the model leaves to the page, so the two aren't the same records.

import { sameValue } from "../../../core/model/same-value";
import { canonicalNode, sameNode } from "../../model/canonical";
import type { Mark, RichDocumentNode } from "../../model/rich-document";
import { isTrackedChange } from "../../review/tracked-changes";
import { documentTableColumnWidths } from "../../tables/column-widths";
import type { TextBlock } from "./file-blocks";
import { isSameFormat, paragraphFormat } from "./paragraph-format";
import { lookOfMarks, namesItsType, type TextLook } from "./text-look";

/** `plainText` is the look of text that says nothing of itself. */
export function looksAlike(
  model: RichDocumentNode,
  file: RichDocumentNode,
  plainText: TextLook,
  isItem = false,
): boolean {
  if (model.type !== file.type) return false;
  if (model.type === "paragraph" || model.type === "heading")
    return sameNode(model, file) || isSameText(model, file as TextBlock, plainText, isItem);
  const [one, other] = [model, file].map((node) => canonicalNode<RichDocumentNode>(node));
  const [content = [], otherContent = []] = [one.content, other.content];
  // The model keeps the widths from before a column came or went.
  const wordTableGrid = model.type === "table" ? documentTableColumnWidths(model) : undefined;
  // A picture that is larger than its room is smaller in a file.
  const { width, height } = model.type === "image" ? model.attrs : {};
  return (
    one.type !== "text" &&
    saysAll(
      { ...one.attrs, ...(wordTableGrid && { wordTableGrid }) },
      { ...other.attrs, width, height },
    ) &&
    content.length === otherContent.length &&
    content.every((node, at) =>
      looksAlike(node, otherContent[at], plainText, model.type === "listItem"),
    )
  );
}

/** The file also says the sizes and margins that the model leaves open. */
function saysAll(model: object = {}, file: object = {}): boolean {
  return Object.entries(model).every(([name, value]: [string, unknown]) => {
    const written = (file as Record<string, unknown>)[name];
    const isRecord = typeof value === "object" && value !== null && !Array.isArray(value);
    return isRecord ? saysAll(value, written as object) : sameValue(value, written);
  });
}

function isSameText(
  model: TextBlock,
  file: TextBlock,
  plainText: TextLook,
  isItem: boolean,
): boolean {
  const level = (block: TextBlock) => (block.type === "heading" ? block.attrs.level : undefined);
  const isStyled = model.type === "heading";
  const format = (block: TextBlock) =>
    paragraphFormat(block.attrs, { isItem, isHeading: isStyled });
  const letters = lettersOf(model, plainText, isStyled);
  const others = lettersOf(file, plainText, isStyled);
  return (
    level(model) === level(file) &&
    isSameFormat(format(file), format(model)) &&
    letters.length === others.length &&
    letters.every(
      ({ letter, look, around, comments }, at) =>
        letter === others[at].letter &&
        around === others[at].around &&
        comments.every((id) => others[at].comments.includes(id)) &&
        (look === undefined || look === others[at].look),
    )
  );
}

type Letter = {
  letter: string;
  around: string;
  comments: readonly number[]; // those of a file also cover what stands between two texts of theirs
  look: string | undefined;
};

/** The look is nothing where a heading's style gives it. */
function lettersOf(block: TextBlock, plainText: TextLook, isStyled: boolean): Letter[] {
  return (canonicalNode(block).content ?? []).flatMap((node) => {
    const marks = node.marks ?? [];
    const hasLook = !isStyled || namesItsType(marks);
    // The page shows all headings bold, whatever their text says.
    const weight = isStyled ? { bold: true } : {};
    const look = hasLook
      ? JSON.stringify({ ...lookOfMarks(marks, plainText), ...weight })
      : undefined;
    const around = JSON.stringify(marks.filter(standsAround).map(withoutNumber));
    const comments = marks.flatMap((mark) => (mark.type === "comment" ? [mark.attrs.id] : []));
    // Notes have a look of their own, and neither they nor line ends carry marks in a file.
    const bare = (letter: string) => ({ letter, around: "", comments: [], look: undefined });
    if (node.type !== "text") return bare(JSON.stringify({ ...node, marks: undefined }));
    return [...node.text].map((letter) =>
      letter === "\n" ? bare(letter) : { letter, around, comments, look },
    );
  });
}

const standsAround = ({ type }: Mark) => ["link", "insertion", "deletion"].includes(type);

/** Files number their changes anew: here a deleted word and the one in its place are one change. */
function withoutNumber(mark: Mark): unknown {
  return isTrackedChange(mark) ? { ...mark, attrs: { ...mark.attrs, id: 0 } } : mark;
}
