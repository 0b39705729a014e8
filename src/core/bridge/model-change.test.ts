import fc from "fast-check";
import { expect, test } from "vitest";
import { withCells } from "../../workbook/edits/cells/with-cells";
import type { WorkbookModel } from "../../workbook/model/workbook-model";
import { changeBetween } from "./change-between";
import type { Change } from "./model-change";
import { withChange } from "./with-change";

const travelled = <Value>(value: Value): Value =>
  value === undefined ? value : (JSON.parse(JSON.stringify(value)) as Value);

/** What the other side makes of a change, from its own copy of the old model. */
function rebuilt(before: unknown, after: unknown) {
  const change = travelled(changeBetween(before, after));
  const base = travelled(before);
  return change ? withChange(base, change) : base;
}

const names = fc.constantFrom("a", "b", "c", "7", "12", "__proto__", "constructor");
const { model } = fc.letrec<{ model: unknown }>((tie) => ({
  model: fc.oneof(
    { depthSize: "small" },
    fc.constantFrom<unknown>(null, undefined, true, 0, 1, "", "text"),
    fc.array(tie("model"), { maxLength: 5 }),
    fc.uniqueArray(fc.tuple(names, tie("model")), { selector: ([name]) => name }).map(record),
  ),
}));

function record(entries: [string, unknown][]): unknown {
  return Object.fromEntries(entries);
}

test("any model can follow any other, with its keys in their order", () => {
  fc.assert(
    fc.property(fc.array(model, { minLength: 2, maxLength: 4 }), (parts) => {
      const before = { kind: "workbook", sheets: parts, one: parts[0], two: parts[1] };
      const after = { kind: "workbook", two: parts[0], sheets: parts.toReversed(), one: parts[1] };
      expect(JSON.stringify(rebuilt(before, after))).toBe(JSON.stringify(after));
    }),
  );
});

test("records that only change their names travel by their old place", () => {
  const size = 60;
  const places = fc.array(fc.nat(size + 20), { minLength: size, maxLength: size });
  fc.assert(
    fc.property(places, fc.boolean(), (chosen, isCopy) => {
      const cells = Object.fromEntries(
        Array.from({ length: size }, (_, row) => [`A${row}`, { text: `${row}`, format: { row } }]),
      );
      const entries = chosen.map((place, row) => [
        `A${row + 3}`,
        cells[`A${place}`] ?? { text: "new" },
      ]);
      const after = Object.fromEntries(entries) as object;
      const given = isCopy ? structuredClone(after) : after;
      expect(JSON.stringify(rebuilt({ cells }, { cells: given }))).toBe(
        JSON.stringify({ cells: after }),
      );
    }),
  );
});

test("one cell of a large sheet travels alone, and all others stay the same records", () => {
  const cells: Record<string, { value: string }> = {};
  for (let row = 1; row <= 10_000; row++) cells[`A${row}`] = { value: `${row}` };
  const before = { sheets: [{ name: "One", cells }, { name: "Two" }] };
  const { A500: _deleted, ...rest } = cells;
  const edited = { ...rest, A7: { value: "changed" }, B1: { value: "new" } };
  const after = { sheets: [{ name: "One", cells: edited }, before.sheets[1]] };

  const change = changeBetween(before, after)!;
  expect(JSON.stringify(change).length).toBeLessThan(200);
  const made = withChange(before, change) as typeof before;
  expect(made).toEqual(after);
  expect(made.sheets[0]!.cells!.A8).toBe(cells.A8);
  expect(made.sheets[1]).toBe(before.sheets[1]);
});

const paragraphs = Array.from({ length: 1_000 }, (_, index) => ({ text: `Paragraph ${index}` }));
const page = "The quick brown fox. ".repeat(10_000);

test.each([[["A1"]], [["A700", "A3"]], [["A1500", "A1", "A2"]], [["A9", "B1"]]])(
  "an edit of %j travels there and back",
  (addresses) => {
    const cells = Object.fromEntries(
      Array.from({ length: 1_500 }, (_, row) => [`A${row + 1}`, { value: row }]),
    );
    const before: WorkbookModel = { kind: "workbook", sheets: [{ name: "One", cells }] };
    const changed = new Map(addresses.map((address) => [address, { value: `new ${address}` }]));
    const after = withCells(before, 0, changed);
    expect(rebuilt(before, after)).toEqual(after);
    expect(rebuilt(after, before)).toEqual(before);
    expect(JSON.stringify(changeBetween(before, after)).length).toBeLessThan(300);
  },
);

test.each([
  ["a letter in a long text", page, `${page.slice(0, 70_000)}!${page.slice(70_000)}`],
  ["half of an emoji in a long text", `${page}😀${page}`, `${page}😁${page}`],
  ["a long text that repeats itself", page, page + page.slice(0, 21)],
  ["a word in a copied document", paragraphs, structuredClone(paragraphs).with(500, { text: "" })],
  [
    "a new paragraph in a copy",
    paragraphs,
    structuredClone(paragraphs).toSpliced(3, 0, { text: "" }),
  ],
])("%s travels alone", (_, before, after) => {
  expect(JSON.stringify(changeBetween(before, after)).length).toBeLessThan(100);
  expect(rebuilt(before, after)).toEqual(after);
});

test.each<[string, unknown]>([
  ["entries that are not there", { steps: [5] }],
  ["half an entry", { steps: [0.5] }],
  ["a step past the end", { steps: [2, -1] }],
  ["an unknown path", { steps: [["c", { steps: [["d", { is: 1 }]] }]] }],
  ["an entry without a name", { steps: [[null, { is: 1 }]] }],
  [
    "the same entry again and again",
    {
      steps: [
        ["a", { steps: [1] }],
        ["a", { steps: [1] }],
      ],
    },
  ],
  ["a text where none is", { text: "a", start: 0, end: 0 }],
  [
    "one value under two names",
    {
      steps: [
        ["x", 0],
        ["y", 0],
      ],
    },
  ],
  ["one value kept and moved", { steps: [1, ["x", 0]] }],
  ["one value moved and kept", { steps: [["x", 0], 1] }],
  [
    "one value moved and changed",
    {
      steps: [
        ["x", 0],
        ["a", { steps: [1] }],
      ],
    },
  ],
  ["no steps", {}],
  ["nothing", null],
])("a change with %s is refused", (_, change) => {
  expect(() => withChange({ a: { x: 1 }, b: 2 }, change as Change)).toThrow();
});

test("no change reaches a prototype", () => {
  const change = JSON.parse('{"steps":[["__proto__",{"is":{"polluted":true}}]]}') as Change;
  const made = withChange({}, change) as { polluted?: boolean };
  expect(made.polluted).toBeUndefined();
  expect(Object.getPrototypeOf(made)).toBe(Object.prototype);
  expect(withChange({}, JSON.parse('{"steps":[["constructor",{"is":1}]]}') as Change)).toEqual({
    constructor: 1,
  });
});
