// Walks through the blocks of the text or of a table cell.

import { NS } from "../../../core/office/office-xml";
import { elements, type XmlElement } from "../../../core/office/xml/xml-tree";
import type { BlockNode, TableNode } from "../../model/rich-document";
import { BlockList } from "./lists/lists";
import { readParagraph } from "./paragraph";
import { standalonePicture } from "./pictures";
import type { WordReading } from "./reading";
import { importWordTableFormat } from "./tables/table-format";
import { importWordTableRows } from "./tables/table-rows";

export function readBlocks(container: XmlElement, reading: WordReading): BlockNode[] {
  const { issues, lists } = reading;
  const list = new BlockList(container, lists);
  for (const element of elements(container)) {
    if (element.namespace !== NS.word) {
      issues.add("embedded document objects");
      continue;
    }
    switch (element.local) {
      case "p": {
        const picture = standalonePicture(element, reading);
        if (picture) {
          list.add(picture);
          break;
        }
        const { block, numbering } = readParagraph(element, reading);
        if (numbering) list.addItem(block, numbering);
        else list.add(block);
        break;
      }
      case "tbl":
        list.add(readTable(element, reading));
        break;
      case "sectPr":
      case "tcPr":
        break;
      default:
        issues.add(`document content: ${element.local}`);
    }
  }
  return list.blocks;
}

function readTable(element: XmlElement, reading: WordReading): TableNode {
  const { issues, formatting } = reading;
  const attrs = importWordTableFormat(element, { issues, styleMap: formatting.styleMap });
  const blocks = (cell: XmlElement) => readBlocks(cell, reading);
  return { type: "table", attrs, content: importWordTableRows(element, attrs, { issues, blocks }) };
}
