// Values that are there and say the same as their absence. Other programs write them out for
// every page, table, row and cell; without them the file would look the same.

import { odtLength } from "../vocabulary";

type Test = (value: string) => boolean;

const isOneOf =
  (...values: string[]): Test =>
  (value) =>
    values.includes(value);
const isZero: Test = (value) => /^[-+]?0*(\.0+)?(in|cm|mm|pt|pc|px)?$/.test(value);
const isAnything: Test = () => true;

/**
 * The edge of a table may stand half the width of its line to the right of the text around it, and
 * as far to the left as its cells have padding.
 */
function isBesideText(value: string): boolean {
  const twips = odtLength(value.replace(/^-/, "")) ?? Infinity;
  return twips <= (value.startsWith("-") ? 120 : 6);
}

const families: [names: string, test: Test][] = [
  ["fo:keep-together fo:keep-with-next fo:break-before fo:break-after", isOneOf("auto")],
  ["style:page-number", isOneOf("auto")],
  ["fo:background-color", isOneOf("transparent")],
  ["fo:border style:shadow draw:fill style:cell-protect style:table-centering", isOneOf("none")],
  ["style:layout-grid-mode", isOneOf("none")],
  // They tell how the grid would look that the line above switches off.
  ["style:layout-grid-color style:layout-grid-lines style:layout-grid-base-height", isAnything],
  [
    "style:layout-grid-base-width style:layout-grid-ruby-height style:layout-grid-snap-to",
    isAnything,
  ],
  ["style:layout-grid-ruby-below style:layout-grid-print style:layout-grid-display", isAnything],
  ["fo:margin fo:margin-top fo:margin-right fo:margin-bottom fo:padding", isZero],
  ["style:min-row-height style:row-height style:rotation-angle", isZero],
  ["style:footnote-max-height loext:margin-gutter", isZero],
  ["fo:margin-left", isBesideText],
  ["style:writing-mode", isOneOf("lr-tb", "lr", "page")],
  ["style:direction", isOneOf("ltr")],
  ["style:vertical-align", isOneOf("", "top", "automatic")],
  ["fo:wrap-option", isOneOf("wrap")],
  [
    "style:print-content style:use-optimal-row-height style:may-break-between-rows",
    isOneOf("true"),
  ],
  ["style:num-format", isOneOf("1")],
  ["style:print-page-order", isOneOf("ttb")],
  ["style:scale-to", isOneOf("100%")],
  ["style:paper-tray-name", isOneOf("default")],
];
const tests = new Map(
  families.flatMap(([names, test]) => names.split(" ").map((name) => [name, test])),
);

/** `name` as in "fo:border". */
export function saysNothing(name: string, value: string): boolean {
  return tests.get(name)?.(value) ?? false;
}
