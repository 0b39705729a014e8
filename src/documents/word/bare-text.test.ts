import { expect, test } from "vitest";
import { parseOfficeXml } from "../../core/office/office-xml";
import { bareText } from "./bare-text";
import { p, r, w, wordPackage } from "./import/testing/read-word";

const rootOf = (body: string) => parseOfficeXml(wordPackage(body).get("word/document.xml")).root;

/** Added words stand between plus signs, deleted ones between minus signs. */
const texts = (body: string) =>
  bareText(rootOf(body)).map((text) =>
    text
      .map(({ text, marks: [change] = [] }) => {
        const sign = change ? { insertion: "+", deletion: "-" }[change.type as "insertion"] : "";
        return sign + text + sign;
      })
      .join(""),
  );

const change = (way: string, content = "") => `<w:${way} w:author="Ada">${content}</w:${way}>`;
const deleted = (text: string) => `<w:r><w:tab/><w:delText>${text}</w:delText></w:r>`;

test.each([
  [
    "added and deleted words",
    p(r("a") + change("del", deleted("b")) + change("ins", r("c"))),
    "a-\tb-+c+",
  ],
  [
    "a word changed within an addition",
    p(change("ins", r("a") + change("del", deleted("b")))),
    "+a+-\tb-",
  ],
  ["moved words", p(change("moveFrom", r("a"))) + p(change("moveTo", r("a"))), "-a-|+a+"],
  [
    "an added row",
    `<w:tbl><w:tr><w:trPr>${change("ins")}</w:trPr><w:tc>${p(r("a"))}</w:tc></w:tr></w:tbl>`,
    "+a+",
  ],
  [
    "a deleted cell",
    `<w:tc><w:tcPr>${change("cellDel")}</w:tcPr>${p(r("a"))}</w:tc>${p(r("b"))}`,
    "-a-|b",
  ],
])("nobody takes %s for agreed text", (_, body, expected) => {
  expect(texts(body).join("|")).toBe(expected);
});

test("words stay apart, and a text box is read once", () => {
  const lines = `<w:r><w:t>one</w:t><w:br/><w:t>two</w:t><w:tab/><w:t>three</w:t></w:r>`;
  const box = `<w:txbxContent>${p(r("box"))}</w:txbxContent>`;
  const twice = `<c:AlternateContent xmlns:c="http://schemas.openxmlformats.org/markup-compatibility/2006"><c:Choice>${box}</c:Choice><c:Fallback>${box}</c:Fallback></c:AlternateContent>`;
  const body = p(lines, `<w:tabs>${w("tab")}</w:tabs>`) + p() + p(r("a") + twice + r("b"));
  expect(texts(body)).toEqual(["one\ntwo\tthree", "", "ab", "box"]);
});
