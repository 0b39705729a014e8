// Makes a new worksheet known in the three places of a package that have to know it: the
// list of worksheets, the relationships of the workbook, and the content types.

import { NS } from "../office-xml";
import { append, createElement, setAttribute, type XmlElement } from "../xml/xml-tree";

export const emptyWorksheet = `<worksheet xmlns="${NS.sheet}"><sheetData/></worksheet>`;

const worksheetType = "application/vnd.openxmlformats-officedocument.spreadsheetml.worksheet+xml";

export const addedWorksheetPart = (number: number) => `xl/worksheets/tamwickSheet${number}.xml`;

type NewWorksheet = {
  name: string;
  part: string; // below "xl/"; its content is for the caller to store
  sheetId: number;
  relationship: string; // a free id
};

/** Gives the worksheet's element in the list. */
export function enterWorksheet(
  places: { list: XmlElement; relationships: XmlElement; types: XmlElement },
  { name, part, sheetId, relationship }: NewWorksheet,
): XmlElement {
  const { list, relationships, types } = places;
  const node = createElement(NS.sheet, "sheet", { name, sheetId });
  setAttribute(node, NS.relationship, "r:id", relationship);
  append(list, node);
  const target = {
    Id: relationship,
    Type: `${NS.relationship}/worksheet`,
    Target: part.replace("xl/", ""),
  };
  append(relationships, createElement(NS.package, "Relationship", target));
  const override = { PartName: `/${part}`, ContentType: worksheetType };
  append(types, createElement(types.namespace, "Override", override));
  return node;
}
