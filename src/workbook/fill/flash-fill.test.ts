/*
 * Tests Flash Fill at two levels. The first part learns patterns from single fields and applies
 * them to other texts, without a workbook. The second runs flashFillWorksheet on small workbooks,
 * where the output range, source columns, number types and formats matter too, and compares one
 * result with that of autoFillWorksheet. Refusals are compared by their message at both levels.
 */
import { expect, test } from "vitest";
import { autoFillWorksheet } from "./autofill-worksheet";
import {
  applyFlashFillPattern,
  type FlashFillExample,
  inferFlashFillPattern,
} from "./flash-fill/pattern";
import { type FlashFillWorksheetOptions, flashFillWorksheet } from "./flash-fill-worksheet";
import { type Contents, contentsOf, typedWorkbook } from "./testing/filling";

const example = (field: string, output: string): FlashFillExample => ({ fields: [field], output });

/** Each example is written as "source > output". */
function learned(...examples: string[]) {
  // Splits at " > ", so neither side of an example may contain it.
  return inferFlashFillPattern(
    examples.map((text) => example(...(text.split(" > ") as [string, string]))),
  );
}

// With one example the slice from 4 to 10 fits " Smith" and cuts " Watson" to " Watso"; a second
// name of another length rules it out. Where a piece finds nothing, as digits in "Order x", the
// result is empty.
test.each([
  [["John Smith > Smith"], "Mary Jane Watson", "Watson"],
  [["John Smith > J. Smith", "Ann Lee > A. Lee"], "Bob Jones", "B. Jones"],
  [["John Smith > J. Smith"], "Mary Watson", "M. Watso"], // one slice is cheaper than two pieces
  [["smith, john > John Smith", "lee, ann > Ann Lee"], "watson, mary jane", "Jane Watson"],
  [["2024-03-15 > 15/03/2024"], "1999-12-31", "31/12/1999"],
  [["Order 007 > 7"], "Order 012", "12"],
  [["Order 007 > 7"], "Order x", ""],
  [["a > N/A"], "c", "N/C"],
  [["a > xyz", "b > xyz"], "c", "xyz"],
  [["o'neil-smith > O'Neil-Smith"], "de la cruz", "De La Cruz"],
  [["x: one;two > two"], "y: a;b; c ", "c"],
])("from %j %j gives %j", (examples, field, expected) => {
  expect(applyFlashFillPattern(learned(...examples), [field])).toBe(expected);
});

test("of equal pieces the first found stays, and neighbouring letters join", () => {
  // The point and the space are expected as one literal. The last name counts from the end, at -1,
  // and so fits names with more words.
  expect(learned("John Smith > J. Smith", "Ann Lee > A. Lee")).toEqual([
    { kind: "word", column: 0, at: 0, initial: true, mode: "original" },
    { kind: "literal", value: ". " },
    { kind: "word", column: 0, at: -1, mode: "original" },
  ]);
  expect(learned("John Smith > J. Smith")[2]).toEqual({
    kind: "slice",
    column: 0,
    start: 4,
    end: 10,
    mode: "original",
  });
});

// A fixed text alone is refused after one example, though "xyz" for two different fields was
// accepted above. The long fields hold 32 × 8 × 32,700 = 8,371,200 characters together.
test.each<[string, FlashFillExample[], string]>([
  ["nothing", [], "Enter at least one example in the output column."],
  [
    "nothing in common",
    [example("abc", "xyz")],
    "The example does not identify a source pattern. Add another example.",
  ],
  [
    "contradictions",
    [example("a", "1"), example("b", "2")],
    "No consistent Flash Fill pattern matches the examples.",
  ],
  [
    "33 examples",
    Array.from({ length: 33 }, (_, at) => example(`${at}`, `${at}`)),
    "Use up to 32 distinct examples for Flash Fill.",
  ],
  [
    "a long output",
    [example("a", "a".repeat(2_049))],
    "Flash Fill examples exceed the local pattern size limit.",
  ],
  [
    "long fields",
    Array.from({ length: 32 }, () => ({
      fields: Array(8).fill("ab ".repeat(10_900)),
      output: "x",
    })),
    "Flash Fill exceeds the local text limit. Select fewer rows.",
  ],
])("%s can't be learned from", (_, examples, message) => {
  expect(() => inferFlashFillPattern(examples)).toThrow(message);
});

test("a result has an end", () => {
  const pattern = learned("ab > ab ab");
  // The pattern writes the field twice with a space between: 2 × 16,383 + 1 = 32,767 just fits,
  // and one more character in the field gives 32,769.
  expect(applyFlashFillPattern(pattern, ["x".repeat(16_383)])).toHaveLength(32_767);
  expect(() => applyFlashFillPattern(pattern, ["x".repeat(16_384)])).toThrow(
    "A Flash Fill result exceeds 32,767 characters.",
  );
});

// --- On the worksheet -------------------------------------------------------------------

const people: Contents = {
  A1: "First",
  B1: "Last",
  A2: "Ann",
  B2: "Lee",
  A3: "Bob",
  B3: "Ray",
  A5: "Cid",
  B5: "Roy",
};

// Row 4 has a last name only. That is enough to continue the range, and the missing first name
// leaves "EVE, ". C3 has a format but no value, so it counts as blank.
test("one example fills the column as far as there is data beside it", () => {
  const model = typedWorkbook({
    ...people,
    B4: "Eve",
    C2: { value: "LEE, Ann", format: { bold: true } },
    C3: { format: {} },
  });
  const result = flashFillWorksheet(model, 0, "C2");
  expect(result).toMatchObject({
    range: "C2:C5",
    sources: ["A", "B"],
    exampleCount: 1,
    changes: [
      { address: "C3", value: "RAY, Bob" },
      { address: "C4", value: "EVE, " },
      { address: "C5", value: "ROY, Cid" },
    ],
    pattern: [
      { kind: "whole", column: "B", mode: "upper" },
      { kind: "literal", value: ", " },
      { kind: "whole", column: "A", mode: "original" },
    ],
  });
  expect(result.model.sheets[0].cells.C3).toEqual({
    value: "RAY, Bob",
    type: "text",
    format: { bold: true },
  });
  // AutoFill of the type "flash" must give the same workbook from the same example.
  const filled = autoFillWorksheet(model, 0, "C2", "C2:C5", { type: "flash" });
  expect(filled).toEqual(result.model);
});

// "n x" has no number to take, so B3 stays blank rather than 0. The dates are read as shown, not
// as 45000, and the formula in A2 is calculated for its text. In the last case a slice from 1
// starts inside the first emoji; the half is dropped and the second emoji remains.
test.each<[string, Contents, string, FlashFillWorksheetOptions, string, unknown[]]>([
  [
    "a heading is no example",
    { ...people, C1: "x", C2: "Ann" },
    "C1:C5",
    { header: true },
    "C1:C5",
    ["x", "Ann", "Bob", null, "Cid"],
  ],
  [
    "numbers stay numbers",
    { A1: "n 15", A2: "n 02", A3: "n x", B1: 15 },
    "B1",
    {},
    "B1:B3",
    [15, 2, null],
  ],
  [
    "a text among them makes texts",
    { A1: "n 10", A2: "n 20", A3: "n 30", B1: 10, B2: "20" },
    "B1:B3",
    {},
    "B1:B3",
    [10, "20", "30"],
  ],
  [
    "sources read as they are shown",
    {
      A1: { value: 45_000, format: { numberFormat: "date" } },
      A2: { formula: "=A1+1", format: { numberFormat: "date" } },
      B1: "15",
    },
    "B1:B2",
    { sourceRef: "A1:A2" },
    "B1:B2",
    ["15", "16"],
  ],
  [
    "characters are never cut in two",
    { A1: "ab-x", A2: "😀😀", B1: "b-x" },
    "B1",
    {},
    "B1:B2",
    ["b-x", "😀"],
  ],
])("%s", (_, contents, ref, options, shown, expected) => {
  const { model } = flashFillWorksheet(typedWorkbook(contents), 0, ref, options);
  expect(contentsOf(model, shown)).toEqual(expected);
});

const wrongSource =
  "Choose up to eight source columns on the same rows, excluding the output column.";

// The source ranges fail for a fourth row, for including column C and for nine columns. In the
// last case "a" is learned for both rows, but row 2 has no source data, so its result is empty and
// conflicts with what was typed.
test.each<[string, Contents, FlashFillWorksheetOptions, string]>([
  ["A1:B3", {}, {}, "Flash Fill needs a single output column."],
  ["C1:C3", {}, {}, "Flash Fill needs source data beside the output column."],
  ["C1:C3", {}, { sourceRef: "A1:A4" }, wrongSource],
  ["C1:C3", {}, { sourceRef: "B1:D3" }, wrongSource],
  ["C1:C3", {}, { sourceRef: "D1:L3" }, wrongSource],
  [
    "C1:C3",
    { A1: "x" },
    { sourceRef: "A1:A3" },
    "Enter at least one example in the output column.",
  ],
  ["C1:C3", { B2: "=1/0" }, {}, "Flash Fill source contains a worksheet error at B2."],
  [
    "C1:C3",
    { B2: 1, C3: "=1" },
    {},
    "Flash Fill output contains a formula at C3. Choose an output column with typed examples.",
  ],
  [
    "C1:C3",
    { B1: 1, C1: "a", C2: "a" },
    {},
    "Flash Fill examples conflict. Correct an example and preview again.",
  ],
])("%s with %j from %j is refused", (ref, contents, options, message) => {
  expect(() => flashFillWorksheet(typedWorkbook(contents), 0, ref, options)).toThrow(message);
});

test("macros hear of every step and every cell", () => {
  let [steps, cells] = [0, 0];
  const onWork = () => void steps++;
  flashFillWorksheet(typedWorkbook({ ...people, C2: "Ann" }), 0, "C2", {
    onWork,
    onCell: () => void cells++,
  });
  // Row 4 is blank on both sides here, so the range ends at C3, the only cell to fill.
  expect(cells).toBe(1);
  expect(steps).toBeGreaterThan(100);
  const stop = () => {
    throw new Error("Stopped.");
  };
  // There is no example in C2, yet the error from onWork comes first: work is already reported
  // while the rows are searched, before anything is learned.
  expect(() => flashFillWorksheet(typedWorkbook(people), 0, "C2", { onWork: stop })).toThrow(
    "Stopped.",
  );
});
