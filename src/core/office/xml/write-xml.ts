// Writes an XML tree as text. Nodes may have been created, moved or copied from
// other trees: every namespace that is in use but not declared where it stands is
// declared there, so the text always parses back to the same tree.

import { namespaceOf, type Scope } from "./namespace-scope";
import {
  declarations,
  xmlNamespace,
  type XmlAttribute,
  type XmlDocument,
  type XmlElement,
  type XmlNode,
} from "./xml-tree";

/** The whole document as UTF-8 without a byte-order mark. */
export function packXml({ prolog, root, epilog }: XmlDocument): Buffer {
  return new Writer().pack([...prolog, root, ...epilog]);
}

/** One element as a text that stands on its own. */
export function elementText(element: XmlElement): string {
  return new Writer().pack([element]).toString("utf8");
}

const pieceLength = 64 * 1024;

class Writer {
  // Text becomes bytes piece by piece: one long text would be built of a million
  // small ones that all have to stay in memory until the end.
  #text = "";
  readonly #pieces: Buffer[] = [];
  #scope: Scope | undefined;

  pack(nodes: XmlNode[]): Buffer {
    for (const node of nodes) this.#write(node);
    this.#finishPiece();
    return Buffer.concat(this.#pieces);
  }

  #finishPiece() {
    this.#pieces.push(Buffer.from(this.#text, "utf8"));
    this.#text = "";
  }

  #write(node: XmlNode) {
    switch (node.kind) {
      case "element":
        this.#writeElement(node);
        break;
      case "text":
        this.#text += escapeText(node.text);
        break;
      case "cdata":
        this.#text += `<![CDATA[${node.text.replaceAll("]]>", "]]]]><![CDATA[>")}]]>`;
        break;
      case "comment":
        this.#text += `<!--${node.text}-->`;
        break;
      case "instruction":
        this.#text += node.text ? `<?${node.target} ${node.text}?>` : `<?${node.target}?>`;
        break;
    }
  }

  #writeElement(element: XmlElement) {
    if (this.#text.length > pieceLength) this.#finishPiece();
    const outer = this.#scope;
    const declared = declaredHere(element);
    if (declared) this.#scope = { namespaces: declared, outer };

    const missing: Map<string, string> = new Map();
    const prefix = prefixOf(element);
    if (namespaceOf(this.#scope, prefix) !== element.namespace)
      this.#declare(prefix, element.namespace, outer, missing);

    let tag = `<${element.name}`;
    for (const attribute of element.attributes) {
      if (attribute.namespace === declarations) {
        const about = attribute.name === "xmlns" ? "" : attribute.local;
        if (missing.has(about)) continue; // contradicts the element that carries it
        tag += ` ${attribute.name}="${escapeAttribute(attribute.value)}"`;
      } else {
        const name =
          attribute.namespace === "" || attribute.namespace === xmlNamespace
            ? attribute.name
            : this.#attributeName(attribute, outer, missing);
        tag += ` ${name}="${escapeAttribute(attribute.value)}"`;
      }
    }
    for (const [name, namespace] of missing)
      tag += ` xmlns${name && `:${name}`}="${escapeAttribute(namespace)}"`;

    if (element.children.length === 0) this.#text += `${tag}/>`;
    else {
      this.#text += `${tag}>`;
      for (const child of element.children) this.#write(child);
      this.#text += `</${element.name}>`;
    }
    this.#scope = outer;
  }

  #attributeName(attribute: XmlAttribute, outer: Scope | undefined, missing: Map<string, string>) {
    const wanted = prefixOf(attribute);
    if (wanted && namespaceOf(this.#scope, wanted) === attribute.namespace) return attribute.name;
    let prefix = wanted;
    for (let n = 1; !prefix || namespaceOf(this.#scope, prefix) !== undefined; n++)
      prefix = `ns${n}`;
    this.#declare(prefix, attribute.namespace, outer, missing);
    return `${prefix}:${attribute.local}`;
  }

  #declare(
    prefix: string,
    namespace: string,
    outer: Scope | undefined,
    missing: Map<string, string>,
  ) {
    missing.set(prefix, namespace);
    if (this.#scope === outer) this.#scope = { namespaces: new Map(), outer };
    this.#scope!.namespaces.set(prefix, namespace);
  }
}

function declaredHere(element: XmlElement): Map<string, string> | undefined {
  let declared: Map<string, string> | undefined;
  for (const attribute of element.attributes)
    if (attribute.namespace === declarations)
      (declared ??= new Map()).set(
        attribute.name === "xmlns" ? "" : attribute.local,
        attribute.value,
      );
  return declared;
}

function prefixOf({ name, local }: { name: string; local: string }): string {
  return name.length === local.length ? "" : name.slice(0, name.length - local.length - 1);
}

const entities: Record<string, string> = {
  "&": "&amp;",
  "<": "&lt;",
  ">": "&gt;",
  '"': "&quot;",
  "\t": "&#9;",
  "\n": "&#10;",
  "\r": "&#13;", // written plainly, it would come back as a line feed
};

/** Text as it stands between tags. */
export function escapeText(text: string): string {
  return /[&<>\r]/.test(text) ? text.replace(/[&<>\r]/g, (found) => entities[found]!) : text;
}

/** Text as it stands between the double quotes of an attribute. */
export function escapeAttribute(text: string): string {
  return /[&<>"\t\n\r]/.test(text)
    ? text.replace(/[&<>"\t\n\r]/g, (found) => entities[found]!)
    : text;
}
