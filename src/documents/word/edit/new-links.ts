// Addresses that an edit adds to an imported Word file join those that its text leads to already. A
// web page brings thousands, so they are added all at once.

import { sha256 } from "../../../core/files/sha256";
import type { OfficeFiles } from "../../../core/office/office-files";
import { documentPart } from "../../../core/office/office-kinds";
import { officeRelationships } from "../../../core/office/relationships";
import { relateAll, type Link } from "./add-parts";

export class NewLinks {
  readonly #files: OfficeFiles;
  readonly #ids: Map<string, string>; // of all addresses
  readonly #added: Link[] = [];

  constructor(files: OfficeFiles) {
    this.#files = files;
    const links = [...officeRelationships(files, documentPart)];
    const outside = links.filter(([, { external }]) => external);
    this.#ids = new Map(outside.map(([id, { target }]) => [target, id]));
  }

  /** The id of its relationship. */
  add(address: string): string {
    const known = this.#ids.get(address);
    if (known !== undefined) return known;
    const id = `rId${sha256(address).slice(0, 16)}`; // no other address has it
    this.#ids.set(address, id);
    this.#added.push({ id, type: "hyperlink", target: address, external: true });
    return id;
  }

  finish(): void {
    if (this.#added.length > 0) relateAll(this.#files, this.#added);
  }
}
