// Reads the text columns of a page. The model's columns are equally wide.

import { NS } from "../../../../core/office/office-xml";
import {
  elements,
  givenAttribute,
  textContent,
  type XmlElement,
} from "../../../../core/office/xml/xml-tree";
import type { DocumentLayout } from "../../../model/layout";
import { hasOnly, onOff, type ImportIssues } from "../word-values";

type ColumnFields = Pick<DocumentLayout, "columns" | "columnGap" | "columnSeparator">;

const known = ["num", "space", "equalWidth", "sep"];
const usualSpace = "720"; // twips, where a file names none
const largestSpace = 2_880;

/** One column needs no fields. */
export function importWordColumns(
  element: XmlElement | undefined,
  issues: ImportIssues,
): ColumnFields {
  if (!element) return {};
  const refuse = (phrase: string) => {
    issues.add(phrase);
    return {};
  };
  const isPlain = elements(element).length === 0 && textContent(element).trim() === "";
  if (!isPlain || !hasOnly(element, known)) return refuse("custom text-column definitions");

  const given = (name: string) => givenAttribute(element, NS.word, name);
  const count = given("num") ?? "1";
  if (!/^[123]$/.test(count)) return refuse("unsupported text-column count");
  const separator = onOff(given("sep") ?? "0");
  if (!onOff(given("equalWidth") ?? "1") || separator === undefined)
    return refuse("unequal or invalid text-column settings");
  const space = given("space") ?? usualSpace;
  if (!/^\d+$/.test(space) || Number(space) > largestSpace)
    return refuse("unsupported text-column spacing");
  if (count === "1") return {};
  return { columns: Number(count), columnGap: Number(space) / 1440, columnSeparator: separator };
}
