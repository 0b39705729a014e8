import { expect, test } from "vitest";
import { importWordDocument } from "../import/import-document";
import { p, r, w, wordPackage } from "../import/testing/read-word";
import { headingLooks } from "./heading-looks";

test("headings keep the type of their numbers and lines, and no colour that some of them lack", () => {
  const styles = `<w:style w:type="paragraph" w:styleId="a1">${w("name", "heading 1")}
    <w:pPr>${w("keepNext")}</w:pPr><w:rPr><w:rFonts w:ascii="Georgia"/>${w("color", "2E74B5") + w("sz", 32)}</w:rPr></w:style>`;
  const colored = p(r("a"), w("pStyle", "a1") + w("outlineLvl", 0));
  const plain = p(r("b"), w("outlineLvl", 0));
  const look = (body: string) => {
    const files = wordPackage(body, { styles });
    return headingLooks(files, importWordDocument(files).model)[0];
  };
  const type = { keepNext: true, bold: false, fontFamily: "Georgia", halfPoints: 32 };
  expect(look(colored)).toEqual({ ...type, color: "2E74B5" });
  expect(look(colored + plain)).toEqual(type);
});
