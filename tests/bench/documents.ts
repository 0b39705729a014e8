// Checking a document of 20,000 nodes with two pictures of 1 MiB, compared with
// writing it as JSON and cloning it once.

import { sameDocument } from "../../src/documents/model/canonical";
import type { ParagraphNode, RichDocument } from "../../src/documents/model/rich-document";
import { validateRichDocument } from "../../src/documents/model/validate";
import { paragraph } from "../../src/documents/testing/documents";
import { longDocument } from "../../src/documents/testing/long-document";
import { milliseconds, printFigure } from "./lib/figures";

const model = longDocument({ pictures: 2 });
const start = performance.now();
// This is timed by hand and only once, and it must stay ahead of the other checks, because a model
// can be checked for the first time only once.
validateRichDocument(model);
console.log(`checked for the first time: ${(performance.now() - start).toFixed(1)} ms`);

const comparison = milliseconds(
  (document) => [JSON.stringify(document), structuredClone(document)],
  () => model,
);

printFigure("checked again as a new copy, as drafts arrive", {
  time: milliseconds(validateRichDocument, () => structuredClone(model)),
  comparison,
  mark: 1.5,
});

/** Another letter in the middle; everything else is shared. */
function typed(document: RichDocument): RichDocument {
  // Only the array and the objects on the way to it are copied. The original model stays as it is
  // for the next run.
  const content = [...document.doc.content!];
  // The search begins at index 2,001 and takes the first paragraph there; the document must have
  // one, or the next line fails.
  const place = content.findIndex((node, i) => i > 2_000 && node.type === "paragraph");
  content[place] = paragraph(...(content[place] as ParagraphNode).content!, "x");
  return { ...document, doc: { ...document.doc, content } };
}

printFigure("checked after a key press", {
  time: milliseconds(validateRichDocument, () => typed(model)),
  comparison,
  mark: 0.05,
});

// The copy shares no object with the model but is equal to it, so there is no difference at which
// the comparison could stop early.
printFigure("compared with a new copy as a user would", {
  time: milliseconds(
    (copy) => sameDocument(model, copy),
    () => structuredClone(model),
  ),
  comparison,
  mark: 1.5,
});
