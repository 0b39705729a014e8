// Footnotes and endnotes that an edit adds to an imported Word file join those that it has.
// Notes that no text refers to any more go.

import { sameValue } from "../../../core/model/same-value";
import type { OfficeFiles } from "../../../core/office/office-files";
import { NS, parseOfficeXml } from "../../../core/office/office-xml";
import { packXml } from "../../../core/office/xml/write-xml";
import {
  append,
  attribute,
  createElement,
  descendants,
  elements,
  removeNode,
  setAttribute,
  type XmlElement,
} from "../../../core/office/xml/xml-tree";
import type { EndnoteNode, FootnoteNode } from "../../model/rich-document";
import type { WordFormatting } from "../import/formatting/word-formatting";
import type { NoteType } from "../import/notes";
import { childValue } from "../import/word-values";
import { notesPart } from "../write/notes";
import { addWordPart } from "./add-parts";

const partOf = (type: NoteType) => `word/${type}s.xml`;
const idOf = (element: XmlElement) => attribute(element, NS.word, "id");

export class EditedNotes {
  readonly #files: OfficeFiles;
  readonly #formatting: WordFormatting;
  readonly #added = new Map<NoteType, XmlElement>(); // the roots of the parts that get new notes

  constructor(files: OfficeFiles, formatting: WordFormatting) {
    this.#files = files;
    this.#formatting = formatting;
  }

  get hasNew(): boolean {
    return this.#added.size > 0;
  }

  /** The run that refers to the new note. */
  add({ type, attrs }: FootnoteNode | EndnoteNode): XmlElement {
    const root =
      this.#added.get(type) ??
      parseOfficeXml(this.#files.get(partOf(type)) ?? notesPart(type, [])).root;
    this.#added.set(type, root);
    const note = elements(parseOfficeXml(notesPart(type, [attrs.text])).root).at(-1)!;
    const id = Math.max(0, ...elements(root).map((each) => Number(idOf(each)))) + 1;
    setAttribute(note, NS.word, "w:id", id);
    append(root, note);

    const reference = createElement(NS.word, `w:${type}Reference`);
    setAttribute(reference, NS.word, "w:id", id);
    const style = createElement(NS.word, "w:rStyle");
    setAttribute(style, NS.word, "w:val", this.#styleOf(type));
    return createElement(NS.word, "w:r", {}, [
      createElement(NS.word, "w:rPr", {}, [style]),
      reference,
    ]);
  }

  #styleOf(type: NoteType): string {
    const isIts = (style: XmlElement) =>
      childValue(style, "name").toLowerCase() === `${type} reference`;
    const known = [...this.#formatting.styleMap].find(([, style]) => isIts(style))?.[0];
    return known ?? (type === "footnote" ? "FootnoteReference" : "EndnoteReference");
  }

  /** Numbers the notes in the order of the text: LibreOffice gives them to it by their numbers. */
  finish(body: XmlElement): void {
    for (const type of ["footnote", "endnote"] as const) {
      const bytes = this.#files.get(partOf(type));
      const root = this.#added.get(type) ?? (bytes && parseOfficeXml(bytes).root);
      if (!root) continue;
      const isNote = (each: XmlElement) =>
        ["", "normal"].includes(attribute(each, NS.word, "type"));
      const notes = new Map(
        elements(root)
          .filter(isNote)
          .map((note) => [idOf(note), note]),
      );
      const references = descendants(body, NS.word, `${type}Reference`);
      const used = new Set(references.map(idOf));
      if (!this.#added.has(type) && sameValue([...used], [...notes.keys()])) continue;
      for (const note of notes.values()) removeNode(note);
      const last = Math.max(0, ...elements(root).map((each) => Number(idOf(each))));
      const numbers = new Map([...used].map((id, at) => [id, last + at + 1]));
      for (const [id, number] of numbers) {
        const note = notes.get(id)!;
        setAttribute(note, NS.word, "w:id", number);
        append(root, note);
      }
      for (const reference of references)
        setAttribute(reference, NS.word, "w:id", numbers.get(idOf(reference))!);
      const content = packXml({ prolog: [], root, epilog: [] });
      if (bytes) this.#files.set(partOf(type), content);
      else addWordPart(this.#files, `${type}s`, content);
    }
  }
}
