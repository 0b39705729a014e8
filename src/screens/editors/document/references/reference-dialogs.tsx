// The dialogs of notes, citations, contents and bibliography, for new references and for
// those in the text.

import { longestNote } from "../../../../documents/model/references";
import type { CitationAttributes } from "../../../../documents/model/rich-document";
import { closeDialog } from "../dialogs/apply-from-dialog";
import { TextFieldDialog } from "../dialogs/text-field-dialog";
import { documentSummary, type Place } from "../model/document-summary";
import type { OpenDocument } from "../open-document";
import { applyReference, withReference } from "./apply-reference";
import { BibliographyDialog } from "./bibliography-dialog";
import { CitationDialog } from "./citation-dialog";
import { ContentsDialog } from "./contents-dialog";

export function openNote(
  document: OpenDocument,
  type: "footnote" | "endnote",
  edited?: Place,
): void {
  document.showDialog(
    <TextFieldDialog
      title={`${edited ? "Edit" : "Insert"} ${type}`}
      label="Note text"
      initial={edited?.node.attrs.text ?? ""}
      max={longestNote}
      onWrite={(text) =>
        document.props.onUnfinished(
          text === null ? null : () => withReference(document, { type, attrs: { text } }, edited),
        )
      }
      onApply={(text) => applyReference(document, { type, attrs: { text } }, edited)}
      onClose={() => closeDialog(document)}
    />,
  );
}

/** `edited` is a citation, or the bibliography that a new one is for. */
export function openCitation(document: OpenDocument, edited?: Place): void {
  const isCitation = edited?.node.type.name === "citation";
  document.showDialog(
    <CitationDialog
      initial={isCitation ? (edited.node.attrs as CitationAttributes) : undefined}
      onWrite={(attrs) =>
        document.props.onUnfinished(
          attrs && (() => withReference(document, { type: "citation", attrs }, edited)),
        )
      }
      onApply={(attrs) => applyReference(document, { type: "citation", attrs }, edited)}
      onClose={() => closeDialog(document)}
    />,
  );
}

export function openReferenceEditor(document: OpenDocument, place: Place): void {
  const type = place.node.type.name;
  switch (type) {
    case "footnote":
    case "endnote":
      return openNote(document, type, place);
    case "citation":
      return openCitation(document, place);
    case "tableOfContents":
      return document.showDialog(
        <ContentsDialog
          levels={place.node.attrs.levels}
          onApply={(levels) => applyReference(document, { type, attrs: { levels } }, place)}
          onClose={() => closeDialog(document)}
        />,
      );
    case "bibliography":
      return document.showDialog(
        <BibliographyDialog
          citations={firstCitations(document)}
          onEdit={(citation) => openCitation(document, citation)}
          onAdd={() => openCitation(document, place)}
          onClose={() => closeDialog(document)}
        />,
      );
  }
}

/** One for each source. */
function firstCitations({ editor }: OpenDocument): Place[] {
  const sources = new Map<string, Place>();
  for (const place of documentSummary(editor.state.doc).places) {
    const { type, attrs } = place.node;
    if (type.name === "citation" && !sources.has(attrs.key)) sources.set(attrs.key, place);
  }
  return [...sources.values()];
}
