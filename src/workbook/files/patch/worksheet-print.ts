// Writes changed print settings into a package that was made elsewhere. Attributes that
// our settings don't know, such as the chosen printer, stay.

import { NS, parseOfficeXml, setChild } from "../../../core/office/office-xml";
import { workbookChild } from "../../../core/office/workbooks/workbook-child";
import { ensureChild } from "../../../core/office/xml/ensure-child";
import {
  append,
  attribute,
  child,
  childrenNamed,
  copyNode,
  createElement,
  descendants,
  elements,
  givenAttribute,
  removeNode,
  setAttribute,
  setChildren,
  setText,
  textContent,
  type XmlDocument,
  type XmlElement,
} from "../../../core/office/xml/xml-tree";
import { sheetQualifier } from "../../../formula/formula-scanner";
import type { StoredPrintSetup, WorksheetPrintSetup } from "../../model/print-setup";
import { worksheetPrintNames } from "../../print/print-names";
import { worksheetPrintSetup } from "../../print/print-setup";
import { union } from "../import/sheet/print-ranges";
import { isOn } from "../native-attributes";
import { worksheetPrintPropertiesXml, worksheetPrintXml } from "../own/print-markup";
import { worksheetChild } from "./sheet-layout";

/** `position` counts the worksheets from 0. */
export function patchNativeWorksheetPrint(
  worksheet: XmlDocument,
  workbook: XmlDocument,
  position: number,
  name: string,
  stored: StoredPrintSetup | undefined,
): void {
  // The settings become markup first and are parsed into a small worksheet. The patch functions
  // then carry its values over element by element, which leaves alone what it doesn't mention.
  const printSetup = worksheetPrintSetup(stored);
  const markup = worksheetPrintPropertiesXml({ printSetup }) + worksheetPrintXml({ printSetup });
  const wanted = parseOfficeXml(`<worksheet xmlns="${NS.sheet}">${markup}</worksheet>`).root;
  patchPage(worksheet.root, wanted);
  patchHeaderAndFooter(worksheet.root, wanted);
  patchBreaks(worksheet.root, wanted, "rowBreaks");
  patchBreaks(worksheet.root, wanted, "colBreaks");
  // Print areas and titles are defined names, which stand in the workbook part and not in that of
  // the worksheet.
  patchPrintNames(workbook.root, { position, name, printSetup });
}

function patchPage(worksheet: XmlElement, wanted: XmlElement) {
  const properties = worksheetChild(worksheet, "sheetPr");
  const scaling = child(child(wanted, NS.sheet, "sheetPr"), NS.sheet, "pageSetUpPr");
  setChild(properties, NS.sheet, "pageSetUpPr", {
    fitToPage: attribute(scaling, "", "fitToPage"),
  });
  // The wanted markup must hold all three elements, or the assertion below fails. Attributes are
  // set one at a time and none is removed, so unknown ones survive.
  for (const name of ["printOptions", "pageMargins", "pageSetup"] as const) {
    const element = worksheetChild(worksheet, name);
    for (const { local, value } of child(wanted, NS.sheet, name)!.attributes) {
      // The settings have no margins for headers and footers: those of the package stay.
      const isKept = name === "pageMargins" && (local === "header" || local === "footer");
      // The schema requires header and footer in pageMargins. An element that has them keeps them,
      // while one just created takes those of the markup.
      if (!isKept || givenAttribute(element, "", local) === undefined)
        setAttribute(element, "", local, value);
    }
    // Turned off where it is given, as the printer's defaults would otherwise take the place of
    // the settings written here.
    if (givenAttribute(element, "", "usePrinterDefaults") !== undefined)
      setAttribute(element, "", "usePrinterDefaults", "0");
  }
}

/**
 * The sequence that the schema demands. ensureChild uses it to place a missing element between
 * those present.
 */
const headerOrder = [
  "oddHeader",
  "oddFooter",
  "evenHeader",
  "evenFooter",
  "firstHeader",
  "firstFooter",
];

function patchHeaderAndFooter(worksheet: XmlElement, wanted: XmlElement) {
  const element = worksheetChild(worksheet, "headerFooter");
  for (const { local, children } of elements(child(wanted, NS.sheet, "headerFooter")))
    setText(
      ensureChild(element, NS.sheet, local, {}, headerOrder),
      children.map(textContent).join(""),
    );
}

/** Manual breaks are replaced. Those that programs set while printing stay. */
function patchBreaks(worksheet: XmlElement, wanted: XmlElement, name: "rowBreaks" | "colBreaks") {
  // A missing list gives no breaks, so worksheets without any need no case of their own.
  const breaksOf = (root: XmlElement) =>
    childrenNamed(child(root, NS.sheet, name), NS.sheet, "brk");
  const idOf = (entry: XmlElement) => Number(attribute(entry, "", "id"));
  const manual = breaksOf(wanted);
  const taken = new Set(manual.map(idOf));
  // An automatic break yields to a manual one at the same id, or the id would appear twice. With
  // manual 10 and automatic 20 and 30 in the package and only 20 wanted, 20 stays as manual and 30
  // as automatic: count is 2, manualBreakCount 1.
  const automatic = breaksOf(worksheet).filter(
    (entry) => !isOn(entry, "man") && !taken.has(idOf(entry)),
  );
  const all = [...manual, ...automatic].sort((one, other) => idOf(one) - idOf(other));
  const old = child(worksheet, NS.sheet, name);
  // The old list goes even if nothing follows it, so no empty one is left behind.
  if (old) removeNode(old);
  if (all.length === 0) return;
  const list = worksheetChild(worksheet, name);
  setAttribute(list, "", "count", all.length);
  setAttribute(list, "", "manualBreakCount", manual.length);
  // The entries come from the wanted tree and from the list just removed, so copies are put into
  // the new one.
  setChildren(list, all.map(copyNode));
}

// --- Print area and titles --------------------------------------------------

type PrintedSheet = { position: number; name: string; printSetup: WorksheetPrintSetup };

/**
 * Clears the print names of this worksheet first and adds the wanted ones after that. In the other
 * order, addPrintName would find the old name and skip the new value.
 */
function patchPrintNames(workbook: XmlElement, { position, name, printSetup }: PrintedSheet) {
  const present = child(workbook, NS.sheet, "definedNames");
  for (const node of childrenNamed(present, NS.sheet, "definedName")) {
    const title = attribute(node, "", "name");
    if (title !== "_xlnm.Print_Area" && title !== "_xlnm.Print_Titles") continue;
    const owner = givenAttribute(node, "", "localSheetId");
    // Without localSheetId the name belongs to the whole workbook and may cover other worksheets,
    // so it can't just be removed.
    if (owner === undefined) splitSharedName(workbook, node, name);
    else if (Number(owner) === position) removeNode(node);
  }
  // The names are made from a workbook of this one worksheet. Its place there says nothing about
  // the real one, so position is passed along separately.
  const names = worksheetPrintNames({ sheets: [{ name, cells: {}, printSetup }] });
  for (const { name: title, value } of names) addPrintName(workbook, { title, position, value });
  // Looked up again, because addPrintName may have created the list since.
  const list = child(workbook, NS.sheet, "definedNames");
  if (list && elements(list).length === 0) removeNode(list);
}

/**
 * One name may hold the ranges of several worksheets. When one of them changes, the
 * others get names of their own.
 */
function splitSharedName(workbook: XmlElement, node: XmlElement, changed: string) {
  // If a name holds North!$A$1:$B$5,South!$A$1:$C$9 and North changes, South gets a name of its
  // own with its range and the shared one goes. North's range is dropped here, as its new one
  // comes from the settings.
  const ranges = union(textContent(node).trim()).map((range) => range.trim());
  const sheetOf = (range: string) => sheetQualifier(range, 0)?.sheet;
  // A shared name that doesn't mention the changed worksheet stays whole.
  if (!ranges.some((range) => sheetOf(range) === changed)) return;
  const title = attribute(node, "", "name");
  // The position among the sheet elements, counted from 0, is what localSheetId refers to.
  descendants(workbook, NS.sheet, "sheet").forEach((sheet, position) => {
    const name = attribute(sheet, "", "name");
    const own = ranges.filter((range) => sheetOf(range) === name);
    if (name !== changed && own.length > 0)
      addPrintName(workbook, { title, position, value: own.join(",") });
  });
  removeNode(node);
}

function addPrintName(
  workbook: XmlElement,
  { title, position, value }: { title: string; position: number; value: string },
) {
  const list = workbookChild(workbook, "definedNames");
  // A name that the worksheet already has of its own wins over its part of a shared one, since a
  // title may occur only once for each worksheet.
  const isTaken = childrenNamed(list, NS.sheet, "definedName").some(
    (node) =>
      attribute(node, "", "name") === title &&
      attribute(node, "", "localSheetId") === String(position),
  );
  const attributes = { name: title, localSheetId: position };
  if (!isTaken) append(list, createElement(NS.sheet, "definedName", attributes, [value]));
}
