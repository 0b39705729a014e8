// PageSetup of a worksheet. Whatever a macro writes passes the check of the print dialog.

import { paperForExcel, findPaper } from "../../../core/model/paper";
import { dataRange } from "../../../formula/cell-address";
import type { WorksheetPrintSetup } from "../../../workbook/model/print-setup";
import { worksheetPrintSetup } from "../../../workbook/print/print-setup";
import { numericNumber } from "../../runtime/values/conversions";
import { VbaError, vbaFailure } from "../../runtime/values/failures";
import type { VbaValue } from "../../runtime/values/vba-value";
import { members, ownerMembers, readOnly, type Member } from "../object-kinds";
import { excelObject, type ExcelObject, type ExcelObjectKind } from "./excel-object";
import type { WorkbookRun } from "./workbook-run";

type Setup = WorksheetPrintSetup;
type SetupMember = Member<WorkbookRun, ExcelObject<"sheetPageSetup">>;

/**
 * Counted before && and the page code are decoded, so a doubled ampersand takes two.
 */
const longestHeader = 200; // UTF-16 units, as macros write it
/**
 * Margins are stored in inches but macros use points: 36 points are 0.5.
 */
const inch = 72; // points

/** `write` gives what changes in the settings. */
function setting(
  read: (setup: Setup) => VbaValue,
  write: (value: VbaValue, setup: Setup) => Partial<Setup>,
): SetupMember {
  return {
    read: (run, { sheet }) => read(currentSetup(run, sheet)),
    write(run, { sheet }, value) {
      const setup = currentSetup(run, sheet);
      // The part that changes is laid over the complete settings and the result is checked as a
      // whole. A value that fails throws here, before the workbook is marked as edited or the
      // sheet touched.
      const printSetup = worksheetPrintSetup({ ...setup, ...write(value, setup) });
      run.edited();
      run.changeSheet(sheet, { printSetup });
    },
  };
}

/**
 * Reading and writing both pass through here, so a sheet with unsupported imported settings
 * refuses either one. That keeps a write from replacing a layout which the model holds only in
 * part.
 */
function currentSetup(run: WorkbookRun, index: number): Setup {
  const sheet = run.sheet(index);
  if (!sheet) throw vbaFailure("This PageSetup needs a worksheet.");
  if (sheet.printLayoutUnsupported?.length)
    throw vbaFailure(
      "This imported PageSetup contains unsupported settings; its original layout is preserved.",
    );
  // Fills in the settings that the sheet lacks, so callers get a complete set even when it has
  // none.
  return worksheetPrintSetup(sheet.printSetup);
}

export const pageSetupKind: ExcelObjectKind<"sheetPageSetup"> = {
  members: members<WorkbookRun, ExcelObject<"sheetPageSetup">>({
    ...ownerMembers,
    parent: readOnly((_run, { sheet }) => excelObject("sheet", { sheet })),
    zoom: setting(
      ({ scaling }) => (scaling.mode === "fit" ? false : scaling.percent),
      (value, { scaling }) => {
        // Only the mode changes, and the percentage stays for later. The comparison is strict, so
        // the number 0 does not mean False and falls through to the range check, which refuses it.
        if (value === false) return { scaling: { ...scaling, mode: "fit" } };
        const percent = wholeNumber(value, 10, 400, "Zoom must be False or 10–400 percent.");
        // The page counts are kept too, and come back into use when Zoom is set to False.
        return { scaling: { ...scaling, mode: "percent", percent } };
      },
    ),
    fittopageswide: pageCount("wide"),
    fittopagestall: pageCount("tall"),
    orientation: setting(
      ({ landscape }) => (landscape ? 2 : 1),
      (value) => ({ landscape: wholeNumber(value, 1, 2) === 2 }),
    ),
    order: setting(
      ({ pageOrder }) => (pageOrder === "overThenDown" ? 2 : 1),
      (value) => ({ pageOrder: wholeNumber(value, 1, 2) === 2 ? "overThenDown" : "downThenOver" }),
    ),
    papersize: setting(
      ({ paper }) => findPaper(paper)!.excelCode,
      (value) => {
        // Macros give the paper as Excel's number while the settings store a name, and reading
        // turns it back. An unknown number must stop here, because the reader takes it for granted
        // that the name is found.
        const paper = paperForExcel(numericNumber(value))?.name;
        if (!paper)
          throw vbaFailure(
            "This PageSetup paper size is not implemented. Choose a supported paper size.",
          );
        return { paper };
      },
    ),
    leftmargin: margin("left"),
    rightmargin: margin("right"),
    topmargin: margin("top"),
    bottommargin: margin("bottom"),
    printgridlines: choice("gridlines"),
    printheadings: choice("headings"),
    centerhorizontally: choice("horizontalCentered"),
    centervertically: choice("verticalCentered"),
    printarea: setting(
      ({ area }) => area.replace(/([A-Z]+)([0-9]+)/g, "$$$1$$$2"),
      (value) => {
        // Stored without dollar signs, as A1:C10; the reader puts them back to give $A$1:$C$10.
        const area = plainAddress(value);
        // Called for its error alone: a range such as C10:A1 is refused. The empty string means no
        // print area and skips the check.
        if (area) dataRange(area);
        return { area };
      },
    ),
    printtitlerows: setting(
      ({ repeatRows }) => lockedLines(repeatRows),
      (value) => ({ repeatRows: plainAddress(value) }),
    ),
    printtitlecolumns: setting(
      ({ repeatColumns }) => lockedLines(repeatColumns),
      (value) => ({ repeatColumns: plainAddress(value) }),
    ),
    centerheader: setting(
      ({ header }) => escaped(header),
      (value) => ({ header: headerText(value).text }),
    ),
    centerfooter: setting(
      ({ footer, pageNumbers }) =>
        [escaped(footer), pageNumbers ? pageCode : ""].filter(Boolean).join(" "),
      (value) => {
        // Just the footer may end in the page code, which is stored as a flag apart from the text.
        // The reader joins the two with a space again and leaves out whichever is empty.
        const { text, hasPageNumbers } = headerText(value, { isFooter: true });
        return { footer: text, pageNumbers: hasPageNumbers };
      },
    ),
  }),
  // Members that the table lacks are refused by name, with a different ending for reading and for
  // assigning.
  refusal: (member, access) =>
    vbaFailure(
      "Excel PageSetup.",
      member,
      access === "read" ? " is not implemented." : " cannot be assigned yet.",
    ),
};

// --- Kinds of settings ------------------------------------------------------------

function wholeNumber(value: VbaValue, least: number, most: number, sentence?: string): number {
  const number = numericNumber(value);
  if (!Number.isInteger(number) || number < least || number > most)
    throw new VbaError(1004, sentence);
  return number;
}

/**
 * False and 0 are the same setting, stored as 0 and read as False. Writing a count leaves the
 * scaling mode alone, so it takes effect only once Zoom is False.
 */
function pageCount(side: "wide" | "tall"): SetupMember {
  const sentence = "Fit dimensions must be False or 0–100 pages.";
  return setting(
    ({ scaling }) => scaling[side] || false,
    (value, { scaling }) => {
      const pages = value === false ? 0 : wholeNumber(value, 0, 100, sentence);
      return { scaling: { ...scaling, [side]: pages } };
    },
  );
}

/**
 * No limits are tested here; the check of the whole setup does that. A left margin of 10 points,
 * about 0.14 inches, is refused there.
 */
function margin(side: "left" | "right" | "top" | "bottom"): SetupMember {
  return setting(
    (setup) => setup[side] * inch,
    (value) => ({ [side]: numericNumber(value) / inch }),
  );
}

function choice(
  name: "gridlines" | "headings" | "horizontalCentered" | "verticalCentered",
): SetupMember {
  return setting(
    (setup) => setup[name],
    (value) => {
      // Of the numbers only 0 and -1, the numeric forms of False and True, are let in. A 1 is a
      // type mismatch, although Boolean would accept it.
      if (typeof value !== "boolean" && value !== 0 && value !== -1) throw new VbaError(13);
      return { [name]: Boolean(value) };
    },
  );
}

// --- Addresses ------------------------------------------------------------------

function plainAddress(value: VbaValue): string {
  if (typeof value !== "string") throw new VbaError(13);
  return value.replaceAll("$", "").toUpperCase();
}

/** Rows or columns, always from one to another. */
function lockedLines(text: string): string {
  if (text === "") return "";
  const [first, last] = text.split(":");
  // A single row or column stands for both ends: "3" reads as "$3:$3" and "A:B" as "$A:$B".
  return `$${first}:$${last || first}`;
}

// --- Headers --------------------------------------------------------------------

const pageCode = "&P / &N";

/**
 * The reverse of what headerText decodes, so that text read by a macro can be written back
 * unchanged.
 */
const escaped = (text: string) => text.replaceAll("&", "&&");

/**
 * "Page &P / &N" collects "Page " and then finds that the rest is just the page code, so it gives
 * "Page" and true. The code counts only in a footer and only at the very end; elsewhere its & is
 * refused like other formatting codes.
 */
function headerText(
  value: VbaValue,
  { isFooter = false } = {},
): { text: string; hasPageNumbers: boolean } {
  if (typeof value !== "string" || value.length > longestHeader)
    throw new VbaError(1004, "Use header/footer text up to 200 characters.");
  let text = "";
  for (let at = 0; at < value.length; at++) {
    if (value[at] !== "&") text += value[at]!;
    else if (isFooter && value.slice(at) === pageCode)
      return { text: text.replace(/ $/, ""), hasPageNumbers: true };
    else if (value[at + 1] === "&") {
      text += "&";
      // Steps over the second ampersand, which would otherwise be taken for the start of a code.
      // "Tom && Jerry" is stored as "Tom & Jerry".
      at++;
    } else
      throw vbaFailure(
        "This VBA header/footer formatting code is not implemented. Use text, && and an optional final &P / &N.",
      );
  }
  // A footer written without the page code thereby turns page numbers off.
  return { text, hasPageNumbers: false };
}
