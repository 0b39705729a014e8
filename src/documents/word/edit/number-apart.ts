// Word calls a file damaged where two pictures have one number, as copied and new ones do. Tracked
// changes have numbers of their own, too: in a document here, one change may reach over several texts.

import { NS } from "../../../core/office/office-xml";
import {
  attribute,
  descendants,
  setAttribute,
  type XmlElement,
} from "../../../core/office/xml/xml-tree";
import { drawingInText } from "../drawings";

/** The first of several with the same number keeps it. */
export function numberApart(body: XmlElement): void {
  giveOwnNumbers(descendants(body, drawingInText, "docPr"), "", "id");
  const changes = ["ins", "del"].flatMap((name) => descendants(body, NS.word, name));
  giveOwnNumbers(changes, NS.word, "w:id");
}

function giveOwnNumbers(elements: readonly XmlElement[], namespace: string, name: string): void {
  const numberOf = (element: XmlElement) => attribute(element, namespace, "id");
  const taken = new Set(elements.map(numberOf));
  const seen = new Set<string>();
  let free = 1;
  for (const element of elements) {
    const number = numberOf(element);
    if (seen.has(number)) {
      while (taken.has(String(free))) free += 1;
      setAttribute(element, namespace, name, free++);
    }
    seen.add(number);
  }
}
