// What the store of open files needs to know of documents and their Word files.

import type { KindFormat } from "../../core/store/contract";
import { sameDocument } from "../model/canonical";
import { documentLayout } from "../model/layout";
import { blankDocument, type RichDocument } from "../model/rich-document";
import { validateRichDocument } from "../model/validate";
import { readRichDocument } from "./read-document";
import { saveOverImport } from "./save-over-import";
import { writeRichDocument } from "./write-document";

export const documentFiles: KindFormat<RichDocument> = {
  blank: () => ({ kind: "document", doc: blankDocument(), layout: documentLayout() }),
  check: validateRichDocument,
  isUnchanged: sameDocument,
  read: readRichDocument,
  write: (model, source) =>
    source
      ? saveOverImport(model, source.archive, { saved: source.model })
      : writeRichDocument(model),
  renewsSource: true,
};
