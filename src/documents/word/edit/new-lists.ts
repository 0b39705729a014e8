// Lists that an edit adds to a Word file: their definitions join those of the file.

import type { OfficeFiles } from "../../../core/office/office-files";
import { NS, parseOfficeXml } from "../../../core/office/office-xml";
import { packXml } from "../../../core/office/xml/write-xml";
import {
  attribute,
  child,
  childrenNamed,
  elements,
  insertBefore,
  setAttribute,
  type XmlElement,
} from "../../../core/office/xml/xml-tree";
import { wordValue } from "../import/word-values";
import { hex8 } from "../write/hex8";
import { ListDefinitions, type ListDefinition } from "../write/list-definitions";
import { wordPart } from "../write/markup";
import { addWordPart } from "./add-parts";

const part = "word/numbering.xml";

export class NewLists {
  readonly #definitions = new ListDefinitions();
  readonly #files: OfficeFiles;
  readonly #root: XmlElement;
  readonly #lastId: { abstractNum: number; num: number };

  constructor(files: OfficeFiles) {
    this.#files = files;
    this.#root = parseOfficeXml(files.get(part) ?? wordPart("numbering", "")).root;
    const last = (local: string, id: string) =>
      Math.max(0, ...childrenNamed(this.#root, NS.word, local).map((e) => numberOf(e, id)));
    this.#lastId = { abstractNum: last("abstractNum", "abstractNumId"), num: last("num", "numId") };
  }

  /** The `numId` of the new list. */
  add(list: ListDefinition): string {
    return String(this.#lastId.num + this.#definitions.add(list));
  }

  finish(): void {
    if (this.#definitions.isEmpty) return;
    const before = this.#lastId;
    const ids = new Set(
      childrenNamed(this.#root, NS.word, "abstractNum").map((e) =>
        wordValue(child(e, NS.word, "nsid")).toUpperCase(),
      ),
    );
    const firstInstance = child(this.#root, NS.word, "num");
    for (const element of elements(parseOfficeXml(this.#definitions.part()).root)) {
      const shift = (node: XmlElement, name: string, by: number) =>
        setAttribute(node, NS.word, `w:${name}`, numberOf(node, name) + by);
      if (element.local === "num") {
        shift(element, "numId", before.num);
        shift(child(element, NS.word, "abstractNumId")!, "val", before.abstractNum);
        insertBefore(this.#root, element, child(this.#root, NS.word, "numIdMacAtCleanup"));
        continue;
      }
      shift(element, "abstractNumId", before.abstractNum);
      // Lists with one `nsid` share their count.
      let id = numberOf(element, "abstractNumId");
      while (ids.has(hex8(id))) id += 1;
      ids.add(hex8(id));
      setAttribute(child(element, NS.word, "nsid")!, NS.word, "w:val", hex8(id));
      insertBefore(this.#root, element, firstInstance);
    }
    const content = packXml({ prolog: [], root: this.#root, epilog: [] });
    if (this.#files.has(part)) this.#files.set(part, content);
    else addWordPart(this.#files, "numbering", content);
  }
}

const numberOf = (element: XmlElement, name: string) => Number(attribute(element, NS.word, name));
