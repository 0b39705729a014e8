// The bare text of a Word file, for files that can only be read here. Nobody may take a tracked
// change for agreed text, so the words that one adds or deletes carry its mark.

import { NS } from "../../core/office/office-xml";
import {
  attribute,
  child,
  elements,
  isElement,
  type XmlElement,
} from "../../core/office/xml/xml-tree";
import type { TextNode, TrackedChangeMark } from "../model/rich-document";
import { readDate } from "../review/dates";
import { isAuthor } from "../review/review-text";
import { shownText } from "./import/word-values";
import { compatibility } from "./namespaces";

/** One for each paragraph at any depth, in document order. Empty ones have no text. */
export function bareText(root: XmlElement): TextNode[][] {
  const paragraphs: TextNode[][] = [];
  let changes = 0;

  function read(element: XmlElement, change?: TrackedChangeMark, paragraph?: TextNode[]): void {
    for (const part of shownElements(element)) {
      const around = innerChange(part, change);
      if (isElement(part, NS.word, "p")) {
        const inner: TextNode[] = [];
        paragraphs.push(inner);
        read(part, around, inner);
        continue;
      }
      if (paragraph) addText(paragraph, pieceText(part), around);
      read(part, around, paragraph);
    }
  }

  /** Whoever deletes what somebody else adds has the last word. */
  function innerChange(part: XmlElement, outer: TrackedChangeMark | undefined) {
    const found = outer?.type === "deletion" ? undefined : changeOf(part);
    if (!found) return outer;
    const author = attribute(found, NS.word, "author");
    const attrs = {
      id: (changes += 1),
      author: isAuthor(author) ? author : "User",
      date: readDate(attribute(found, NS.word, "date")),
    };
    return { type: deletions.has(found.local) ? "deletion" : "insertion", attrs } as const;
  }

  read(root);
  return paragraphs;
}

function addText(paragraph: TextNode[], text: string, change: TrackedChangeMark | undefined): void {
  if (text === "") return;
  const last = paragraph.at(-1);
  if (last && last.marks?.[0] === change) last.text += text;
  else paragraph.push({ type: "text", text, ...(change && { marks: [change] }) });
}

/** Without the tabs and line breaks, words would run together. */
function pieceText(part: XmlElement): string {
  if (part.namespace !== NS.word) return "";
  switch (part.local) {
    case "t":
    case "delText":
      return shownText(part);
    case "tab":
    case "ptab":
      return "\t";
    case "br":
      return attribute(part, NS.word, "type") === "page" ? "" : "\n";
    case "cr":
      return "\n";
    case "noBreakHyphen":
      return "\u2011";
    default:
      return "";
  }
}

/** Properties list tab stops, and a fallback says for older programs what stands beside it. */
function shownElements(element: XmlElement): XmlElement[] {
  return elements(element).filter(
    (part) => !isElement(part, NS.word, "pPr") && !isElement(part, compatibility, "Fallback"),
  );
}

/** What is moved is deleted at one place and added at another. */
const deletions = new Set(["del", "moveFrom", "cellDel"]);
const aroundText = ["ins", "del", "moveFrom", "moveTo"];

/** What adds or deletes all text in an element: rows and cells say it in their properties. */
function changeOf(part: XmlElement): XmlElement | undefined {
  if (part.namespace !== NS.word) return undefined;
  if (aroundText.includes(part.local)) return part;
  if (part.local === "tr") return firstOf(child(part, NS.word, "trPr"), ["ins", "del"]);
  if (part.local === "tc") return firstOf(child(part, NS.word, "tcPr"), ["cellIns", "cellDel"]);
  return undefined;
}

function firstOf(properties: XmlElement | undefined, names: string[]): XmlElement | undefined {
  return elements(properties).find((part) => names.some((name) => isElement(part, NS.word, name)));
}
