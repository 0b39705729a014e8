// Adds the notes of cells to a workbook package: their texts, and the boxes in which
// other programs show them.

import type { NewPackage } from "../../../core/office/new-package";
import { NS } from "../../../core/office/office-xml";
import { lastGridColumn, lastGridRow } from "../../../core/model/cell-address";
import { parseCellRef } from "../../../formula/cell-address";
import type { CellNote, WorkbookModel } from "../../model/workbook-model";
import { elementText } from "./worksheet-markup";
import { worksheetName, type WorksheetElements } from "./worksheet-part";

/**
 * The address is only the key of the cell in the model, so it is joined to the note before the
 * notes leave their worksheet.
 */
type PlacedNote = CellNote & { address: string };

const commentsType = "application/vnd.openxmlformats-officedocument.spreadsheetml.comments+xml";
const drawingType = "application/vnd.openxmlformats-officedocument.vmlDrawing";

/** Gives the elements by which each worksheet refers to its notes. */
export function writeCellNoteParts(
  target: NewPackage,
  { sheets }: WorkbookModel,
): WorksheetElements[] {
  // The results stand in the order of the worksheets, so each index still belongs to its sheet,
  // and a sheet without notes gives an empty object.
  return sheets.map(({ cells }, index) => {
    const notes: PlacedNote[] = [];
    for (const address in cells) {
      const { note } = cells[address]!;
      // The address comes after the spread, so it wins over a member of that name inside the note.
      if (note) notes.push({ ...note, address });
    }
    if (notes.length === 0) return {};
    const sheet = worksheetName(index);
    // The number is that of the worksheet, not a count of the parts. If only the third sheet has
    // notes, its parts are comments3.xml and notes3.vml.
    const number = index + 1;
    target.addTyped(`xl/comments${number}.xml`, commentsType, comments(notes));
    target.declareExtension("vml", drawingType);
    target.add(`xl/drawings/notes${number}.vml`, boxes(notes));
    target.relate(sheet, {
      id: "rIdTamwickNotes",
      type: "comments",
      target: `../comments${number}.xml`,
    });
    const drawing = target.relate(sheet, {
      id: "rIdTamwickNoteDrawing",
      type: "vmlDrawing",
      target: `../drawings/notes${number}.vml`,
    });
    // Only the drawing is named inside the worksheet, by the id that relate gave back. The
    // comments part is found through its relationship alone.
    return { legacyDrawing: `<legacyDrawing r:id="${drawing}"/>` };
  });
}

function comments(notes: readonly PlacedNote[]): string {
  // A Set keeps the order in which authors first appear, and the place in this list is the
  // authorId. Notes by Ann, Ben and Ann give the ids 0, 1 and 0.
  const authors = [...new Set(notes.map(({ author }) => author))];
  const authorIds = new Map(authors.map((author, id) => [author, id]));
  const entries = notes.map(
    ({ address, author, text }) =>
      `<comment ref="${address}" authorId="${authorIds.get(author)}">` +
      `<text><t xml:space="preserve">${elementText(text)}</t></text></comment>`,
  );
  return (
    `<comments xmlns="${NS.sheet}">` +
    `<authors>${authors.map((author) => `<author>${elementText(author)}</author>`).join("")}</authors>` +
    `<commentList>${entries.join("")}</commentList></comments>`
  );
}

const firstShape = 1025; // the numbers below belong to the drawing itself

/**
 * Shapes are numbered from 1025 in the order of the notes, so no two boxes of a drawing share an
 * id.
 */
function boxes(notes: readonly PlacedNote[]): string {
  return (
    '<xml xmlns:v="urn:schemas-microsoft-com:vml" xmlns:o="urn:schemas-microsoft-com:office:office"' +
    ' xmlns:x="urn:schemas-microsoft-com:office:excel">' +
    '<o:shapelayout v:ext="edit"><o:idmap v:ext="edit" data="1"/></o:shapelayout>' +
    '<v:shapetype id="_x0000_t202" coordsize="21600,21600" o:spt="202" path="m,l,21600r21600,l21600,xe">' +
    '<v:stroke joinstyle="miter"/><v:path gradientshapeok="t" o:connecttype="rect"/></v:shapetype>' +
    `${notes.map(({ address }, at) => box(address, firstShape + at)).join("")}</xml>`
  );
}

/** Two columns wide and four rows high, as far as the worksheet reaches. */
function box(address: string, shape: number): string {
  // Row and column count from 0 here, in the anchor and in the Row and Column elements that tie
  // the box to its cell. A key that is no cell address would fail here.
  const { row, col } = parseCellRef(address)!;
  const right = Math.min(lastGridColumn, col + 2);
  const bottom = Math.min(lastGridRow, row + 4);
  // Column, offset, row, offset: first for the top left corner, then for the bottom right. B3 has
  // column 1 and row 2, which gives 1, 15, 2, 2, 3, 15, 6, 2.
  const anchor = [col, 15, row, 2, right, 15, bottom, 2].join(", ");
  return (
    `<v:shape id="_x0000_s${shape}" type="#_x0000_t202"` +
    ' style="position:absolute;margin-left:80pt;margin-top:5pt;width:144pt;height:80pt;z-index:1;visibility:hidden"' +
    ' fillcolor="#ffffe1" o:insetmode="auto"><v:fill color2="#ffffe1"/>' +
    '<v:shadow on="t" color="black" obscured="t"/><v:path o:connecttype="none"/>' +
    '<v:textbox style="mso-direction-alt:auto"><div style="text-align:left"></div></v:textbox>' +
    '<x:ClientData ObjectType="Note"><x:MoveWithCells/><x:SizeWithCells/>' +
    `<x:Anchor>${anchor}</x:Anchor><x:AutoFill>False</x:AutoFill>` +
    `<x:Row>${row}</x:Row><x:Column>${col}</x:Column></x:ClientData></v:shape>`
  );
}
