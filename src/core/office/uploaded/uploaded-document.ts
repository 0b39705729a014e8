// The paragraphs of a Word file, edited in its own body part.

import { fail } from "../../model/fail";
import type { OfficeFiles } from "../office-files";
import { documentPart } from "../office-kinds";
import { NS } from "../office-xml";
import type { StatedFormat } from "../workbooks/cell-format";
import { requiredPart, xml } from "../xml/edit-xml";
import { packXml } from "../xml/write-xml";
import {
  child,
  createElement,
  descendants,
  insertBefore,
  setAttribute,
  setText,
  textContent,
  xmlNamespace,
  type XmlDocument,
  type XmlElement,
} from "../xml/xml-tree";
import { validateOfficeArchive } from "../zip/read-archive";
import { writeOfficeArchive } from "../zip/write-archive";
import { edits, value, type Edit } from "./edit-values";
import type { UploadedFileEditor } from "./uploaded-file";
import { formatWord, wordFormat } from "./word-format";

/**
 * An id is the position in the filtered list, not in the body. Paragraphs left out of the list
 * take no number.
 */
export type DocumentParagraphs = {
  kind: "docx";
  paragraphs: { id: string; text: string; format: StatedFormat }[];
};

const mostParagraphs = 2000;

/**
 * The model and `save` share one parsed tree. Saving changes that tree, so a second `save` builds
 * on the first, while the model keeps the text and format read at the start.
 */
export function openUploadedDocument(bytes: Uint8Array): UploadedFileEditor<DocumentParagraphs> {
  const files = validateOfficeArchive(bytes);
  const document = xml(requiredPart(files, documentPart));
  assertEditable(files, document.root);
  // A paragraph needs a text element to receive an edit. One that contains other paragraphs, as
  // around a text box, is left out: its texts would include the inner ones, and an edit would
  // empty them. The inner paragraphs are listed by themselves.
  const paragraphs = descendants(document.root, NS.word, "p").filter(
    (each) => texts(each).length > 0 && descendants(each, NS.word, "p").length === 0,
  );
  if (paragraphs.length > mostParagraphs) fail(413, "Too many paragraphs for the web file editor");
  return {
    model: {
      kind: "docx",
      paragraphs: paragraphs.map((paragraph, position) => ({
        id: String(position),
        text: texts(paragraph).map(textContent).join(""),
        format: wordFormat(paragraph),
      })),
    },
    save(body) {
      // The list as a whole is checked before the first change, but each value only when its turn
      // comes, so a late failure leaves the earlier edits in the tree.
      for (const edit of edits(body)) editParagraph(document, paragraphs, edit);
      return writeOfficeArchive(new Map(files).set(documentPart, packXml(document)));
    },
  };
}

const texts = (paragraph: XmlElement) => descendants(paragraph, NS.word, "t");

function assertEditable(files: OfficeFiles, root: XmlElement) {
  if (root.namespace !== NS.word) fail(400, "This Word format is not supported");
  const settings = files.get("word/settings.xml");
  if (settings && descendants(xml(settings).root, NS.word, "documentProtection").length > 0)
    fail(400, "Protected Word files must be edited in Word");
  // `editParagraph` moves the whole text into one element, which cannot respect the borders of a
  // tracked change, a field or a control. One of them anywhere in the body refuses the file.
  if (["ins", "del", "fldChar", "sdt"].some((name) => descendants(root, NS.word, name).length > 0))
    fail(400, "Tracked changes, fields and content controls must be edited in Word");
}

function editParagraph(document: XmlDocument, paragraphs: XmlElement[], edit: Edit) {
  // Each "new-" edit appends a paragraph, even when the id repeats. Otherwise the id must be a
  // plain index: "01" matches neither pattern, and an index past the end finds nothing; both end
  // in the same refusal.
  const paragraph = /^new-[0-9]{1,4}$/.test(edit.id)
    ? addParagraph(document, paragraphs)
    : /^(0|[1-9][0-9]*)$/.test(edit.id)
      ? paragraphs[Number(edit.id)]
      : undefined;
  if (!paragraph) return fail(400, "Unknown paragraph");
  if (edit.value !== undefined) {
    const changed = value(edit.value);
    // The first text element takes everything and the others become empty, so runs keep their
    // properties and the new text has the look of the first. "one" and "two" edited to " 1" become
    // " 1" and "". `preserve` keeps that leading space.
    for (const [position, text] of texts(paragraph).entries()) {
      setText(text, position === 0 ? changed : "");
      setAttribute(text, xmlNamespace, "xml:space", "preserve");
    }
  }
  if (edit.format !== undefined) formatWord(paragraph, edit.format);
}

function addParagraph(document: XmlDocument, paragraphs: XmlElement[]): XmlElement {
  if (paragraphs.length >= mostParagraphs) fail(413, "Too many paragraphs");
  const body = child(document.root, NS.word, "body");
  if (!body) return fail(400, "Document body missing");
  // The empty `w:t` gives `editParagraph` a place for the value.
  const run = createElement(NS.word, "w:r", {}, [createElement(NS.word, "w:t")]);
  const paragraph = createElement(NS.word, "w:p", {}, [run]);
  // The section properties have to remain the last child of the body.
  insertBefore(body, paragraph, child(body, NS.word, "sectPr"));
  // Counts towards the limit, and gives the paragraph the next index for later edits.
  paragraphs.push(paragraph);
  return paragraph;
}
