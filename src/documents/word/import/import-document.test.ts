import { expect, test } from "vitest";
import { NS } from "../../../core/office/office-xml";
import { documentStatePart } from "../../../core/office/state-part";
import { textOf } from "../../model/references";
import type { RichDocument } from "../../model/rich-document";
import { validateRichDocument } from "../../model/validate";
import { everything } from "../../testing/documents";
import { freshParts } from "../write-document";
import { importWordDocument } from "./import-document";
import { p, phrases, r, readWord, w, wordPackage } from "./testing/read-word";

test("a file without text has one empty paragraph", () => {
  expect(readWord("<w:sectPr/>").blocks).toEqual([{ type: "paragraph" }]);
});

test("an empty line with a mark of 4 points is as low as documents can have it", () => {
  const [{ marks }] = readWord(p("", `<w:rPr>${w("sz", 8)}</w:rPr>`)).blocks;
  expect(marks).toMatchObject([{ attrs: { fontSize: "6pt" } }]);
});

test("tracking changes makes a review, also without any change", () => {
  expect(readWord(p()).review).toBeUndefined();
  expect(readWord(p(), { settings: w("trackRevisions") }).review).toEqual({
    ...{ enabled: true, author: "User", display: "markup", comments: [] },
  });
});

test("comments know how their text looks by itself", () => {
  const comments = `<w:comment w:id="0">${p(r("a"))}</w:comment>`;
  const styles = `<w:style w:styleId="CommentText"><w:rPr>${w("i")}</w:rPr></w:style>`;
  const { review } = readWord(p(), { comments, styles });
  expect(review!.commentFormatting!.map(({ type }) => type)).toEqual(["italic", "textStyle"]);
});

test.each([
  ["embedded document objects", "<x:object/>"],
  ["document content: sdt", w("sdt")],
])("%s", (phrase, body) => {
  expect(phrases(body)).toEqual([phrase]);
});

test("additional Word content: all that the next save would leave out", () => {
  const files = Object.fromEntries(
    ["word/media/image1.png", "word/glossary/document.xml", "word/fontTable.xml", "docs/a.xml"].map(
      (name) => [name, ""],
    ),
  );
  expect(phrases(p(), { files })).toEqual([
    "additional Word content: image1.png",
    "additional Word content: document.xml",
  ]);
});

test("phrases come in the order of reading, each once", () => {
  const caps = r("a", w("caps"));
  const parts = {
    settings: w("mirrorMargins"),
    footnotes: `<w:footnote w:id="1">${p(caps)}</w:footnote>`,
    section: w("titlePg"),
    files: { "word/media/image1.png": "" },
  };
  expect(phrases(p(caps + caps, `<w:tabs>${w("tab", "left")}</w:tabs>`), parts)).toEqual([
    "mirrored margins",
    "formatted footnote content",
    "section formatting: titlePg",
    "custom tab stops",
    "text formatting: caps",
    "unreferenced note content",
    "additional Word content: image1.png",
  ]);
});

test.each([
  ["Word document body is missing.", undefined],
  ["Invalid Word document body.", "<document><body/></document>"],
  ["Invalid Word document XML.", "<w:document>"],
])("%s", (sentence, text) => {
  const files = wordPackage("");
  if (text) files.set("word/document.xml", Buffer.from(text));
  else files.delete("word/document.xml");
  expect(() => importWordDocument(files)).toThrow(sentence);
});

test("a text under another name isn't called missing", () => {
  const files = wordPackage(p());
  files.set("word/document2.xml", files.get("word/document.xml")!);
  files.delete("word/document.xml");
  const link = `<Relationship Id="a" Type="${NS.relationship}/officeDocument" Target="/word/document2.xml"/>`;
  files.set(
    "_rels/.rels",
    Buffer.from(`<Relationships xmlns="${NS.package}">${link}</Relationships>`),
  );
  expect(() => importWordDocument(files)).toThrow("has its text in an unusual place");
});

test("what we write stays editable, however often other programs drop its exact model", () => {
  const isReadBack = ({ type }: { type: string }) =>
    !["tableOfContents", "blockquote", "horizontalRule"].includes(type);
  const content = everything.doc.content!.filter(isReadBack);
  let model: RichDocument = { ...everything, doc: { type: "doc", content } };
  const texts = ["first", "second"].map(() => {
    const files = freshParts(model, new Date());
    files.delete(documentStatePart);
    const read = importWordDocument(files);
    expect(read.issues).toEqual([]);
    model = validateRichDocument(read.model);
    return textOf(model.doc);
  });
  expect(texts[1]).toBe(texts[0]);
  const comments = everything.review!.comments!.map(({ text }) => ({ text }));
  expect(model).toMatchObject({ layout: everything.layout, review: { enabled: true, comments } });
});
