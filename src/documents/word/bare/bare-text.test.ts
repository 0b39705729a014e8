import { expect, test } from "vitest";
import { parseOfficeXml } from "../../../core/office/office-xml";
import { bareText } from "./bare-text";
import { leftOut } from "./left-out";
import { p, r, w, wordPackage } from "../import/testing/read-word";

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

const field = (data: string) =>
  `<w:r><w:fldChar w:fldCharType="begin"><w:ffData>${data}</w:ffData></w:fldChar></w:r>`;

test.each([
  ["a ticked field", p(field(`<w:checkBox>${w("checked")}</w:checkBox>`) + r(" yes")), "☒ yes"],
  [
    "a choice",
    p(
      field(
        `<w:ddList>${w("result", 1)}${w("listEntry", "no")}${w("listEntry", "yes")}</w:ddList>`,
      ),
    ),
    "yes",
  ],
])("%s is among the words", (_, body, expected) => {
  expect(texts(body).join("|")).toBe(expected);
});

const math = "http://schemas.openxmlformats.org/officeDocument/2006/math";
const listed = `<w:numPr>${w("ilvl", 0)}${w("numId", 1)}</w:numPr>`;
const otherChanges = "changes to formatting and paragraph breaks";

test.each([
  ["a new paragraph", p(r("a"), `<w:rPr>${change("ins")}</w:rPr>`), [otherChanges]],
  ["another look", p(`<w:r><w:rPr>${change("rPrChange")}</w:rPr></w:r>`), [otherChanges]],
  ["a sign", p(`<w:r><w:sym w:font="Webdings" w:char="F021"/></w:r>`), ["special symbols"]],
  ["a formula", p(`<m:oMath xmlns:m="${math}"><m:r><m:t>5</m:t></m:r></m:oMath>`), ["formulas"]],
  ["a clause", p(r("a"), listed), ["list labels"]],
  ["a whole file", `<w:altChunk/>${p(r("a"))}`, ["inserted files"]],
  ["words alone", p(change("ins", r("a"))), []],
])("what isn't shown of %s is named", (_, body, expected) => {
  expect(leftOut(wordPackage(body), rootOf(body))).toEqual(expected);
});

test("words stay apart, and a text box is read once", () => {
  const lines = `<w:r><w:t>one</w:t><w:br/><w:t>two</w:t><w:tab/><w:t>three</w:t></w:r>`;
  const box = `<w:txbxContent>${p(r("box"))}</w:txbxContent>`;
  const twice = `<c:AlternateContent xmlns:c="http://schemas.openxmlformats.org/markup-compatibility/2006"><c:Choice>${box}</c:Choice><c:Fallback>${box}</c:Fallback></c:AlternateContent>`;
  const body = p(lines, `<w:tabs>${w("tab")}</w:tabs>`) + p() + p(r("a") + twice + r("b"));
  expect(texts(body)).toEqual(["one\ntwo\tthree", "", "ab", "box"]);
});
