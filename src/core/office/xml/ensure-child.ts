// Sets a property among properties whose order is fixed: other programs call a file
// damaged when they stand in another one.

import { NS } from "../office-xml";
import {
  child,
  createElement,
  elements,
  insertBefore,
  setAttribute,
  type XmlElement,
} from "./xml-tree";

/** Adds an element before the first of those that come after it. Additions to Word's own are last. */
export function insertInOrder(
  parent: XmlElement,
  added: XmlElement,
  order: readonly string[],
): void {
  const later = order.slice(order.indexOf(added.local) + 1);
  const next = elements(parent).find(
    ({ local, namespace }) =>
      later.includes(local) || (parent.namespace === NS.word && namespace !== NS.word),
  );
  insertBefore(parent, added, next);
}

/**
 * Finds a child, or creates it at its place in the order, and sets its attributes.
 * Word's elements and attributes get the prefix "w", others none.
 */
export function ensureChild(
  parent: XmlElement,
  namespace: string,
  local: string,
  attributes: Record<string, string | number>,
  order: readonly string[],
): XmlElement {
  const isWord = namespace === NS.word;
  const prefix = isWord ? "w:" : "";
  let found = child(parent, namespace, local);
  if (!found) {
    found = createElement(namespace, prefix + local);
    insertInOrder(parent, found, order);
  }
  for (const [name, value] of Object.entries(attributes))
    setAttribute(found, isWord ? NS.word : "", prefix + name, value);
  return found;
}
