// Edits the Word files of a folder at random, as users do: a few times each, saved and opened
// again after every edit. The document must come back, the file alone, without our exact model
// in it, must say the same text, and the styles and settings of the other program must be there.
//
// The folder is an argument; a number may follow with which another series begins.

import { readdirSync, readFileSync } from "node:fs";
import path from "node:path";
import { documentStatePart } from "../../src/core/office/state-part";
import type { OfficeFiles } from "../../src/core/office/office-files";
import { validateOfficeArchive } from "../../src/core/office/zip/read-archive";
import { sameDocument } from "../../src/documents/model/canonical";
import { textOf } from "../../src/documents/model/references";
import type { BlockNode, InlineNode, RichDocument } from "../../src/documents/model/rich-document";
import { validateRichDocument } from "../../src/documents/model/validate";
import { cell, heading, item, paragraph, row, text } from "../../src/documents/testing/documents";
import { smallPng } from "../../src/documents/testing/pictures";
import { editorCopy } from "../../src/documents/testing/editor-copy";
import { documentFiles } from "../../src/documents/word/document-files";
import { fileBlocks } from "../../src/documents/word/edit/file-blocks";
import { importWordDocument } from "../../src/documents/word/import/import-document";
import { readRichDocument } from "../../src/documents/word/read-document";

const saves = 2_000;
const editsOfOne = 4;

let seed = Number(process.argv[3] ?? 1);
function random(below: number): number {
  seed = (seed * 48_271) % 2_147_483_647;
  return seed % below;
}

type Edit = (blocks: readonly BlockNode[], at: number) => BlockNode[];
const isText = (block: BlockNode) => block.type === "paragraph" || block.type === "heading";
const isList = (block: BlockNode) => block.type === "bulletList" || block.type === "orderedList";

/** Puts other blocks in the place of one of that kind. */
const replaced =
  (fits: (block: BlockNode) => boolean, change: (block: BlockNode) => BlockNode[]): Edit =>
  (blocks, at) =>
    blocks.flatMap((block, index) => (index === at && fits(block) ? change(block) : [block]));
const withContent = (block: BlockNode, change: (content: InlineNode[]) => InlineNode[]) =>
  ({ ...block, content: change((block.content ?? []) as InlineNode[]) }) as BlockNode;

const source: InlineNode = {
  type: "citation",
  attrs: { key: "curie", author: "Curie", year: "1911", title: "Radioactivity", publisher: "" },
};

const photo: BlockNode = { type: "image", attrs: { src: smallPng, width: 1200, height: 800 } };

const edits: Edit[] = [
  (blocks, at) => blocks.toSpliced(at, 1),
  (blocks, at) => blocks.toSpliced(at, 0, paragraph("typed")),
  (blocks, at) => blocks.toSpliced(at, 0, heading(2, "A heading")),
  (blocks, at) =>
    blocks.toSpliced(at, 0, { type: "table", content: [row(cell("a"), cell("b"))] }, paragraph()),
  (blocks, at) => blocks.toSpliced(at, 0, photo),
  replaced(isText, (block) => [block, structuredClone(block)]),
  replaced(isText, (block) => [{ type: "orderedList", content: [item(block)] }]),
  replaced(isText, (block) => [{ type: "blockquote", content: [block, paragraph("quoted")] }]),
  replaced(isText, (block) => [withContent(block, (content) => [...content, source])]),
  (blocks, at) => blocks.toSpliced(at, 0, { type: "tableOfContents", attrs: { levels: 3 } }),
  (blocks, at) => blocks.toSpliced(at, 0, { type: "bibliography" }),
  (blocks, at) => blocks.toSpliced(at, 0, { type: "codeBlock", content: [text("a {\n\tb\n}")] }),
  replaced(isText, (block) => [
    withContent(block, (content) => [
      ...content,
      text("a\tlink", { type: "link", attrs: { href: "https://example.org/?a&b" } }),
    ]),
  ]),
  replaced(isText, (block) => [
    withContent(block, (content) =>
      content.map((node) =>
        node.type === "text" ? { ...node, text: `${node.text.slice(1)}x` } : node,
      ),
    ),
  ]),
  replaced(isText, (block) => [
    { ...block, attrs: { ...block.attrs, textAlign: "center", spaceAfter: 12 } } as BlockNode,
  ]),
  replaced(isList, (list) => [
    { ...list, content: [...list.content!, item(paragraph("an item"))] } as BlockNode,
  ]),
  replaced(isList, (list) => [
    {
      ...list,
      content: [
        item(
          paragraph("an item"),
          { type: "orderedList", content: [item(paragraph("above"))] },
          paragraph("a remark"),
          { type: "orderedList", attrs: { start: 2 }, content: [item(paragraph("below"))] },
        ),
        ...list.content!,
      ],
    } as BlockNode,
  ]),
  replaced(isList, (list) => [
    { ...list, content: list.content!.slice(0, 1) } as BlockNode,
    paragraph("between"),
    { ...list, content: list.content!.slice(1) } as BlockNode,
  ]),
];

async function editAll(folder: string): Promise<void> {
  const files = readdirSync(folder, { recursive: true, encoding: "utf8" })
    .filter((name) => name.endsWith(".docx"))
    .map((name) => path.join(folder, name))
    .filter(isEditable);
  let count = 0;
  while (files.length > 0 && count < saves) {
    const file = files[random(files.length)]!;
    let archive: Uint8Array = readFileSync(file);
    const original = validateOfficeArchive(archive);
    let { model } = readRichDocument(archive);
    for (let edit = 0; edit < editsOfOne; edit += 1) {
      const first = seed;
      const edited = editorCopy(randomEdit(model));
      if (!isValid(edited) || sameDocument(edited, model)) continue;
      archive = await documentFiles.write(edited, { archive, model });
      model = edited;
      count += 1;
      const fault = faultOf(archive, edited) ?? lostOf(archive, original);
      if (!fault) continue;
      console.log(`NO   ${path.basename(file)} ${fault}, from ${first}`);
      process.exitCode = 1;
    }
  }
  console.log(`${count} edits of ${files.length} files were saved and opened again.`);
}

function isEditable(file: string): boolean {
  try {
    return readRichDocument(readFileSync(file)).editable;
  } catch {
    return false; // it is refused, which is another comparison's business
  }
}

function randomEdit(model: RichDocument): RichDocument {
  const blocks = model.doc.content!;
  const content = edits[random(edits.length)]!(blocks, random(blocks.length));
  return { ...model, doc: { ...model.doc, content } };
}

function isValid(model: RichDocument): boolean {
  try {
    return validateRichDocument(model) === model;
  } catch {
    return false; // the editor refuses such an edit
  }
}

function faultOf(archive: Uint8Array, edited: RichDocument): string | undefined {
  const back = readRichDocument(archive);
  if (!back.editable || !sameDocument(back.model, edited)) return "comes back as another document";
  const files = validateOfficeArchive(archive);
  files.delete(documentStatePart);
  const letters = ({ doc }: RichDocument) => textOf(doc).replace(/\s/g, "");
  const isSame = letters(importWordDocument(files).model) === letters(fileBlocks(edited));
  return isSame ? undefined : "says another text";
}

function lostOf(archive: Uint8Array, original: OfficeFiles): string | undefined {
  const files = validateOfficeArchive(archive);
  const settings = "word/settings.xml";
  if (Buffer.compare(original.get(settings) ?? empty, files.get(settings) ?? empty) !== 0)
    return "loses its settings";
  const styles = (parts: OfficeFiles) =>
    Buffer.from(parts.get("word/styles.xml") ?? empty)
      .toString()
      .match(/w:styleId="[^"]*"/g) ?? [];
  const now = new Set(styles(files));
  const lost = styles(original).find((style) => !now.has(style));
  return lost && `loses ${lost}`;
}

const empty = Buffer.alloc(0);

const [folder] = process.argv.slice(2);
if (folder) await editAll(folder);
else console.log("Name a folder to edit its Word files.");
