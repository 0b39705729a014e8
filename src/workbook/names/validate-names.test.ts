/*
 * Runs validateNamedRanges against a small fixed workbook, and checks that name comments survive
 * being encoded and decoded. Each row of the table puts a list of names into that workbook and
 * gives the start of the expected sentence, or undefined where the list must pass. The size limit
 * has a test of its own, because it concerns the whole list and not one entry.
 */
import { expect, test } from "vitest";
import type { WorkbookModel } from "../model/workbook-model";
import { decodeNameComment, encodeNameComment } from "./name-comment";
import { validateNamedRanges } from "./validate-names";

/**
 * Takes unknown entries so that rows can hold null or contradictory members that the types would
 * forbid.
 */
const check = (...namedRanges: unknown[]) => {
  const sheets = [
    { name: "Sales", cells: {}, tables: [{ name: "Orders", ref: "A1:B3" }] },
    { name: "Costs", cells: {} },
  ];
  // Returns a function instead of running the check, since toThrow has to make the call itself to
  // catch the error.
  return () => validateNamedRanges({ sheets, namedRanges } as unknown as WorkbookModel);
};

const total = { name: "Total", sheet: "Sales", ref: "A1" };
const unique = "Use a unique name within its scope";

test.each<[string, object[], string | undefined]>([
  ["a name for each worksheet", [total, { ...total, scope: "sales" }], undefined],
  ["a deleted range of a deleted worksheet", [{ ...total, sheet: "Old", ref: "#REF!" }], undefined],
  ["a formula", [{ name: "Größe", sheet: "Costs", formula: "=SUM(Sales!$A$1:$A$9)" }], undefined],
  ["the same name in other letters", [total, { ...total, name: "TOTAL" }], unique],
  ["the name of a table", [{ ...total, name: "orders" }], unique],
  ["a cell address", [{ ...total, name: "A1" }], unique],
  ["a reserved name", [{ ...total, name: "_xlnm.Print_Area" }], unique],
  ["256 characters", [{ ...total, name: "n".repeat(256) }], unique],
  ["null", [null as unknown as object], unique],
  ["an unknown scope", [{ ...total, scope: "Old" }], "Choose workbook scope or an existing"],
  ["both meanings", [{ ...total, formula: "=1" }], "A name must refer to either a range or a"],
  ["an unknown worksheet", [{ ...total, sheet: "Old" }], "The named range worksheet is"],
  [
    "a formula that reads an unknown worksheet",
    [{ name: "Total", sheet: "Sales", formula: "=Old!$A$1" }],
    "The named reference worksheet is unavailable.",
  ],
  ["no meaning", [{ name: "Total", sheet: "Sales" }], "Use a cell or rectangular range"],
  ["a long comment", [{ ...total, comment: "c".repeat(256) }], "Use a workbook name comment up"],
  ["half a character", [{ ...total, comment: "\ud83d" }], "Use a workbook name comment up"],
  ["an unread place", [{ ...total, binaryDeleted: true }], "Invalid deleted binary name slot."],
])("%s", (_, names, sentence) => {
  // A string given to toThrow only has to occur in the message, so the rows can shorten their
  // sentences.
  if (sentence) expect(check(...names)).toThrow(sentence);
  else check(...names)();
});

test("a workbook holds 200 names", () => {
  // One name too many: name_0 to name_200. Without the first, exactly 200 remain and must pass.
  const names = Array.from({ length: 201 }, (_, at) => ({ ...total, name: `name_${at}` }));
  check(...names.slice(1))();
  expect(check(...names)).toThrow("Use up to 200 workbook names.");
});

// Some of these texts already look like an escaped character, so they must come back as typed and
// not as a line break.
test.each(["two\nlines", "_x000a_x000A_", "_x005f\n", "a_b"])(
  "comment %j comes back",
  (comment) => {
    const written = encodeNameComment(comment);
    expect(written).not.toContain("\n");
    expect(decodeNameComment(written)).toBe(comment);
  },
);
