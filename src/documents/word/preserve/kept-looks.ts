// What an imported Word file says of paragraphs and lists that are still there when the text
// is written anew, and the model doesn't know: how high its empty lines are, the languages of
// words and their fonts for other scripts, and the indents, colours and fonts of numbers and
// bullets.

import type { OfficeFiles } from "../../../core/office/office-files";
import { documentPart } from "../../../core/office/office-kinds";
import { NS, parseOfficeXml } from "../../../core/office/office-xml";
import { parseLargeXml } from "../../../core/office/xml/bounded-xml";
import { elementText } from "../../../core/office/xml/write-xml";
import {
  attribute,
  child,
  childrenNamed,
  descendants,
  type XmlElement,
} from "../../../core/office/xml/xml-tree";
import type {
  BlockNode,
  ImageNode,
  RichDocument,
  RichDocumentNode,
} from "../../model/rich-document";
import { cellsOf, oldBlocks, wordCells } from "../edit/edit-blocks";
import { NotInPlace } from "../edit/editing";
import { isTextBlock, type Leaf, type ListNode, type TextBlock } from "../edit/leaf-blocks";
import { paragraphFormat } from "../edit/paragraph-format";
import { matchLeaves } from "../edit/match-leaves";
import { wordFormatting } from "../import/formatting/word-formatting";
import type { ParagraphNumber } from "../import/lists/paragraph-number";
import type { LevelLook } from "../write/list-definitions";
import type { Attributes } from "../write/markup";
import type { ParagraphProperties } from "../write/paragraphs";
import type { RunProperties } from "../write/run-properties";
import { textElements } from "../edit/edit-paragraph";
import { childValue } from "../import/word-values";

/** Finished properties, by the blocks of the new document. */
export type KeptLooks = {
  marks: ReadonlyMap<BlockNode, string>; // the `rPr` of paragraphs without text
  levels: ReadonlyMap<BlockNode, LevelLook>; // by lists
  runs: ReadonlyMap<object, RunProperties>; // by text nodes and breaks
  pictures: ReadonlyMap<BlockNode, ParagraphProperties>; // what their paragraphs say
};

export function keptLooks(
  original: OfficeFiles,
  imported: RichDocument,
  model: RichDocument,
): KeptLooks {
  const marks = new Map<BlockNode, string>();
  const levels = new Map<BlockNode, LevelLook>();
  const runs = new Map<object, RunProperties>();
  const pictures = new Map<BlockNode, ParagraphProperties>();
  const { root } = parseLargeXml(original.get(documentPart), "Word document XML");
  const before = textParagraphs(child(root, NS.word, "body")!, imported.doc.content ?? []);
  const after = textBlocks(model.doc);
  const { ofParagraph } = wordFormatting(original, new Set());
  const levelLook = levelLooks(original);
  // A picture is the same one also in another size.
  const leaf = (block: TextBlock | ImageNode): Leaf =>
    block.type === "image"
      ? { block: { ...block, attrs: { src: block.attrs.src } }, lists: [] }
      : { block, lists: [] };
  const matches = matchLeaves(
    before.map(({ block }) => leaf(block)),
    after.map(({ block }) => leaf(block)),
  );
  matches.forEach((match, index) => {
    if (match === undefined) return;
    const { element } = before[match];
    const { block, list } = after[index];
    if (block.type === "image") {
      pictures.set(block, paragraphFormat(ofParagraph(element).paragraph, { isItem: false }));
      return;
    }
    const mark = child(child(element, NS.word, "pPr"), NS.word, "rPr");
    const hasText = block.content?.some(({ type }) => type === "text");
    if (mark && !hasText) marks.set(block, elementText(mark));
    for (const [node, look] of runLooks(element, block)) runs.set(node, look);
    const breaks = (block.content ?? []).filter(({ type }) => type === "hardBreak");
    descendants(element, NS.word, "br").forEach((part, at) => {
      const format = child(part.parent, NS.word, "rPr");
      const size = child(format, NS.word, "sz");
      const font = attribute(child(format, NS.word, "rFonts"), NS.word, "ascii");
      if (size && breaks[at])
        runs.set(breaks[at], {
          sz: elementText(size),
          rFonts: font ? { ascii: font, hAnsi: font } : {},
        });
    });
    const { numbering } = ofParagraph(element).paragraph;
    const look = numbering && levelLook(numbering);
    if (list && look && !levels.has(list)) levels.set(list, look);
  });
  return { marks, levels, runs, pictures };
}

/** Nothing where the editor has joined or parted the runs. */
function runLooks(element: XmlElement, block: TextBlock): [object, RunProperties][] {
  const texts = (block.content ?? []).filter(({ type }) => type === "text");
  const places = textElements(element);
  if (places.length !== texts.length) return [];
  return texts.flatMap((node, at): [object, RunProperties][] => {
    const format = child(places[at].parent, NS.word, "rPr");
    const written = (name: string) => {
      const property = child(format, NS.word, name);
      return property && elementText(property);
    };
    const fonts = child(format, NS.word, "rFonts");
    const scripts = ["eastAsia", "cs"].flatMap((name) => {
      const font = attribute(fonts, NS.word, name);
      return font ? [[name, font]] : [];
    });
    const look = { kern: written("kern"), lang: written("lang") };
    const isSaid = look.kern || look.lang || scripts.length > 0;
    return isSaid ? [[node, { ...look, rFonts: Object.fromEntries(scripts) as Attributes }]] : [];
  });
}

type TextParagraph = { element: XmlElement; block: TextBlock | ImageNode };

function textParagraphs(container: XmlElement, blocks: readonly BlockNode[]): TextParagraph[] {
  try {
    return oldBlocks(container, { saved: blocks, imported: blocks }).flatMap(
      ({ element, leaf }) => {
        const { block } = leaf;
        if (isTextBlock(block) || block.type === "image") return [{ element, block }];
        if (block.type !== "table") return [];
        const cells = cellsOf(block);
        return wordCells(element).flatMap((cell, at) =>
          textParagraphs(cell, cells[at].content ?? []),
        );
      },
    );
  } catch (error) {
    if (error instanceof NotInPlace) return []; // the file holds more than its import
    throw error;
  }
}

type PlacedText = { block: TextBlock | ImageNode; list: ListNode | undefined };

/** In document order, each with the list that it is an item of. */
function textBlocks(node: RichDocumentNode, list?: ListNode): PlacedText[] {
  if (node.type === "paragraph" || node.type === "heading" || node.type === "image")
    return [{ block: node, list }];
  const isList = node.type === "bulletList" || node.type === "orderedList";
  const around = isList ? node : node.type === "listItem" ? list : undefined;
  return (node.content ?? []).flatMap((part) => textBlocks(part, around));
}

function levelLooks(files: OfficeFiles): (place: ParagraphNumber) => LevelLook | undefined {
  const bytes = files.get("word/numbering.xml");
  const root = bytes && parseOfficeXml(bytes).root;
  const byId = (local: string, name: string) =>
    new Map(
      (root ? childrenNamed(root, NS.word, local) : []).map((each) => [
        attribute(each, NS.word, name),
        each,
      ]),
    );
  const lists = byId("num", "numId");
  const definitions = byId("abstractNum", "abstractNumId");
  return ({ id, level }) => {
    const definition = definitions.get(childValue(lists.get(id), "abstractNumId"));
    const look = childrenNamed(definition, NS.word, "lvl").find(
      (each) => attribute(each, NS.word, "ilvl") === String(level),
    );
    const parts = ["pPr", "rPr"].map((name) => child(look, NS.word, name));
    const format = parts.map((part) => (part ? elementText(part) : "")).join("");
    if (!format) return undefined;
    const isBullet = childValue(look, "numFmt") === "bullet";
    return isBullet ? { bullet: childValue(look, "lvlText"), format } : { format };
  };
}
