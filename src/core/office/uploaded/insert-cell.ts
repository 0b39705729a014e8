// Adds a cell to a worksheet at its place among the others.

import { cellAddress } from "../../model/cell-address";
import { fail } from "../../model/fail";
import { NS } from "../office-xml";
import {
  attribute,
  child,
  childrenNamed,
  createElement,
  insertBefore,
  removeNode,
  type XmlElement,
} from "../xml/xml-tree";

export function insertCell(worksheet: XmlElement, address: string): XmlElement {
  const { row, col } = cellAddress(address);
  const rows = child(worksheet, NS.sheet, "sheetData");
  if (!rows) return fail(400, "Worksheet has no data region");
  const parent = findOrAddRow(rows, row);
  const cell = createElement(NS.sheet, "c", { r: address });
  const next = childrenNamed(parent, NS.sheet, "c").find(
    (each) => cellAddress(attribute(each, "", "r")).col > col,
  );
  insertBefore(parent, cell, next);
  // It names the used range, which may have grown. It is only a help for readers.
  const dimension = child(worksheet, NS.sheet, "dimension");
  if (dimension) removeNode(dimension);
  return cell;
}

function findOrAddRow(rows: XmlElement, number: number): XmlElement {
  let next: XmlElement | undefined;
  for (const row of childrenNamed(rows, NS.sheet, "row")) {
    const found = Number(attribute(row, "", "r"));
    if (found === number) return row;
    if (found > number) next ??= row;
  }
  const row = createElement(NS.sheet, "row", { r: number });
  insertBefore(rows, row, next);
  return row;
}
