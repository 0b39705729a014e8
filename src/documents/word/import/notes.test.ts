import { expect, test } from "vitest";
import { importWordDocument } from "./import-document";
import { p, phrases, r, readWord, w, wordPackage } from "./testing/read-word";

const note = (content: string, attributes = `w:id="1"`) =>
  `<w:footnote ${attributes}>${content}</w:footnote>`;
const reference = (id = 1, more = "") => `<w:r><w:footnoteReference w:id="${id}" ${more}/></w:r>`;
const run = (content: string) => `<w:r>${content}</w:r>`;
const number = `<w:r><w:rPr>${w("rStyle", "FootnoteReference")}</w:rPr><w:footnoteRef/></w:r>`;
const separator = note(p(run("<w:separator/>")), `w:type="separator" w:id="-1"`);

test("notes are plain texts at their place", () => {
  const footnotes =
    separator + note(p(number + r(" one") + run("<w:tab/>")) + p(r("two") + run("<w:br/>")));
  const endnotes = `<w:endnote w:id="1">${p(r("end"))}</w:endnote>`;
  const body = p(reference() + run(`<w:endnoteReference w:id="1"/>`));
  const { blocks, issues } = readWord(body, { footnotes, endnotes });
  expect(issues).toEqual([]);
  expect(blocks[0].content).toEqual([
    { type: "footnote", attrs: { text: " one\t\ntwo\n" } },
    { type: "endnote", attrs: { text: "end" } },
  ]);
});

test("a note stays plain when LibreOffice saves it", () => {
  const number = `<w:r><w:rPr>${w("rStyle", "FootnoteCharacters")}</w:rPr><w:footnoteRef/></w:r>`;
  const plain = `<w:spacing w:after="200"/>`;
  const styles = `<w:style w:type="paragraph" w:default="1" w:styleId="Normal"><w:pPr>${plain}</w:pPr></w:style>`;
  const repeated = w("pStyle", "Normal") + w("bidi", 0) + plain + w("rPr");
  const footnotes = note(p(number + r("a"), repeated));
  expect(phrases(p(reference()), { footnotes, styles })).toEqual([]);
});

const used = p(reference());
const plain = note(p(r("a")));

test.each([
  ["unsupported footnote content", used, plain + w("endnote")],
  ["custom footnote separators", used, plain + note(p(r("---")), `w:type="separator"`)],
  ["invalid footnote identifiers", used, plain + note(p(r("a")), `w:id="07"`)],
  ["invalid footnote identifiers", used, plain + plain],
  ["invalid footnote identifiers", used, plain + note("", `w:type="continuationNotice" w:id="2"`)],
  ["complex footnote content", used, note(p(r("a")) + w("tbl"))],
  ["formatted or complex footnote content", used, note(p(r("a"), w("pStyle", "FootnoteText")))],
  ["embedded footnote content", used, note(p(r("a") + run("<x:object/>")))],
  ["complex footnote breaks", used, note(p(r("a") + run(`<w:br w:type="page"/>`)))],
  ["formatted footnote content", used, note(p(r("a", w("b"))))],
  ["empty or oversized footnote content", used, note(p(r(" ")))],
  ["empty or oversized footnote content", used, note(p(r("a".repeat(10_001))))],
  ["missing footnote content", p(reference() + reference(2)), plain],
  ["repeated footnote references", p(reference() + reference()), plain],
  ["custom footnote reference marks", p(reference(1, `w:customMarkFollows="1"`)), plain],
  ["unreferenced note content", p(), plain],
])("%s", (phrase, body, footnotes) => {
  expect(phrases(body, { footnotes })).toEqual([phrase]);
});

test("Invalid Word endnote part.", () => {
  const files = wordPackage(p()).set("word/endnotes.xml", Buffer.from("<endnotes/>"));
  expect(() => importWordDocument(files)).toThrow("Invalid Word endnote part.");
});
