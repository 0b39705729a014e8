// Writes the print settings of a worksheet. A worksheet without any is printed with our
// defaults in other programs too.

import { findPaper } from "../../../core/model/paper";
import { getColIndex } from "../../../formula/cell-address";
import type { WorksheetModel } from "../../model/workbook-model";
import { worksheetPrintSetup } from "../../print/print-setup";
import { elementText, flag } from "./worksheet-markup";

/**
 * Only the settings are needed, so callers can pass an object without cells or a name.
 */
type Printed = Pick<WorksheetModel, "printSetup">;

/** The `sheetPr` element. */
export function worksheetPrintPropertiesXml({ printSetup }: Printed): string {
  // Both functions resolve the settings through worksheetPrintSetup, so this flag and the scale in
  // pageSetup rest on the same defaults.
  const { scaling } = worksheetPrintSetup(printSetup);
  return `<sheetPr><pageSetUpPr fitToPage="${flag(scaling.mode === "fit")}"/></sheetPr>`;
}

/** The elements from `printOptions` to `colBreaks`, in their order. */
export function worksheetPrintXml({ printSetup }: Printed): string {
  const setup = worksheetPrintSetup(printSetup);
  const { left, right, top, bottom, scaling } = setup;
  const { percent, wide, tall } = scaling;
  const orientation = setup.landscape ? "landscape" : "portrait";
  // These are live codes for the page and the number of pages. They must not pass through
  // plainText, which would turn them into visible text.
  const pages = setup.pageNumbers ? "&P / &N" : "";
  // Empty pieces are dropped before joining, so no stray space remains. "Confidential" with page
  // numbers gives "Confidential &P / &N"; an empty footer gives just the codes.
  const footer = [plainText(setup.footer), pages].filter(Boolean).join(" ");
  // Columns are stored as letters and become indexes from 0, so C is 2. Row breaks are stored from
  // 1 and lose one below.
  const columns = setup.columnBreaks.map(getColIndex);
  return (
    `<printOptions headings="${flag(setup.headings)}"` +
    ` horizontalCentered="${flag(setup.horizontalCentered)}"` +
    ` verticalCentered="${flag(setup.verticalCentered)}" gridLines="${flag(setup.gridlines)}"/>` +
    `<pageMargins left="${left}" right="${right}" top="${top}" bottom="${bottom}"` +
    ' header="0.2" footer="0.2"/>' +
    `<pageSetup paperSize="${findPaper(setup.paper)!.excelCode}" orientation="${orientation}"` +
    ` pageOrder="${setup.pageOrder}" scale="${percent}" fitToWidth="${wide}" fitToHeight="${tall}"/>` +
    `<headerFooter><oddHeader>${elementText(`&C${plainText(setup.header)}`)}</oddHeader>` +
    `<oddFooter>${elementText(`&C${footer}`)}</oddFooter></headerFooter>` +
    breaks(
      "rowBreaks",
      16_383,
      setup.rowBreaks.map((row) => row - 1),
    ) +
    breaks("colBreaks", 1_048_575, columns)
  );
}

/** Headers and footers hold codes that begin with "&". */
function plainText(text: string): string {
  // A doubled sign is printed as one. This has to happen before "&C" is put in front, or that code
  // would be doubled too.
  return text.replaceAll("&", "&&");
}

/**
 * The starts must already count from 0. max is the last index in the other direction: a row break
 * runs across the columns, a column break down the rows.
 */
function breaks(name: string, max: number, starts: readonly number[]): string {
  if (starts.length === 0) return "";
  const entries = starts.map((id) => `<brk id="${id}" min="0" max="${max}" man="1"/>`);
  const count = starts.length;
  return `<${name} count="${count}" manualBreakCount="${count}">${entries.join("")}</${name}>`;
}
