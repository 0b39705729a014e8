// Gives the page of an imported Word file another size, other margins or columns, and other
// texts in its header and footer. Whatever else the file says of its page stays.

import type { OfficeFiles } from "../../../core/office/office-files";
import { documentPart } from "../../../core/office/office-kinds";
import { NS } from "../../../core/office/office-xml";
import { officeRelationships, relationshipTarget } from "../../../core/office/relationships";
import { insertInOrder } from "../../../core/office/xml/ensure-child";
import { wordOrder } from "../../../core/office/xml/word-order";
import { sameValue } from "../../../core/model/same-value";
import {
  append,
  attribute,
  child,
  createElement,
  removeNode,
  replaceNode,
  setAttribute,
  type XmlElement,
} from "../../../core/office/xml/xml-tree";
import type { FullLayout } from "../../model/layout";
import { defaultReference, type MarginKind } from "../import/page/header-footer";
import { writeSection } from "../write/section";
import { WordPackage } from "../write/word-package";
import { addWordPart } from "./add-parts";
import { NotInPlace } from "./editing";
import { withMarginText } from "./margin-text";
import { fragment } from "./new-elements";

/** What decides each property of the page. */
const decidedBy: [property: string, fields: (keyof FullLayout)[]][] = [
  ["pgSz", ["paper", "landscape"]],
  ["pgMar", ["top", "right", "bottom", "left"]],
  ["cols", ["columns", "columnGap", "columnSeparator"]],
];

export function editPage(
  body: XmlElement,
  files: OfficeFiles,
  before: FullLayout,
  after: FullLayout,
): void {
  const isSame = (...fields: (keyof FullLayout)[]) =>
    fields.every((field) => sameValue(before[field], after[field]));
  if (!isSame("defaultFont", "defaultSize", "defaultLigatures"))
    throw new NotInPlace("All text without a font of its own is another.");
  if (!child(body, NS.word, "sectPr")) append(body, createElement(NS.word, "w:sectPr"));
  const section = child(body, NS.word, "sectPr")!;
  const fresh = new WordPackage();
  const [written] = fragment(writeSection(after, fresh));
  for (const kind of ["header", "footer"]) {
    const distance = attribute(child(section, NS.word, "pgMar"), NS.word, kind);
    if (distance) setAttribute(child(written, NS.word, "pgMar")!, NS.word, `w:${kind}`, distance);
  }

  for (const [name, fields] of decidedBy)
    if (!isSame(...fields)) {
      const old = child(section, NS.word, name);
      const now = child(written, NS.word, name);
      if (old && now) replaceNode(old, now);
      else if (old) removeNode(old);
      else if (now) insertInOrder(section, now, wordOrder.sectPr);
    }
  if (!isSame("header")) editMargin("header", true);
  if (!isSame("footer", "pageNumbers")) editMargin("footer", isSame("pageNumbers"));

  function editMargin(kind: MarginKind, isOnlyText: boolean): void {
    const reference = defaultReference(section, kind);
    const links = officeRelationships(files, documentPart);
    const link = links.get(attribute(reference, NS.relationship, "id"));
    const part = link && relationshipTarget(documentPart, link.target);
    const content = fresh.files().get(`word/${kind}1.xml`);
    const edited = part && isOnlyText && withMarginText(files.get(part)!, after[kind].trimEnd());
    if (edited) files.set(part, edited);
    else if (part && content) files.set(part, content);
    else if (content) {
      const added = createElement(NS.word, `w:${kind}Reference`);
      setAttribute(added, NS.word, "w:type", "default");
      setAttribute(added, NS.relationship, "r:id", addWordPart(files, kind, content));
      insertInOrder(section, added, wordOrder.sectPr);
    } else if (reference) removeNode(reference);
  }
}
