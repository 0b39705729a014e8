// Adds empty worksheets to a workbook: the part itself and the three places that
// have to know it.

import { fail } from "../../model/fail";
import { contentTypesPart } from "../content-types";
import { NS, parseOfficeXml } from "../office-xml";
import { addedWorksheetPart, emptyWorksheet, enterWorksheet } from "../workbooks/enter-worksheet";
import {
  bookRelationshipsPart,
  mostSheets,
  type OpenSheet,
  type OpenWorkbook,
} from "../workbooks/open-workbook";
import { requiredPart, xml } from "../xml/edit-xml";
import { packXml } from "../xml/write-xml";
import { attribute, child, elements, type XmlDocument } from "../xml/xml-tree";

/** Gives the new worksheets by the ids under which the same request may edit them. */
export function addSheets(workbook: OpenWorkbook, wanted: unknown): Map<unknown, OpenSheet> {
  const added = new Map<unknown, OpenSheet>();
  if (wanted === undefined) return added;
  // Counts the sheets already there as well: with 49 open, one more passes and two are refused
  // before either is added.
  if (!Array.isArray(wanted) || wanted.length + workbook.sheets.length > mostSheets)
    return fail(400, "Workbook supports up to 50 worksheets");
  for (const request of wanted as unknown[]) {
    // A null entry becomes an empty object, whose missing id then fails the check below with the
    // ordinary message instead of a type error.
    const { id, name } = (request ?? {}) as { id?: unknown; name?: unknown };
    if (!isNewId(id) || added.has(id) || !isFreeName(name, workbook.sheets))
      return fail(400, "Use a unique worksheet name, up to 31 characters");
    // `addSheet` also extends `workbook.sheets`, so the next name is compared with this one too.
    // Two new sheets called "Data" and "data" cannot come from one request.
    added.set(id, addSheet(workbook, id, name));
  }
  return added;
}

function isNewId(id: unknown): id is string {
  return typeof id === "string" && /^new-[A-Za-z0-9-]{1,50}$/.test(id);
}

/**
 * Spaces at the ends are allowed and kept, but a name of nothing else is not. The characters [ ] :
 * * ? / \ are refused anywhere, an apostrophe only at the start or end.
 */
function isFreeName(name: unknown, sheets: OpenSheet[]): name is string {
  return (
    typeof name === "string" &&
    name.trim() !== "" &&
    name.length <= 31 &&
    !/[[\]:*?/\\]|^'|'$/.test(name) &&
    !sheets.some((sheet) => sheet.name.toLowerCase() === name.toLowerCase())
  );
}

function addSheet(workbook: OpenWorkbook, id: string, name: string): OpenSheet {
  const { files, book, relationships, sheets } = workbook;
  const list = child(book.root, NS.sheet, "sheets");
  if (!list) return fail(400, "Workbook sheets are missing");
  const relationshipIds = elements(relationships.root).map((each) => attribute(each, "", "Id"));
  let n = 1;
  // Part and relationship share one number, so it must be free in both places. If part 1 and
  // `rIdTamwick2` are taken, 3 is used.
  while (files.has(addedWorksheetPart(n)) || relationshipIds.includes(`rIdTamwick${n}`)) n++;

  // Missing or unreadable ids count as 0. Ids 1 and 4 give 5, so gaps are not filled, and an empty
  // list gives 1.
  const sheetIds = elements(list).map((each) => Number(attribute(each, "", "sheetId")) || 0);
  const types: XmlDocument = xml(requiredPart(files, contentTypesPart));
  const part = addedWorksheetPart(n);
  enterWorksheet(
    { list, relationships: relationships.root, types: types.root },
    { name, part, sheetId: Math.max(0, ...sheetIds) + 1, relationship: `rIdTamwick${n}` },
  );
  // Content types and relationships are packed at once. The workbook part is not: `list` lives in
  // the open `book` tree, which still has to be written.
  files.set(contentTypesPart, packXml(types));
  files.set(bookRelationshipsPart, packXml(relationships));

  const document = parseOfficeXml(emptyWorksheet);
  files.set(part, packXml(document));
  // `isChanged` starts as false because the empty sheet is already in `files`; only later edits
  // make its tree differ from that.
  const sheet = { id, name, part, document, cells: new Map(), isChanged: false };
  sheets.push(sheet);
  return sheet;
}
