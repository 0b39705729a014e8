// Writes a table of a worksheet.

import { NS } from "../../../core/office/office-xml";
import { xmlDeclaration } from "../../../core/office/new-package";
import type { AutoFilter } from "../../model/data-rules";
import type { WorksheetTable } from "../../model/analysis";
import { filterXml } from "./filters";
import { attributeText } from "./worksheet-markup";

/** The id is the table's own in the whole workbook. */
export function tablePart(
  id: number,
  { name, ref }: WorksheetTable,
  { headings, filter }: { headings: readonly string[]; filter: AutoFilter },
): string {
  // Programs compare these with the cells, where line breaks stand as they are.
  const columns = headings.map((heading, at) => {
    const text = attributeText(heading).replaceAll("&#10;", "_x000a_");
    return `<tableColumn id="${at + 1}" name="${text}"/>`;
  });
  return (
    `${xmlDeclaration}<table xmlns="${NS.sheet}" id="${id}" name="${name}" displayName="${name}"` +
    ` ref="${ref}" totalsRowShown="0">${filterXml(filter)}` +
    `<tableColumns count="${columns.length}">${columns.join("")}</tableColumns>` +
    '<tableStyleInfo name="TableStyleMedium2" showFirstColumn="0" showLastColumn="0"' +
    ' showRowStripes="1" showColumnStripes="0"/></table>'
  );
}
