import { expect, test } from "vitest";
import { parseOfficeXml, NS } from "../../../core/office/office-xml";
import { descendants } from "../../../core/office/xml/xml-tree";
import type { WorkbookModel } from "../../model/workbook-model";
import { namedRangesXml, readNameMetadata } from "./defined-names";

const model: Pick<WorkbookModel, "sheets" | "namedRanges"> = {
  sheets: [
    { name: "Data", cells: {}, printSetup: { area: "A1:B2" } },
    { name: "Bob's", cells: {}, autoFilter: { ref: "A1:C100001", columns: [] } },
  ],
  namedRanges: [
    { name: "Prices", sheet: "Data", ref: "B2:C20", comment: "a\n_x000a_" },
    { name: "Rate", sheet: "Bob's", ref: "B2", scope: "BOB'S", hidden: true, comment: "" },
    { name: "Gone", sheet: "Data", formula: "=#NAME?", binaryDeleted: true },
    { name: "Lost", sheet: "Old", ref: "#REF!" },
    { name: "Joined", sheet: "Data", formula: '=CONCAT("a<b")' },
  ],
};

const definedNames = (text: string) =>
  descendants(parseOfficeXml(`<w xmlns="${NS.sheet}">${text}</w>`).root, NS.sheet, "definedName");

test("names of the workbook come first, then those of print areas and filters", () => {
  expect(namedRangesXml(model).match(/<definedName .*?<\/definedName>/g)).toEqual([
    `<definedName name="Prices" comment="a_x000a__x005F_x000a_">'Data'!$B$2:$C$20</definedName>`,
    `<definedName name="Rate" localSheetId="1" hidden="1" comment="">'Bob''s'!$B$2</definedName>`,
    `<definedName name="Lost">#REF!</definedName>`,
    `<definedName name="Joined">_xlfn.CONCAT("a&lt;b")</definedName>`,
    `<definedName name="_xlnm.Print_Area" localSheetId="0">'Data'!$A$1:$B$2</definedName>`,
    `<definedName name="_xlnm._FilterDatabase" localSheetId="1" hidden="1">'Bob''s'!$A$1:$C$100001</definedName>`,
  ]);
  expect(namedRangesXml({ sheets: [{ name: "Data", cells: {} }] })).toBe("");
});

test("what stands beside a name is read back", () => {
  expect(definedNames(namedRangesXml(model)).map(readNameMetadata)).toEqual([
    { comment: "a\n_x000a_" },
    { hidden: true, comment: "" },
    {},
    {},
    {},
    { hidden: true },
  ]);
});

test.each([
  [`name="_XLNM.Criteria"`, "This built-in workbook name is not supported yet."],
  [`name="a" hidden="yes"`, "Invalid workbook name visibility."],
  [`name="a" vbProcedure="1"`, "Active Excel macro/function names are not supported."],
  [`name="a" comment="${"x".repeat(256)}"`, "Use a workbook name comment up to 255 UTF-16 units."],
])("the name %s is refused", (attributes, sentence) => {
  const [element] = definedNames(`<definedName ${attributes}>A1</definedName>`);
  expect(() => readNameMetadata(element!)).toThrow(sentence);
});
