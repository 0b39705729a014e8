// Changes the widths of single columns, whose markup often covers many at once.

import { gridColumns } from "../../../core/model/cell-address";
import { NS } from "../../../core/office/office-xml";
import { ensureChild } from "../../../core/office/xml/ensure-child";
import {
  attribute,
  childrenNamed,
  copyNode,
  createElement,
  removeAttribute,
  removeNode,
  setAttribute,
  setChildren,
  type XmlElement,
} from "../../../core/office/xml/xml-tree";
import { getColIndex } from "../../../formula/cell-address";
import { isIntegerWithin } from "../../model/checks";
import { worksheetOrder } from "../worksheet-order";

type Widths = Readonly<Record<string, number>>;

export function patchColumnWidths(worksheet: XmlElement, before: Widths, after: Widths): void {
  const changed = [...new Set([...Object.keys(before), ...Object.keys(after)])]
    .filter((letters) => before[letters] !== after[letters])
    .map((letters) => ({ column: getColIndex(letters) + 1, width: after[letters] }))
    .sort((one, other) => one.column - other.column);
  if (changed.length === 0) return;

  const list = ensureChild(worksheet, NS.sheet, "cols", {}, worksheetOrder);
  const present = childrenNamed(list, NS.sheet, "col");
  checkOrder(present);
  const columns: XmlElement[] = [];
  let next = 0;
  function addUncovered(end: number) {
    for (; next < changed.length && changed[next]!.column < end; next++) {
      const { column, width } = changed[next]!;
      if (width !== undefined)
        columns.push(resized(createElement(NS.sheet, "col", { min: column, max: column }), width));
    }
  }
  for (const covering of present) {
    const { min: start, max } = bounds(covering);
    let min = start;
    addUncovered(min);
    for (; next < changed.length && changed[next]!.column <= max; next++) {
      const { column, width } = changed[next]!;
      if (min < column) columns.push(piece(covering, min, column - 1));
      const alone = resized(piece(covering, column, column), width);
      if (alone.attributes.length > 2) columns.push(alone);
      min = column + 1;
    }
    if (min <= max) columns.push(piece(covering, min, max));
  }
  addUncovered(Infinity);
  if (columns.length > 0) setChildren(list, columns);
  else removeNode(list);
}

function bounds(column: XmlElement): { min: number; max: number } {
  return { min: Number(attribute(column, "", "min")), max: Number(attribute(column, "", "max")) };
}

function checkOrder(columns: readonly XmlElement[]) {
  let last = 0;
  for (const { min, max } of columns.map(bounds)) {
    if (!isIntegerWithin(min, last + 1, gridColumns) || !isIntegerWithin(max, min, gridColumns))
      throw new Error(
        "Overlapping or invalid imported column definitions cannot be resized safely.",
      );
    last = max;
  }
}

/** The same definition for some of its columns. */
function piece(covering: XmlElement, min: number, max: number): XmlElement {
  const copy = copyNode(covering);
  setAttribute(copy, "", "min", min);
  setAttribute(copy, "", "max", max);
  return copy;
}

function resized(column: XmlElement, width: number | undefined): XmlElement {
  removeAttribute(column, "", "bestFit");
  if (width === undefined) {
    removeAttribute(column, "", "width");
    removeAttribute(column, "", "customWidth");
  } else {
    setAttribute(column, "", "width", width);
    setAttribute(column, "", "customWidth", "1");
  }
  return column;
}
