import { expect, test } from "vitest";
import { documentColumnStyle, wordColumnOptions } from "./columns";
import { documentLayout, type DocumentLayout } from "./layout";
import {
  paragraphLineSpacing,
  paragraphLineStyle,
  wordLineSpacing,
  type LineSpacingAttributes,
} from "./line-spacing";

const usual = {
  paper: "Letter",
  landscape: false,
  top: 1,
  right: 1,
  bottom: 1,
  left: 1,
  header: "",
  footer: "",
  pageNumbers: false,
};

test.each<[string, object | undefined, object]>([
  ["nothing", undefined, {}],
  ["empty and unknown values", { paper: "", landscape: "true", top: null, columns: 0, x: 1 }, {}],
  ["a gap that is no whole twip", { columnGap: 0.3333 }, { columnGap: 480 / 1440 }],
  ["the narrowest and widest margins", { left: 0.25, right: 2 }, { left: 0.25, right: 2 }],
])("fills in %s", (_, given, expected) => {
  expect(documentLayout(given)).toEqual({ ...usual, ...expected });
});

const noRoom = "Column spacing leaves no room for text.";

test.each<[object, string]>([
  [{ columns: 4 }, "Choose one, two or three columns."],
  [{ columnGap: 2.1 }, "Choose column spacing from 0 to 2 inches."],
  [{ columnSeparator: 1 }, "Choose whether to show a line between columns."],
  [{ defaultFont: "" }, "Invalid default font."],
  [{ defaultSize: 5 }, "Invalid default text size."],
  [{ defaultLigatures: "contextualStandard" }, "Unsupported Word ligature setting."],
  [{ paper: "B5" }, "Invalid page setup."],
  [{ top: 2.01 }, "Invalid page setup."],
  [{ header: "\f" }, "Invalid page setup."],
  [{ footer: "a".repeat(501) }, "Invalid page setup."],
  [{ paper: "Statement", left: 2, right: 2, columns: 2, columnGap: 1.5 }, noRoom],
  [[], "Invalid page setup."],
])("refuses %j", (layout, sentence) => {
  expect(() => documentLayout(layout)).toThrow(sentence);
});

test("columns as style sheets and Word files name them", () => {
  const layout: DocumentLayout = { columns: 2, columnGap: 0.3333, columnSeparator: true };
  expect(documentColumnStyle(layout)).toEqual({
    columnCount: 2,
    columnGap: "24pt",
    columnRule: "0.5pt solid #000",
  });
  expect(wordColumnOptions({})).toEqual({});
  expect(wordColumnOptions({ columnGap: 0.5 })).toEqual({
    column: { count: 1, space: 720, equalWidth: true, separate: false },
  });
});

test.each<[LineSpacingAttributes, string, string, object]>([
  [{}, "multiple", "line-height:1.15", { line: 276, lineRule: "auto" }],
  [{ lineHeight: 2 }, "double", "line-height:2", { line: 480, lineRule: "auto" }],
  [{ lineRule: "exact" }, "exact", "line-height:12pt", { line: 240, lineRule: "exact" }],
  [
    { lineRule: "atLeast", lineSpacing: 15.5 },
    "atLeast",
    "line-height:max(1.15em, 15.5pt)",
    { line: 310, lineRule: "atLeast" },
  ],
])("lines of %j", (attrs, rule, css, word) => {
  expect(paragraphLineSpacing(attrs).rule).toBe(rule);
  expect(paragraphLineStyle(attrs)).toBe(css);
  expect(wordLineSpacing(attrs)).toEqual(word);
});

test.each([
  [{ lineRule: "triple" }, "Invalid line spacing rule."],
  [{ lineHeight: 0.09 }, "Use line spacing from 0.1 to 10 lines."],
  [{ lineSpacing: 1584.5 }, "Use line spacing from 0.05 to 1,584 points."],
])("refuses lines of %j", (attrs, sentence) => {
  expect(() => wordLineSpacing(attrs as LineSpacingAttributes)).toThrow(sentence);
});
