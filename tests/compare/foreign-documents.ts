// Opens all Word files of a folder as the application does. Prints how many stay read-only
// for which reason. The others are saved with a changed word, a new paragraph, note, comment
// and quote, and must come back as they were edited; in LibreOffice nothing else may look
// different than the edit.
//
// The folder is an argument.

import { readdirSync, readFileSync } from "node:fs";
import path from "node:path";
import { sameDocument } from "../../src/documents/model/canonical";
import type {
  BlockNode,
  ParagraphNode,
  RichDocument,
  RichDocumentNode,
} from "../../src/documents/model/rich-document";
import { documentFiles } from "../../src/documents/word/document-files";
import { readRichDocument } from "../../src/documents/word/read-document";
import { allConvertedByLibreOffice, greyPages, type GreyPage } from "./lib/other-programs";

async function compareAll(folder: string) {
  const answers = new Map<string, string[]>();
  const versions = new Map<string, Uint8Array>();
  for (const file of wordFiles(folder)) {
    const bytes = readFileSync(file);
    const name = path.basename(file);
    const answer = reasonAgainst(bytes);
    answers.set(answer, [...(answers.get(answer) ?? []), path.relative(folder, file)]);
    if (answer !== "editable") continue;
    versions.set(name, bytes);
    for (const [edit, saved] of await editedVersions(bytes, name)) versions.set(name + edit, saved);
  }
  for (const [answer, files] of [...answers].sort((one, other) => other[1].length - one[1].length))
    console.log(`${files.length}\t${answer}\t${files.slice(0, 3).join(" ")}`);

  const printed = allConvertedByLibreOffice(versions, "docx", "pdf");
  for (const name of versions.keys()) {
    const [original] = name.split(" + ");
    if (name === original) continue;
    const [before, after] = [original!, name].map((each) => printed.get(each));
    if (!before || !after) console.log(`LibreOffice doesn't print ${before ? name : original}`);
    else {
      const rows = changedRows(greyPages(before), greyPages(after));
      // A line of text, at 50 dots an inch.
      if (rows > 20) check(false, `${name}: ${rows} rows look different`);
    }
  }
}

function wordFiles(folder: string): string[] {
  return readdirSync(folder, { recursive: true, encoding: "utf8" })
    .filter((name) => /\.(docx|dotx)$/i.test(name))
    .sort()
    .map((name) => path.join(folder, name));
}

function reasonAgainst(bytes: Uint8Array): string {
  try {
    return readRichDocument(bytes).reason ?? "editable";
  } catch (error) {
    return `refused: ${(error as Error).message}`;
  }
}

// ── Edits ────────────────────────────────────────────────────────────────────

async function editedVersions(archive: Uint8Array, name: string) {
  const { model } = readRichDocument(archive);
  const content = model.doc.content!;
  const last = content.findLast((block): block is ParagraphNode => block.type === "paragraph");
  const marks = last?.content?.findLast(({ type }) => type === "text")?.marks?.filter(isLook);
  const text = { type: "text" as const, text: "New", ...(marks ? { marks } : {}) };
  const added: BlockNode = { ...last, type: "paragraph", content: [text] };
  const note = { type: "footnote" as const, attrs: { text: "A note." } };
  const { comments = [] } = model.review ?? {};
  const id = Math.max(0, ...comments.map((comment) => comment.id)) + 1_000_000;
  const mark = { type: "comment" as const, attrs: { id } };
  const comment = {
    id,
    text: "Why?",
    author: "Ada",
    date: "2024-05-31T09:00:00Z",
    resolved: false,
  };
  const edits: Record<string, BlockNode[]> = {
    " + word": withOtherWord(content),
    " + paragraph": [...content, added],
    " + note": [...content, { ...added, content: [text, note] }],
    " + comment": [
      ...content,
      { ...added, content: [{ ...text, marks: [...(marks ?? []), mark] }] },
    ],
    " + quote": [...content, { type: "blockquote", content: [added] }],
  };
  const saved = new Map<string, Uint8Array>();
  for (const [edit, content] of Object.entries(edits)) {
    const isComment = edit === " + comment";
    const review = isComment
      ? { review: { ...model.review, comments: [...comments, comment] } }
      : {};
    const edited: RichDocument = { ...model, ...review, doc: { ...model.doc, content } };
    if (sameDocument(edited, model)) continue;
    const bytes = await documentFiles.write(edited, { archive, model });
    const back = readRichDocument(bytes);
    check(back.editable && sameDocument(back.model, edited), `${name}${edit} doesn't come back`);
    saved.set(edit, bytes);
  }
  return saved;
}

const isLook = ({ type }: { type: string }) =>
  !["link", "comment", "insertion", "deletion"].includes(type);

/** Two letters of the first long word change places: the line stays about as wide. */
function withOtherWord(content: readonly BlockNode[]): BlockNode[] {
  let isDone = false;
  function edited<Node extends RichDocumentNode>(node: Node): Node {
    if (isDone || node.type === "table") return node;
    if (node.type !== "text")
      return node.content ? { ...node, content: node.content.map((part) => edited(part)) } : node;
    const text = node.text.replace(/(\p{L}{3})(\p{L})(\p{L})/u, "$1$3$2");
    isDone = text !== node.text;
    return { ...node, text };
  }
  return content.map((block) => edited(block));
}

// ── What looks different ─────────────────────────────────────────────────────

/** How many rows of dots have lost or moved their ink. Ink on white paper is the edit. */
function changedRows(before: readonly GreyPage[], after: readonly GreyPage[]): number {
  let rows = 0;
  before.forEach(({ width, height, dots }, index) => {
    const page = after[index];
    for (let row = 0; row < height; row += 1) {
      const isChanged = (at: number) => dots[at]! < 128 && (page?.dots[at] ?? 255) > 192;
      for (let at = row * width; at < (row + 1) * width; at += 1)
        if (isChanged(at)) {
          rows += 1;
          break;
        }
    }
  });
  return rows;
}

function check(isTrue: boolean, fault: string): void {
  if (isTrue) return;
  console.log(`NO   ${fault}`);
  process.exitCode = 1;
}

const [folder] = process.argv.slice(2);
if (folder) await compareAll(folder);
else console.log("Name a folder to open its Word files.");
