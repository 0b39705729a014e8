// Makes a document of what a reader found in a file, with the notice that tells the user
// what may be missing from it.

import type { ModelReadResult } from "../../core/model/document-model";
import { documentLayout, type DocumentLayout } from "../../documents/model/layout";
import type { DocNode, RichDocument } from "../../documents/model/rich-document";
import { validateRichDocument } from "../../documents/model/validate";
import { withShortRuns } from "./short-runs";

/** Nobody may send it on by mistake. */
export const hiddenTextNotice = "Hidden text was left out.";

/** Nobody may take them for agreed text. */
const changesIn = (program: string) =>
  `Tracked changes are shown as if they were accepted, without the deleted words: open the original in a ${program} to see them.`;

export const changesNotice = changesIn("word processor");
export const webChangesNotice = changesIn("browser");

export type ImportedDocument = {
  doc: DocNode; // nobody has checked it yet
  layout?: DocumentLayout; // absent when the file says nothing about its pages
  warning?: string; // sentences for the user
};

/** `format` names the file as in "Converted RTF copy". */
export function convertedCopy(
  format: string,
  { doc, layout, warning }: ImportedDocument,
): ModelReadResult<RichDocument> {
  const body: DocNode = doc.content?.length ? doc : { ...doc, content: [{ type: "paragraph" }] };
  const notice = [
    `Converted ${format} copy.`,
    "Text, headings and supported basic formatting and table grids are imported;",
    "other layout, pictures, references and advanced features may not transfer.",
    "The original file is unchanged.",
    ...(layout ? ["Supported page settings were imported."] : []),
    ...(warning ? [warning] : []),
  ];
  return {
    model: validateRichDocument({
      kind: "document",
      doc: withShortRuns(body),
      layout: documentLayout(layout),
    }),
    editable: true,
    reason: notice.join(" "),
  };
}
