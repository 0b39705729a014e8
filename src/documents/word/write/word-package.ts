// A Word package while it is written.

import { NewPackage } from "../../../core/office/new-package";

/** The beginning of the content types of its parts. */
export const wordType = "application/vnd.openxmlformats-officedocument.wordprocessingml";

export class WordPackage extends NewPackage {
  constructor() {
    super();
    this.declareExtension("png", "image/png");
    this.declareExtension("jpg", "image/jpeg");
  }

  /** One of Word's own parts, with the last words of its content type. */
  addWordPart(name: string, type: string, content: string): void {
    this.addTyped(`word/${name}`, `${wordType}.${type}+xml`, content);
  }
}
