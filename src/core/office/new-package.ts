// An Office package while it is written: its parts with their content types, and the
// relationships between them. Parts keep the order in which they were added.

import { contentTypesPart } from "./content-types";
import type { OfficeFiles } from "./office-files";
import { contentTypesNamespace, NS } from "./office-xml";
import { relationshipsPart } from "./relationships";
import { escapeAttribute } from "./xml/write-xml";

export const xmlDeclaration = `<?xml version="1.0" encoding="UTF-8" standalone="yes"?>`;

type Relationship = {
  id?: string; // a number is given where this is missing
  type: string; // in full, or the last word of an ordinary one
  target: string; // a part seen from the folder of the source, or an outside address
  external?: boolean;
};

export class NewPackage {
  readonly #parts: OfficeFiles = new Map();
  readonly #types = new Map<string, string>();
  readonly #extensionTypes = new Map([
    ["rels", "application/vnd.openxmlformats-package.relationships+xml"],
    ["xml", "application/xml"],
  ]);
  /** By source part, and there by type and target, with their ids. */
  readonly #relationships = new Map<string, Map<string, string>>();

  /** What parts with this extension are, unless they have a content type of their own. */
  declareExtension(extension: string, type: string): void {
    this.#extensionTypes.set(extension, type);
  }

  /** A part whose content type is that of its extension. */
  add(part: string, content: string | Uint8Array): void {
    this.#parts.set(part, typeof content === "string" ? Buffer.from(content) : content);
  }

  addTyped(part: string, type: string, content: string | Uint8Array): void {
    this.add(part, content);
    this.#types.set(part, type);
  }

  /** The id under which one part names another. Asking again gives the same id. */
  relate(source: string, { id, type, target, external = false }: Relationship): string {
    let known = this.#relationships.get(source);
    if (!known) this.#relationships.set(source, (known = new Map()));
    const fullType = type.includes(":") ? type : `${NS.relationship}/${type}`;
    const mode = external ? ` TargetMode="External"` : "";
    const entry = `Type="${fullType}" Target="${escapeAttribute(target)}"${mode}`;
    const found = known.get(entry) ?? id ?? `rId${known.size + 1}`;
    known.set(entry, found);
    return found;
  }

  files(): OfficeFiles {
    const files: OfficeFiles = new Map([[contentTypesPart, Buffer.from(this.#contentTypes())]]);
    for (const [source, entries] of this.#relationships)
      files.set(relationshipsPart(source), Buffer.from(relationships(entries)));
    for (const [part, bytes] of this.#parts) files.set(part, bytes);
    return files;
  }

  #contentTypes(): string {
    const defaults = [...this.#extensionTypes].map(
      ([extension, type]) => `<Default Extension="${extension}" ContentType="${type}"/>`,
    );
    const overrides = [...this.#types].map(
      ([part, type]) => `<Override PartName="/${part}" ContentType="${type}"/>`,
    );
    return (
      `${xmlDeclaration}<Types xmlns="${contentTypesNamespace}">` +
      `${defaults.join("")}${overrides.join("")}</Types>`
    );
  }
}

function relationships(entries: ReadonlyMap<string, string>): string {
  const list = [...entries].map(([entry, id]) => `<Relationship Id="${id}" ${entry}/>`);
  return `${xmlDeclaration}<Relationships xmlns="${NS.package}">${list.join("")}</Relationships>`;
}
