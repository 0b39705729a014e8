// The tree of an XML text: plain nodes that know their parent, and the few
// operations that readers and writers of Office parts need. Nodes belong to no
// document, so a copy can go into any other tree.
//
// Everywhere, the namespace "" means none. Names for finding are local names;
// names for creating may carry a prefix.

export type XmlAttribute = {
  name: string; // as written, with its prefix
  local: string;
  namespace: string;
  value: string;
};

export type XmlElement = {
  kind: "element";
  name: string; // as written, with its prefix
  local: string;
  namespace: string;
  attributes: XmlAttribute[]; // in their written order, namespace declarations included
  children: XmlNode[];
  parent: XmlElement | undefined;
};

type XmlText = {
  kind: "text" | "cdata" | "comment";
  text: string;
  parent: XmlElement | undefined;
};

type XmlInstruction = {
  kind: "instruction";
  target: string; // "xml" for the XML declaration
  text: string;
  parent: XmlElement | undefined;
};

export type XmlNode = XmlElement | XmlText | XmlInstruction;

export type XmlDocument = {
  prolog: XmlNode[]; // the declaration, comments and white space before the root
  root: XmlElement;
  epilog: XmlNode[];
};

/** The namespace of namespace declarations themselves. */
export const declarations = "http://www.w3.org/2000/xmlns/";
/** The namespace of `xml:space` and `xml:lang`, whose prefix needs no declaration. */
export const xmlNamespace = "http://www.w3.org/XML/1998/namespace";

// Finding

/** The element children, in order. Nothing has none. */
export function elements(node: XmlElement | undefined): XmlElement[] {
  return node ? node.children.filter((child) => child.kind === "element") : [];
}

/** The first element child of that name. */
export function child(
  node: XmlElement | undefined,
  namespace: string,
  local: string,
): XmlElement | undefined {
  if (!node) return undefined;
  for (const found of node.children) if (isElement(found, namespace, local)) return found;
  return undefined;
}

/** All element children of that name. */
export function childrenNamed(
  node: XmlElement | undefined,
  namespace: string,
  local: string,
): XmlElement[] {
  return node ? node.children.filter((found) => isElement(found, namespace, local)) : [];
}

/** Every element of that name below the node, at any depth, in document order. */
export function descendants(node: XmlElement, namespace: string, local: string): XmlElement[] {
  const found: XmlElement[] = [];
  collect(node, namespace, local, found);
  return found;
}

function collect(node: XmlElement, namespace: string, local: string, found: XmlElement[]) {
  for (const below of node.children) {
    if (below.kind !== "element") continue;
    if (below.local === local && below.namespace === namespace) found.push(below);
    collect(below, namespace, local, found);
  }
}

export function isElement(
  node: XmlNode | undefined,
  namespace: string,
  local: string,
): node is XmlElement {
  return node?.kind === "element" && node.local === local && node.namespace === namespace;
}

/** All text below the node, CDATA sections included, comments not. */
export function textContent(node: XmlNode | undefined): string {
  if (!node) return "";
  if (node.kind === "text" || node.kind === "cdata") return node.text;
  if (node.kind !== "element") return "";
  if (node.children.length === 1) return textContent(node.children[0]);
  let text = "";
  for (const below of node.children) text += textContent(below);
  return text;
}

// Attributes

/** The value of an attribute. A missing one reads as empty text. */
export function attribute(node: XmlElement | undefined, namespace: string, local: string): string {
  return givenAttribute(node, namespace, local) ?? "";
}

/** The value of an attribute, where a missing one differs from an empty one. */
export function givenAttribute(
  node: XmlElement | undefined,
  namespace: string,
  local: string,
): string | undefined {
  if (!node) return undefined;
  for (const found of node.attributes)
    if (found.local === local && found.namespace === namespace) return found.value;
  return undefined;
}

/** Sets an attribute in its place, or adds it as the last one. */
export function setAttribute(
  node: XmlElement,
  namespace: string,
  name: string,
  value: string | number,
): void {
  const local = localName(name);
  const found = node.attributes.find((a) => a.local === local && a.namespace === namespace);
  if (found) found.value = String(value);
  else node.attributes.push({ name, local, namespace, value: String(value) });
}

export function removeAttribute(node: XmlElement, namespace: string, local: string): void {
  const at = node.attributes.findIndex((a) => a.local === local && a.namespace === namespace);
  if (at >= 0) node.attributes.splice(at, 1);
}

// Creating and changing

/** A new element. Its plain attributes have no namespace; text children become text nodes. */
export function createElement(
  namespace: string,
  name: string,
  attributes: Record<string, string | number> = {},
  children: (XmlNode | string)[] = [],
): XmlElement {
  const element: XmlElement = {
    kind: "element",
    name,
    local: localName(name),
    namespace,
    attributes: Object.entries(attributes).map(([key, value]) => ({
      name: key,
      local: key,
      namespace: "",
      value: String(value),
    })),
    children: [],
    parent: undefined,
  };
  append(element, ...children.map((each) => (typeof each === "string" ? createText(each) : each)));
  return element;
}

export function createText(text: string): XmlText {
  return { kind: "text", text, parent: undefined };
}

/** Adds nodes as the last children. A node that stands elsewhere leaves its old place. */
export function append(parent: XmlElement, ...nodes: XmlNode[]): void {
  for (const node of nodes) {
    removeNode(node);
    node.parent = parent;
    parent.children.push(node);
  }
}

/** Inserts a node before a child of the parent, or last without one. */
export function insertBefore(parent: XmlElement, node: XmlNode, before?: XmlNode | null): void {
  if (node === before) return;
  removeNode(node);
  const at = before ? parent.children.indexOf(before) : -1;
  node.parent = parent;
  if (at < 0) parent.children.push(node);
  else parent.children.splice(at, 0, node);
}

/** Gives an element exactly these children: the quick way to change thousands at once. */
export function setChildren(parent: XmlElement, children: XmlNode[]): void {
  for (const old of parent.children) old.parent = undefined;
  for (const node of children) {
    if (node.parent && node.parent !== parent) removeNode(node);
    node.parent = parent;
  }
  parent.children = children;
}

export function removeNode(node: XmlNode): void {
  const siblings = node.parent?.children;
  if (siblings) siblings.splice(siblings.lastIndexOf(node), 1);
  node.parent = undefined;
}

/** Puts new nodes where a node stood. */
export function replaceNode(old: XmlNode, ...nodes: XmlNode[]): void {
  const parent = old.parent;
  if (!parent) return;
  for (const node of nodes) insertBefore(parent, node, old);
  if (!nodes.includes(old)) removeNode(old);
}

/** Replaces everything in an element by one text. */
export function setText(node: XmlElement, text: string): void {
  setChildren(node, text === "" ? [] : [createText(text)]);
}

/** A copy with everything below, ready to go into any tree. */
export function copyNode<Node extends XmlNode>(node: Node): Node;
export function copyNode(node: XmlNode): XmlNode {
  if (node.kind !== "element") return { ...node, parent: undefined };
  const copy: XmlElement = {
    ...node,
    attributes: node.attributes.map((each) => ({ ...each })),
    children: node.children.map((below) => copyNode(below)),
    parent: undefined,
  };
  for (const below of copy.children) below.parent = copy;
  return copy;
}

function localName(name: string): string {
  return name.slice(name.indexOf(":") + 1);
}
