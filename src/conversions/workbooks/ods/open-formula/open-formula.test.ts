import { expect, test } from "vitest";
import { smallWorkbook } from "../../../../calculation/testing/small-workbook";
import { readOpenFormula } from "./read-open-formula";
import { writeOpenFormula } from "./write-open-formula";

const model = smallWorkbook(
  { "My Sheet": { A1: 1 }, Sheet2: { A1: 2 } },
  {
    namedRanges: [
      { name: "Rate", sheet: "My Sheet", ref: "A1" },
      { name: "RATE", sheet: "My Sheet", ref: "A1", scope: "My Sheet" },
    ],
  },
);
const place = { model, sheet: "My Sheet" };

test.each([
  ["=A1+B1*2", "of:=([.A1]+([.B1]*2))", "=(A1+(B1*2))"],
  ["=SUM(A1:B2,,5)", "of:=SUM([.A1:.B2];;5)", "=SUM(A1:B2,,5)"],
  ["='My Sheet'!$A$1:B2", "of:=[$'My Sheet'.$A$1:.B2]", "='My Sheet'!$A$1:B2"],
  ["=--A1%", "of:=-(-(([.A1])%))", "=-(-((A1)%))"],
  ['=IF(TRUE,"a;""[b",#N/A)', 'of:=IF(TRUE();"a;""[b";#N/A)', '=IF(TRUE(),"a;""[b",#N/A)'],
  ["=Sheet2!rate*1E-7", "of:=('Sheet2'.Rate*1e-7)", "=('Sheet2'!Rate*1e-7)"],
  // OpenDocument has these under other names.
  ['=CONCAT(FORMULATEXT(A1),"")', 'of:=COM.MICROSOFT.CONCAT(FORMULA([.A1]);"")', undefined],
  ["=VAR.S(A1,2)+FLOOR(1,2)", undefined, "=(VAR.S(A1,2)+FLOOR(1,2))"],
])("%s goes there and back", (formula, written, back = formula) => {
  const stored = writeOpenFormula(formula, place);
  if (written) expect(stored).toBe(written);
  expect(readOpenFormula(stored)).toBe(back);
});

test("a name of the whole workbook is written plain, a worksheet's own with its worksheet", () => {
  const inSheet2 = { model, sheet: "Sheet2" };
  expect(writeOpenFormula("=Sheet2!Rate+'My Sheet'!Rate", inSheet2)).toBe(
    "of:=(Rate+'My Sheet'.RATE)",
  );
  expect(writeOpenFormula("=Rate", { ...inSheet2, nameDefinition: true })).toBe("of:=Rate");
});

test("a name that means the whole workbook's is bound to a worksheet without one of its own", () => {
  expect(writeOpenFormula("=Rate*2", { ...place, nameDefinition: true })).toBe(
    "of:=('Sheet2'.Rate*2)",
  );
});

test.each([
  ["of:=[.a01]+[Sheet1.A1:.B2]", "=A1+'Sheet1'!A1:B2"],
  ["of:=SUM(\n1;\t2)", "=SUM( 1, 2)"],
  ["of:={1;2|3;4}", "={1,2;3,4}"],
  ["of:=SUM([.A1:.B2]![.B1:.B3])", "=SUM(A1:B2 B1:B3)"],
  ["of:=$$'Rate'+$$Other", "=Rate+Other"],
])("%s is read", (written, formula) => {
  expect(readOpenFormula(written)).toBe(formula);
});

test.each([
  ["oooc:=A1", "Unsupported OpenDocument formula namespace or size."],
  [`of:=${" ".repeat(32_765)}`, "Unsupported OpenDocument formula namespace or size."],
  ['of:="a', "Unclosed OpenDocument formula string."],
  ["of:=[.A1", "Invalid OpenDocument formula reference."],
  ["of:=[.A:.A]", "Unsupported OpenDocument range reference."],
  ["of:=[.#REF!]", "Unsupported OpenDocument range reference."],
  ["of:=[Sheet1.A1:Sheet2.B2]", "OpenDocument references spanning worksheets are not supported."],
  ["of:='Label'", "OpenDocument labels are not implemented yet."],
  ["of:='Sheet'.1", "Invalid OpenDocument scoped name."],
  ["of:=$$'1x'", "Unsupported OpenDocument named expression identifier."],
])("%.20s is refused", (written, sentence) => {
  expect(() => readOpenFormula(written)).toThrow(sentence);
});

test("a chain of operations may be 128 deep", () => {
  const terms = (count: number) => `=${Array(count).fill("1").join("+")}`;
  expect(() => writeOpenFormula(terms(129), place)).not.toThrow();
  expect(() => writeOpenFormula(terms(130), place)).toThrow(
    "OpenDocument formula exceeds its supported size.",
  );
});
