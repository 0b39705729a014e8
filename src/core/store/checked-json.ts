// The check that every model passes before it is kept or written, whatever it is
// a model of. The largest part of its work is writing the model as JSON, which a
// draft needs too, so that is what it gives back.

import { jsonSize, modelJson, type ModelJson } from "../files/model-json";
import type { DocumentModel } from "../model/document-model";
import { assertModelUnicode } from "../model/text/unicode";
import type { OfficeKind } from "../office/office-files";
import type { StoreFormats } from "./contract";

const largestText = 4 * 1024 * 1024; // bytes of UTF-8, like the next
const largestModel = 6 * 1024 * 1024;

type Checks = { [Kind in OfficeKind]: Pick<StoreFormats[Kind], "check"> };

/** The model as JSON, or a sentence for the user. */
export function checkedJson(model: DocumentModel, formats: Checks): ModelJson {
  switch (model?.kind) {
    case "document":
      formats.document.check(model);
      assertModelUnicode(model);
      break;
    case "workbook":
      // Goes through all texts, too, but only once through those that did not change.
      formats.workbook.check(model);
      break;
    case "text":
      checkText(model.text);
      assertModelUnicode(model, { xml: false });
      break;
    default:
      throw new Error("Unsupported document type.");
  }
  const json = modelJson(model);
  if (jsonSize(json) > largestModel)
    throw new Error("Document model exceeds the preview editing limit.");
  return json;
}

function checkText(text: unknown) {
  if (typeof text !== "string" || Buffer.byteLength(text) > largestText || text.includes("\0"))
    throw new Error("Use UTF-8 text up to 4 MiB.");
}
