// Collects how the cells of a workbook look, and writes the part that says so. Cells
// refer to their look by a number; number 0 is that of cells without a format.

import { NS } from "../../../core/office/office-xml";
import { escapeAttribute } from "../../../core/office/xml/write-xml";
import { createNumberFormatRegistry } from "../../formats/number-format-registry";
import { failOverLooks, lookKey, mostLooks } from "../../gate/count-looks";
import type { RuleFormat } from "../../model/data-rules";
import type { CellFormat, WorksheetCell } from "../../model/workbook-model";
import { differentialStylesXml } from "./data-rules";
import { argb, flag } from "./worksheet-markup";

export class CellStyles {
  readonly #formats: CellFormat[] = [{}];
  readonly #byIdentity = new Map([[lookKey({}), 0]]);
  /** Most cells that look alike share their format, which saves spelling it out. */
  readonly #byRecord = new Map<CellFormat, number>();

  constructor(private readonly defaultFormat: CellFormat = {}) {}

  stylesFor({ format }: WorksheetCell): number {
    if (!format) return 0;
    let style = this.#byRecord.get(format);
    if (style === undefined) this.#byRecord.set(format, (style = this.#styleOf(format)));
    return style;
  }

  #styleOf(format: CellFormat): number {
    const identity = lookKey(format);
    const known = this.#byIdentity.get(identity);
    if (known !== undefined) return known;
    const style = this.#formats.length;
    if (style >= mostLooks) failOverLooks();
    this.#formats.push(format);
    this.#byIdentity.set(identity, style);
    return style;
  }

  /** The styles part. The second list holds the looks that conditional formats give. */
  part(ruleFormats: readonly RuleFormat[]): string {
    const numberFormats = createNumberFormatRegistry();
    const cellFormats = this.#formats.map((format, style) =>
      cellFormat(format, style, numberFormats.idFor(format)),
    );
    const codes = numberFormats.entries.map(
      ({ id, code }) => `<numFmt numFmtId="${id}" formatCode="${escapeAttribute(code)}"/>`,
    );
    const fills = [
      '<fill><patternFill patternType="none"/></fill>',
      '<fill><patternFill patternType="gray125"/></fill>',
      ...this.#formats.map(fill),
    ];
    return (
      `<?xml version="1.0" encoding="UTF-8"?><styleSheet xmlns="${NS.sheet}">` +
      (codes.length > 0 ? list("numFmts", codes) : "") +
      list(
        "fonts",
        this.#formats.map((format) => font({ ...this.defaultFormat, ...format })),
      ) +
      list("fills", fills) +
      list("borders", ["<border><left/><right/><top/><bottom/><diagonal/></border>"]) +
      list("cellStyleXfs", ['<xf numFmtId="0" fontId="0" fillId="0" borderId="0"/>']) +
      list("cellXfs", cellFormats) +
      list("cellStyles", ['<cellStyle name="Normal" xfId="0" builtinId="0"/>']) +
      differentialStylesXml(ruleFormats) +
      "</styleSheet>"
    );
  }
}

function list(name: string, entries: readonly string[]): string {
  return `<${name} count="${entries.length}">${entries.join("")}</${name}>`;
}

function font({ bold, italic, underline, size = 11, color, font = "Arial" }: CellFormat): string {
  return (
    "<font>" +
    (bold ? "<b/>" : "") +
    (italic ? "<i/>" : "") +
    (underline ? "<u/>" : "") +
    `<sz val="${size}"/>` +
    (color ? `<color rgb="${argb(color)}"/>` : "") +
    `<name val="${escapeAttribute(font)}"/></font>`
  );
}

function fill({ fill }: CellFormat): string {
  if (!fill) return '<fill><patternFill patternType="none"/></fill>';
  return (
    `<fill><patternFill patternType="solid"><fgColor rgb="${argb(fill)}"/>` +
    '<bgColor indexed="64"/></patternFill></fill>'
  );
}

function cellFormat({ align = "left", wrap }: CellFormat, style: number, code: number): string {
  return (
    `<xf numFmtId="${code}" fontId="${style}" fillId="${style + 2}" borderId="0" xfId="0"` +
    ' applyFont="1" applyFill="1" applyNumberFormat="1" applyAlignment="1">' +
    `<alignment horizontal="${align}" wrapText="${flag(wrap)}"/></xf>`
  );
}
