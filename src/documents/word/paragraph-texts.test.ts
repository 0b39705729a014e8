import { expect, test } from "vitest";
import { parseOfficeXml } from "../../core/office/office-xml";
import { p, r, w, wordPackage } from "./import/testing/read-word";
import { paragraphTexts } from "./paragraph-texts";

const texts = (body: string) =>
  paragraphTexts(parseOfficeXml(wordPackage(body).get("word/document.xml")).root);

test("tracked changes are read as if they were accepted", () => {
  const moved = (way: string) => `<w:${way}>${r("moved ")}</w:${way}>`;
  const deleted = "<w:del><w:r><w:tab/><w:delText>old</w:delText></w:r></w:del>";
  const body = p(moved("moveFrom") + r("a")) + p(deleted + moved("moveTo") + r("b"));
  expect(texts(body)).toEqual(["a", "moved b"]);
});

test("words stay apart, and a text box is read once", () => {
  const lines = `<w:r><w:t>one</w:t><w:br/><w:t>two</w:t><w:tab/><w:t>three</w:t></w:r>`;
  const box = `<w:txbxContent>${p(r("box"))}</w:txbxContent>`;
  const twice = `<c:AlternateContent xmlns:c="http://schemas.openxmlformats.org/markup-compatibility/2006"><c:Choice>${box}</c:Choice><c:Fallback>${box}</c:Fallback></c:AlternateContent>`;
  const body = p(lines, `<w:tabs>${w("tab")}</w:tabs>`) + p() + p(r("a") + twice + r("b"));
  expect(texts(body)).toEqual(["one\ntwo\tthree", "", "ab", "box"]);
});
