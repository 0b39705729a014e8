// Turns an XML text from a stranger into a tree. Whatever could make the parsing
// expensive or ambiguous (document types, entities, foreign encodings, more nodes,
// attributes or depth than the budget) is refused with one sentence; nothing is
// repaired, and no tree ever grows beyond its budget.

import { SaxesParser } from "saxes";
import { hasStatus } from "../../model/fail";
import { decodeXmlText, textLimits, type XmlInput, type XmlTextLimits } from "./decode-xml-text";
import { mayDeclare, namespaceOf, type Scope } from "./namespace-scope";
import { readPlainMarkup } from "./plain-markup";
import {
  declarations,
  type XmlAttribute,
  type XmlDocument,
  type XmlElement,
  type XmlNode,
} from "./xml-tree";

type XmlLimits = XmlTextLimits & {
  maxNodes?: number; // 1 to 200,000; the document itself counts as one
  maxAttributes?: number; // of the whole text
};

const defaults = {
  ...textLimits,
  maxNodes: 100_000,
  maxAttributes: 100_000,
};
const largestNodeBudget = 200_000;
const attributesOfOneElement = 256;
const deepestNesting = 64;

/**
 * What the largest parts of a workbook or document may need. A sheet of 20,000 cells
 * and 100,000 filtered rows passes, with the eight attributes that some programs give
 * to every row. So does an OpenDocument workbook, which has all its worksheets in one part.
 */
const largePart = {
  maxNodes: 500_000,
  maxAttributes: 1_000_000,
  maxBytes: 32 * 1024 * 1024, // as much as a whole package
};

class LimitError extends Error {}

/** Parses an XML text within its budgets. */
export function parseBoundedXml(input: XmlInput, limits: XmlLimits = {}): XmlDocument {
  const budget = { ...defaults, ...limits };
  const { maxNodes } = budget;
  if (!Number.isInteger(maxNodes) || maxNodes < 1 || maxNodes > largestNodeBudget)
    throw new Error("Invalid XML node budget.");
  return parseWithin(budget, input);
}

export type XmlVisitor = {
  /** Is shown each element as it ends, with all that is in it. */
  visit(element: XmlElement): void;
  /**
   * May read an element of the text by itself, so that the tree never has it. Gives the place
   * behind it, or nothing.
   */
  read?: ((text: string, at: number, parent: XmlElement) => number | undefined) | undefined;
};

/**
 * Parses a part that grows with the user's work: a worksheet, shared strings, a long text.
 * A visitor may empty what it is shown: then the tree of a long list never stands whole in
 * memory. What it refuses with a status ends the parsing.
 */
export function parseLargeXml(input: XmlInput, label: string, visitor?: XmlVisitor): XmlDocument {
  return parseWithin({ ...defaults, ...largePart, label }, input, visitor);
}

const handedOver = new WeakMap<Uint8Array, XmlDocument>();

/**
 * Leaves the tree of a text for the next step that parses the same bytes. Whoever hands it
 * over must not use it again.
 */
export function handOverXml(bytes: Uint8Array, document: XmlDocument): void {
  handedOver.set(bytes, document);
}

function parseWithin(
  budget: Required<XmlLimits>,
  input: XmlInput,
  visitor?: XmlVisitor,
): XmlDocument {
  const waiting = input instanceof Uint8Array && !visitor ? handedOver.get(input) : undefined;
  if (waiting) {
    handedOver.delete(input as Uint8Array);
    return waiting;
  }
  const text = decodeXmlText(input, budget);
  try {
    return buildTree(text, budget, visitor);
  } catch (error) {
    if (hasStatus(error)) throw error;
    if (error instanceof LimitError) throw new Error(error.message);
    throw new Error(`Invalid ${budget.label}.`);
  }
}

function buildTree(
  text: string,
  budget: Required<XmlLimits>,
  visitor: XmlVisitor | undefined,
): XmlDocument {
  const { label, maxNodes, maxAttributes } = budget;
  const prolog: XmlNode[] = [];
  const epilog: XmlNode[] = [];
  let root: XmlElement | undefined;
  let parent: XmlElement | undefined;
  let scope = emptyScope(undefined);

  // The children of all open elements wait in one list and are cut off when their
  // element ends, so that each list is made in its final length.
  const waiting: XmlNode[] = [];
  const open: { firstChild: number; outerScope: NameScope }[] = [];

  let nodes = 1;
  let attributesInAll = 0;

  function countNode() {
    if (++nodes > maxNodes) throw new LimitError(`${label} structure exceeds its safe limit.`);
  }

  function add(node: XmlNode) {
    countNode();
    if (parent) waiting.push(node);
    else (root ? epilog : prolog).push(node);
  }

  function attribute(name: string, value: string): XmlAttribute {
    if (++attributesInAll > maxAttributes) throw tooManyAttributes();
    // The namespace follows when the whole tag and its declarations are known.
    return { name, local: "", namespace: "", value };
  }

  function tooManyAttributes() {
    return new LimitError(`${label} attributes exceed their safe limit.`);
  }

  function openTag(tagName: string, attributes: XmlAttribute[]) {
    if (attributes.length > attributesOfOneElement) throw tooManyAttributes();
    if (open.length >= deepestNesting)
      throw new LimitError(`${label} is nested too deeply. The original is unchanged.`);
    open.push({ firstChild: waiting.length + 1, outerScope: scope });
    scope = scopeOf(attributes, scope);
    for (const attribute of attributes) {
      const { name, local, namespace } = attributeName(attribute.name, scope);
      attribute.name = name;
      attribute.local = local;
      attribute.namespace = namespace;
    }
    if (hasTwins(attributes)) throw new Error("Duplicate attribute.");
    const { name, local, namespace } = elementName(tagName, scope);
    const element: XmlElement = {
      kind: "element",
      name,
      local,
      namespace,
      attributes,
      children: [],
      parent,
    };
    countNode();
    waiting.push(element);
    root ??= element;
    parent = element;
  }

  function closeTag() {
    const { firstChild, outerScope } = open.pop()!;
    const element = parent!;
    if (firstChild < waiting.length) element.children = waiting.splice(firstChild);
    visitor?.visit(element);
    parent = element.parent;
    scope = outerScope;
  }

  function addText(added: string) {
    if (added === "") return;
    const siblings = parent ? waiting : root ? epilog : prolog;
    const last = siblings.at(-1);
    if (last?.kind === "text" && last.parent === parent) last.text += added;
    else {
      countNode();
      siblings.push({ kind: "text", text: added, parent });
    }
  }

  // The tree is written as UTF-8, whatever it was read from.
  const declarationEnd = /^<\?xml\s/.test(text) ? text.indexOf("?>") : 0;
  if (declarationEnd > 0) {
    const declared = text
      .slice("<?xml".length, declarationEnd)
      .trim()
      .replace(/(\bencoding\s*=\s*["'])utf-16(?:le|be)?(?=["'])/i, "$1UTF-8");
    add({ kind: "instruction", target: "xml", text: declared, parent: undefined });
  }
  const read = visitor?.read;
  const element = read && ((text: string, at: number) => parent && read(text, at, parent));
  const plain = readPlainMarkup(text, { attribute, openTag, closeTag, text: addText, element });

  // Namespaces are resolved here: names repeat thousands of times, and looking each
  // up once for its scope saves most of the work and memory.
  const parser = new SaxesParser({ xmlns: false, position: false });
  // It goes on inside the elements that are open, or behind the root.
  const before = root && !parent ? "<r/>" : plain.open.map((name) => `<${name}>`).join("");
  parser.write(before);
  const offset = plain.end - before.length;
  let markupEnd = plain.end || declarationEnd; // just past the last complete markup

  // Keep to seven handlers. With more of them the engine takes the parser for a
  // dictionary, and parsing takes five times as long. Errors are thrown without one.
  const tagAttributes: XmlAttribute[] = [];
  parser.on("attribute", ({ name, value }) => {
    tagAttributes.push(attribute(name, value));
  });
  parser.on("opentag", ({ name }) => {
    openTag(name, tagAttributes.splice(0));
    markupEnd = offset + parser.position;
  });
  parser.on("closetag", () => {
    closeTag();
    markupEnd = offset + parser.position;
  });
  parser.on("text", addText);
  parser.on("cdata", (content) => {
    add({ kind: "cdata", text: content, parent });
    markupEnd = offset + parser.position;
  });
  parser.on("comment", (content) => {
    add({ kind: "comment", text: content, parent });
    markupEnd = offset + parser.position;
  });
  parser.on("processinginstruction", ({ target, body }) => {
    // The tokenizer is lenient about what may stand between target and body.
    const start = text.indexOf("<?", markupEnd) + 2;
    const after = text.slice(start + target.length, start + target.length + 2);
    if (
      start < 2 ||
      !text.startsWith(target, start) ||
      target.includes(":") ||
      !(/^[\t\n\r ]/.test(after) || after === "?>")
    )
      throw new Error("Malformed processing instruction.");
    add({ kind: "instruction", target, text: body, parent });
    markupEnd = offset + parser.position;
  });

  parser.write(text.slice(plain.end)).close();
  if (!root || parent) throw new Error("Incomplete document.");
  return { prolog, root, epilog };
}

type Name = { name: string; local: string; namespace: string };

/** A scope that remembers the names it has resolved. */
type NameScope = Scope & { elements: Map<string, Name>; attributes: Map<string, Name> };

function emptyScope(outer: Scope | undefined): NameScope {
  return { namespaces: new Map(), outer, elements: new Map(), attributes: new Map() };
}

function scopeOf(attributes: XmlAttribute[], outer: NameScope): NameScope {
  let scope = outer;
  for (const { name, value } of attributes) {
    if (!name.startsWith("xmlns") || (name.length > 5 && name[5] !== ":")) continue;
    const prefix = name.slice(6);
    const namespace = value.trim();
    if (!mayDeclare(prefix, namespace)) throw new Error(`Invalid declaration of ${name}.`);
    if (scope === outer) scope = emptyScope(outer);
    scope.namespaces.set(prefix, namespace);
  }
  return scope;
}

function elementName(name: string, scope: NameScope): Name {
  let known = scope.elements.get(name);
  if (!known) {
    const { prefix, local } = splitName(name);
    const namespace = prefix === "xmlns" ? undefined : namespaceOf(scope, prefix);
    if (namespace === undefined) throw new Error(`Unbound prefix: ${name}.`);
    scope.elements.set(name, (known = { name, local, namespace }));
  }
  return known;
}

function attributeName(name: string, scope: NameScope): Name {
  let known = scope.attributes.get(name);
  if (!known) {
    const { prefix, local } = splitName(name);
    const namespace =
      name === "xmlns" || prefix === "xmlns"
        ? declarations
        : prefix === ""
          ? "" // the default namespace is for elements only
          : namespaceOf(scope, prefix);
    if (namespace === undefined) throw new Error(`Unbound prefix: ${name}.`);
    scope.attributes.set(name, (known = { name, local, namespace }));
  }
  return known;
}

function splitName(name: string): { prefix: string; local: string } {
  const parts = name.split(":");
  if (parts.length > 2 || parts.includes("")) throw new Error(`Malformed name: ${name}.`);
  return parts.length === 1 ? { prefix: "", local: name } : { prefix: parts[0]!, local: parts[1]! };
}

/** Whether two prefixes give one attribute twice. Equal names never get this far. */
function hasTwins(attributes: XmlAttribute[]): boolean {
  for (let second = 1; second < attributes.length; second++) {
    const { local, namespace } = attributes[second]!;
    if (namespace === "") continue;
    for (let first = 0; first < second; first++)
      if (attributes[first]!.local === local && attributes[first]!.namespace === namespace)
        return true;
  }
  return false;
}
