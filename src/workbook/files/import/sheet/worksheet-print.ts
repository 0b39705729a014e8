// Reads how a foreign worksheet is printed. Whatever our settings can't express is
// named in a list, and then these settings stay as the package has them: printing and
// changing them would lose something that the workbook's author chose.

import { gridColumns, gridRows } from "../../../../core/model/cell-address";
import { paperForExcel } from "../../../../core/model/paper";
import { NS } from "../../../../core/office/office-xml";
import {
  attribute,
  child,
  descendants,
  elements,
  givenAttribute,
  isElement,
  textContent,
  type XmlDocument,
  type XmlElement,
} from "../../../../core/office/xml/xml-tree";
import { longestFormula } from "../../../../functions/formula-policy";
import { sheetQualifier } from "../../../../formula/formula-scanner";
import { isIntegerWithin } from "../../../model/checks";
import type { StoredPrintSetup, WorksheetPrintSetup } from "../../../model/print-setup";
import { worksheetPrintSetup } from "../../../print/print-setup";
import { isOn, isYesOrNo } from "../../native-attributes";
import { columnName, union } from "./print-ranges";

type NativePrint = {
  printSetup: WorksheetPrintSetup;
  printLayoutUnsupported?: string[]; // in the order in which they were met
};

type Reading = { setup: StoredPrintSetup; issues: Set<string> };

/** `position` counts the worksheets from 0. Nothing in a package makes it fail. */
export function readNativeWorksheetPrint(
  worksheet: XmlDocument,
  workbook: XmlDocument,
  name: string,
  position: number,
): NativePrint {
  const scaling = { mode: "percent", percent: 100 } as const;
  const reading: Reading = {
    setup: { scaling, pageNumbers: false, gridlines: false },
    issues: new Set(),
  };
  const { root } = worksheet;
  readPage(root, reading);
  readMargins(child(root, NS.sheet, "pageMargins"), reading);
  readOptions(child(root, NS.sheet, "printOptions"), reading);
  readHeaderAndFooter(child(root, NS.sheet, "headerFooter"), reading);
  readBreaks(root, reading);
  for (const node of descendants(workbook.root, NS.sheet, "definedName"))
    readPrintName(node, { name, position }, reading);
  const printSetup = withinLimits(reading);
  const { issues } = reading;
  return { printSetup, ...(issues.size > 0 ? { printLayoutUnsupported: [...issues] } : {}) };
}

function withinLimits({ setup, issues }: Reading): WorksheetPrintSetup {
  try {
    return worksheetPrintSetup(setup);
  } catch {
    issues.add("print settings outside supported limits");
    return worksheetPrintSetup();
  }
}

function isChosen(node: XmlElement | undefined, name: string, issues: Set<string>): boolean {
  if (!isYesOrNo(node, name)) issues.add("invalid print Boolean");
  return isOn(node, name);
}

function numberOr(usual: number, node: XmlElement, name: string): number {
  return Number(givenAttribute(node, "", name) ?? usual);
}

// --- The page ---------------------------------------------------------------

function readPage(worksheet: XmlElement, { setup, issues }: Reading) {
  const page = child(worksheet, NS.sheet, "pageSetup");
  if (!page) return;
  const text = (name: string) => attribute(page, "", name);
  const code = text("paperSize") || "1";
  const paper = paperForExcel(Number(code));
  const orientation = text("orientation") || "portrait";
  if (
    String(paper?.excelCode) !== code ||
    !["portrait", "landscape", "default"].includes(orientation)
  )
    issues.add("paper size or orientation");
  if (["paperWidth", "paperHeight"].some((name) => givenAttribute(page, "", name) !== undefined))
    issues.add("custom paper dimensions");
  setup.paper = paper?.name ?? "Letter";
  setup.landscape = orientation === "landscape";
  const properties = child(child(worksheet, NS.sheet, "sheetPr"), NS.sheet, "pageSetUpPr");
  setup.scaling = {
    mode: isChosen(properties, "fitToPage", issues) ? "fit" : "percent",
    percent: numberOr(100, page, "scale"),
    wide: numberOr(1, page, "fitToWidth"),
    tall: numberOr(1, page, "fitToHeight"),
  };
  const order = text("pageOrder") || "downThenOver";
  setup.pageOrder = order as WorksheetPrintSetup["pageOrder"]; // checked with the whole
  if (
    !["downThenOver", "overThenDown"].includes(order) ||
    ["blackAndWhite", "draft", "useFirstPageNumber"].some((name) => isChosen(page, name, issues)) ||
    numberOr(1, page, "firstPageNumber") !== 1 ||
    (text("cellComments") || "none") !== "none" ||
    (text("errors") || "displayed") !== "displayed"
  )
    issues.add("advanced page setup");
}

function readMargins(margins: XmlElement | undefined, { setup }: Reading) {
  for (const side of ["top", "right", "bottom", "left"] as const) {
    const inches = givenAttribute(margins, "", side);
    if (inches !== undefined) setup[side] = Number(inches);
  }
}

function readOptions(options: XmlElement | undefined, { setup, issues }: Reading) {
  if (!options) return;
  setup.gridlines = isChosen(options, "gridLines", issues);
  for (const name of ["headings", "horizontalCentered", "verticalCentered"] as const)
    setup[name] = isChosen(options, name, issues);
}

// --- Header and footer ------------------------------------------------------

function readHeaderAndFooter(node: XmlElement | undefined, { setup, issues }: Reading) {
  if (!node) return;
  const isOdd = ({ local }: XmlElement) => local === "oddHeader" || local === "oddFooter";
  if (
    isChosen(node, "differentOddEven", issues) ||
    isChosen(node, "differentFirst", issues) ||
    !elements(node).every(isOdd)
  )
    issues.add("different first/even print headers");
  const text = (name: string) => textContent(child(node, NS.sheet, name));
  setup.header = readCentred(text("oddHeader"), issues).text;
  const footer = readCentred(text("oddFooter"), issues, "&P / &N");
  setup.footer = footer.text;
  setup.pageNumbers = footer.endsInPages;
}

/** The plain text up to the first code, which may be that of the page numbers. */
function readCentred(stored: string, issues: Set<string>, pages?: string) {
  if (stored === "") return { text: "", endsInPages: false };
  const isCentred = stored.startsWith("&C");
  if (!isCentred) issues.add("noncentered headers or footers");
  const codes = isCentred ? stored.slice(2) : stored;
  let text = "";
  for (let at = 0; at < codes.length; at++) {
    if (codes[at] !== "&") text += codes[at];
    else if (codes[at + 1] === "&") text += codes[++at];
    else if (codes.slice(at) === pages) return { text: text.replace(/ $/, ""), endsInPages: true };
    else {
      issues.add("header or footer formatting codes");
      break;
    }
  }
  return { text, endsInPages: false };
}

// --- Page breaks ------------------------------------------------------------

/** Programs set breaks of their own while printing; only those of people are kept. */
function readBreaks(worksheet: XmlElement, { setup, issues }: Reading) {
  const read = (name: string, starts: number, span: number) => {
    const manual = elements(child(worksheet, NS.sheet, name)).filter(
      (node) => isElement(node, NS.sheet, "brk") && isChosen(node, "man", issues),
    );
    return manual.flatMap((node) => {
      const start = numberOr(NaN, node, "id");
      const isWhole =
        isIntegerWithin(start, 1, starts - 1) &&
        numberOr(0, node, "min") === 0 &&
        numberOr(span, node, "max") === span &&
        !isChosen(node, "pt", issues);
      if (!isWhole) issues.add("partial or pivot-created page breaks");
      return isWhole ? [start] : [];
    });
  };
  setup.rowBreaks = read("rowBreaks", gridRows, gridColumns - 1).map((start) => start + 1);
  setup.columnBreaks = read("colBreaks", gridColumns, gridRows - 1).map(columnName);
}

// --- Print area and titles --------------------------------------------------

function readPrintName(
  node: XmlElement,
  sheet: { name: string; position: number },
  { setup, issues }: Reading,
) {
  const title = attribute(node, "", "name");
  const owner = givenAttribute(node, "", "localSheetId");
  if (title !== "_xlnm.Print_Area" && title !== "_xlnm.Print_Titles") return;
  if (owner !== undefined && Number(owner) !== sheet.position) return;
  try {
    const text = textContent(node).trim();
    if (text.length > longestFormula) throw new Error("Every worksheet would read it again.");
    for (const range of union(text)) {
      const target = targetOn(sheet.name, range.trim(), owner !== undefined);
      if (target !== undefined) setPrintRange(setup, title, target);
    }
  } catch {
    issues.add("complex print ranges or titles");
  }
}

/** The cells without "$", or nothing for those of another worksheet. */
function targetOn(sheet: string, range: string, isOwned: boolean): string | undefined {
  const qualifier = sheetQualifier(range, 0);
  if (!qualifier?.sheet) throw new Error("A print range without its worksheet.");
  if (qualifier.sheet === sheet)
    return range.slice(qualifier.end).replaceAll("$", "").toUpperCase();
  if (isOwned) throw new Error("A print range on another worksheet.");
  return undefined;
}

const cell = "[A-Z]{1,3}[1-9][0-9]*";
const cells = new RegExp(`^${cell}(?::${cell})?$`);

function setPrintRange(setup: StoredPrintSetup, title: string, target: string) {
  let field: "area" | "repeatRows" | "repeatColumns" | undefined;
  if (title === "_xlnm.Print_Area") field = cells.test(target) ? "area" : undefined;
  else if (/^[0-9]+:[0-9]+$/.test(target)) field = "repeatRows";
  else if (/^[A-Z]{1,3}:[A-Z]{1,3}$/.test(target)) field = "repeatColumns";
  if (!field || setup[field] !== undefined) throw new Error("More than the settings can hold.");
  setup[field] = target;
}
