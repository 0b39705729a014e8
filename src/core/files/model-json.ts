// Writes models as JSON. A workbook has up to a hundred thousand cells, of which an edit
// changes a few, so the text of each worksheet's cells is kept for as long as they stand.

import { longestPlainJson, withKindsOnce } from "../model/cell-kinds";
import type { DocumentModel, WorkbookContent } from "../model/document-model";

/** As the check of workbooks has made sure. */
type Sheet = WorkbookContent["sheets"][number] & { readonly cells: Cells };
type Cells = object;

const written = new WeakMap<Cells, Buffer>();

/** A model as JSON in UTF-8, in pieces that follow each other: nobody needs it in one. */
export type ModelJson = readonly Uint8Array[];

/** The same as JSON.stringify gives, but for large workbooks: `withKindsInCells` reads them. */
export function modelJson(model: DocumentModel): ModelJson {
  if (model.kind !== "workbook") return [Buffer.from(JSON.stringify(model))];
  const json = workbookJson(model);
  return jsonSize(json) > longestPlainJson ? workbookJson(withKindsOnce(model)) : json;
}

/** In bytes. */
export function jsonSize(json: ModelJson): number {
  return json.reduce((sum, piece) => sum + piece.length, 0);
}

/** No model can hold this text: it is another one in each process. */
const placeOfCells = `cells ${crypto.randomUUID()}`;

function workbookJson(model: WorkbookContent): ModelJson {
  const sheets = model.sheets as readonly Sheet[];
  const emptied = sheets.map((sheet) => ({ ...sheet, cells: placeOfCells }));
  const rest = JSON.stringify({ ...model, sheets: emptied }).split(JSON.stringify(placeOfCells));
  return rest.flatMap((text, at) => {
    const cells = sheets[at]?.cells;
    return cells ? [Buffer.from(text), cellsJson(cells)] : [Buffer.from(text)];
  });
}

function cellsJson(cells: Cells): Buffer {
  const known = written.get(cells);
  if (known) return known;
  const json = Buffer.from(JSON.stringify(cells));
  written.set(cells, json);
  return json;
}
