// Reads the lists of choices among the entry checks of a foreign worksheet. A check of
// another kind, or one that behaves otherwise than ours, refuses them all.

import { NS } from "../../../../core/office/office-xml";
import {
  attribute,
  childrenNamed,
  elements,
  isElement,
  textContent,
  type XmlDocument,
  type XmlElement,
} from "../../../../core/office/xml/xml-tree";
import { safeZezavavFormula } from "../../../../functions/formula-policy";
import type { ListValidation } from "../../../model/data-rules";
import { validateSheetData } from "../../../rules/sheet-data";
import { booleanAttribute, hasOnlyAttributes } from "../../native-attributes";
import { formulaFromFile } from "../formula-from-file";

/** A list compares nothing, but some programs give every check an operator and a second formula. */
const knownAttributes = [
  "type",
  "operator",
  "allowBlank",
  "showErrorMessage",
  "errorStyle",
  "errorTitle",
  "error",
  "sqref",
  "showDropDown",
  "showInputMessage",
];

/** By which one program finds its rules again after several people have edited them. */
const identities = "http://schemas.microsoft.com/office/spreadsheetml/2014/revision";

/** One rule for each element of the group, in their order. Throws when the worksheet has any other. */
export function readNativeListValidation(doc: XmlDocument): ListValidation[] {
  const groups = childrenNamed(doc.root, NS.sheet, "dataValidations");
  if (groups.length > 1) throw new Error("Duplicate validation groups.");
  const validations = elements(groups[0]).map(readRule);
  validateSheetData({ validations });
  return validations;
}

function readRule(node: XmlElement): ListValidation {
  if (!isElement(node, NS.sheet, "dataValidation") || attribute(node, "", "type") !== "list")
    throw new Error("Other imported validation types remain protected.");
  if (
    !hasOnlyAttributes(node, knownAttributes, { besides: identities }) ||
    readBoolean(node, "showDropDown") || // despite its name, this hides the list
    !readBoolean(node, "showErrorMessage") ||
    (attribute(node, "", "errorStyle") || "stop") !== "stop"
  )
    throw new Error("Unsupported imported validation behavior.");
  readBoolean(node, "showInputMessage"); // hints are no part of the list
  const [source, ...more] = elements(node);
  if (
    !isElement(source, NS.sheet, "formula1") ||
    !more.every((each) => isElement(each, NS.sheet, "formula2")) ||
    elements(source).length > 0
  )
    throw new Error("Unsupported list source.");
  const ref = attribute(node, "", "sqref");
  if (/\s/.test(ref)) throw new Error("Multiple validation areas remain protected.");
  return {
    ref,
    type: "list",
    allowBlank: readBoolean(node, "allowBlank"),
    message: attribute(node, "", "error"),
    ...choices(textContent(source).trim()),
  };
}

function choices(source: string): Pick<ListValidation, "items" | "formula"> {
  const items = /^"([^"\u0000-\u001f]*)"$/.exec(source)?.[1];
  return items === undefined
    ? { formula: formulaFromFile(safeZezavavFormula(source)) }
    : { items: items.split(",") };
}

function readBoolean(node: XmlElement, name: string): boolean {
  return booleanAttribute(node, name, false, "Invalid validation Boolean.");
}
