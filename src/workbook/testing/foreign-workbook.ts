// A workbook as other programs write it, with something of everything that saves have to
// carry over: shared texts, theme fonts, borders, names, a list of choices, print ranges,
// the order of calculation and titles among the properties.

import { relationships, smallPackage, type SmallPackage } from "./small-package";

const office = "http://schemas.openxmlformats.org/officeDocument/2006";
const properties = `${office}/extended-properties`;
const types = `${office}/docPropsVTypes`;

/** The titles of a file's worksheets among its properties. */
export function titles(...names: string[]): string {
  // The names go into the markup as they stand, so a name with an ampersand or an angle bracket
  // must be given already escaped.
  const entries = names.map((name) => `<vt:lpstr>${name}</vt:lpstr>`).join("");
  // The first vector pairs a heading with its count, the second lists the names. Three names give
  // 3 in both places, and both have to match the entries.
  return (
    `<Properties xmlns="${properties}" xmlns:vt="${types}"><HeadingPairs>` +
    '<vt:vector size="2" baseType="variant"><vt:variant><vt:lpstr>Worksheets</vt:lpstr></vt:variant>' +
    `<vt:variant><vt:i4>${names.length}</vt:i4></vt:variant></vt:vector></HeadingPairs>` +
    `<TitlesOfParts><vt:vector size="${names.length}" baseType="lpstr">${entries}</vt:vector>` +
    "</TitlesOfParts></Properties>"
  );
}

/**
 * Cells point into cellXfs by position, counted from 0. Style 1 takes number format 170, font 1
 * and border 1, so the 2.5 in B1 reads "2.5 kg" with a thin left border. Style 2 is a built-in
 * date format in an unlocked cell. An entry added in the middle would shift what the later numbers
 * refer to.
 */
const styles =
  '<numFmts count="1"><numFmt numFmtId="170" formatCode="0.0&quot; kg&quot;"/></numFmts>' +
  '<fonts count="2"><font><sz val="11"/><name val="Arial"/></font>' +
  '<font><sz val="12"/><color theme="1"/><name val="Calibri"/><family val="2"/><scheme val="minor"/></font></fonts>' +
  '<fills count="2"><fill><patternFill patternType="none"/></fill>' +
  '<fill><patternFill patternType="gray125"/></fill></fills>' +
  '<borders count="2"><border/><border><left style="thin"/></border></borders>' +
  '<cellStyleXfs count="1"><xf numFmtId="0" fontId="0" fillId="0" borderId="0"/></cellStyleXfs>' +
  '<cellXfs count="3"><xf numFmtId="0" fontId="0" fillId="0" borderId="0" xfId="0"/>' +
  '<xf numFmtId="170" fontId="1" fillId="0" borderId="1" xfId="0" applyFont="1" applyBorder="1"/>' +
  '<xf numFmtId="14" fontId="0" fillId="0" borderId="0" xfId="0"><protection locked="0"/></xf></cellXfs>';

/**
 * The second row and its cells give no position, so it follows from their order: the formula is
 * A2, the text B2. The stored result is 2.5 × 0.19 = 0.475, since B1 is the only number in B1:B9
 * and Rate is 0.19. Cells of type s hold an index into sharedStrings, where 0 is "Größe".
 */
const data =
  '<dimension ref="A1:C4"/><sheetViews><sheetView tabSelected="1" workbookViewId="0"/></sheetViews>' +
  '<sheetFormatPr defaultRowHeight="15"/><cols><col min="1" max="3" width="12.5" style="0" bestFit="1"/></cols>' +
  '<sheetData><row r="1" spans="1:3"><c r="A1" t="s"><v>0</v></c><c r="B1" s="1"><v>2.5</v></c>' +
  '<c r="C1" s="2"><v>45292</v></c></row><row><c><f ca="1">SUM(B1:B9)*Rate</f><v>0.475</v></c>' +
  '<c t="s"><v>1</v></c></row><row r="4" ht="30" customHeight="1"><c r="A4" t="b"><v>1</v></c></row></sheetData>' +
  '<mergeCells count="1"><mergeCell ref="A3:C3"/></mergeCells>' +
  '<dataValidations count="2"><dataValidation type="list" showErrorMessage="1" sqref="A1">' +
  '<formula1>Cities</formula1></dataValidation><dataValidation type="list" showErrorMessage="1" sqref="B2">' +
  "<formula1>More!$A$1:$A$3</formula1></dataValidation></dataValidations>" +
  '<pageMargins left="0.7" right="0.7" top="0.75" bottom="0.75" header="0.3" footer="0.3"/>';

/**
 * localSheetId counts worksheets from 0, so the print area belongs to Data.
 */
const names =
  '<definedNames><definedName name="_xlnm.Print_Area" localSheetId="0">Data!$A$1:$C$4</definedName>' +
  '<definedName name="Cities" comment="where" customMenu="kept">More!$A$1:$A$3</definedName>' +
  '<definedName name="Rate">0.19</definedName></definedNames><calcPr calcId="191029"/>';

export function foreignWorkbook(changes: SmallPackage = {}): Uint8Array {
  // A member in changes replaces the whole member here, except parts, which are merged by name and
  // therefore have to follow the spread. The relationships are written anew to include calcChain.
  // Worksheets must stay first among them, because the workbook part refers to its sheets as rId1,
  // rId2 and rId3. Other sheets in number or name need matching parts as well.
  return smallPackage({
    sheets: {
      Data: data,
      More: '<sheetData><row r="1"><c r="A1" t="s"><v>1</v></c><c r="B1"><f>Data!B1</f><v>2.5</v></c></row></sheetData>',
      Plain: '<sheetData><row r="1"><c r="A1"><v>7</v></c></row></sheetData>',
    },
    styles,
    sharedStrings: [
      "<t>Größe</t>",
      '<t xml:space="preserve"> Rome</t><rPh sb="0" eb="1"><t>x</t></rPh>',
    ],
    afterSheets: names,
    contentTypes: {
      "xl/calcChain.xml":
        "application/vnd.openxmlformats-officedocument.spreadsheetml.calcChain+xml",
    },
    ...changes,
    parts: {
      "docProps/app.xml": titles("Data", "More", "Plain"),
      "xl/calcChain.xml": `<calcChain xmlns="${office}"><c r="A2" i="1"/></calcChain>`,
      "xl/_rels/workbook.xml.rels": relationships([
        ...(["1", "2", "3"].map((n) => ["worksheet", `worksheets/sheet${n}.xml`]) as [
          string,
          string,
        ][]),
        ["styles", "styles.xml"],
        ["sharedStrings", "sharedStrings.xml"],
        ["calcChain", "calcChain.xml"],
      ]),
      ...changes.parts,
    },
  });
}
