// Values that are there and say the same as their absence. Other programs write them out for
// every page, table, row and cell; without them the file would look the same.

const zero = /^[-+]?0*(\.0+)?(in|cm|mm|pt|pc|px)?$/;

/** A table whose text begins where other text does stands this far to the left of it. */
const cellPadding = /^-0?\.0[0-8]\d*in$|^-0?\.(0\d*|1\d*|20\d*)cm$|^-[0-5](\.\d+)?pt$/;

const families: [names: string, value: RegExp][] = [
  ["fo:keep-together fo:keep-with-next fo:break-before fo:break-after", /^auto$/],
  ["style:page-number", /^auto$/],
  ["fo:background-color", /^transparent$/],
  ["fo:border style:shadow draw:fill style:cell-protect style:table-centering", /^none$/],
  ["style:layout-grid-mode", /^none$/],
  // They tell how the grid would look that the line above switches off.
  ["style:layout-grid-color style:layout-grid-lines style:layout-grid-base-height", /^/],
  ["style:layout-grid-base-width style:layout-grid-ruby-height style:layout-grid-snap-to", /^/],
  ["style:layout-grid-ruby-below style:layout-grid-print style:layout-grid-display", /^/],
  ["fo:margin fo:margin-top fo:margin-right fo:margin-bottom fo:padding", zero],
  ["style:min-row-height style:row-height style:rotation-angle", zero],
  ["style:footnote-max-height loext:margin-gutter", zero],
  ["fo:margin-left", new RegExp(`${zero.source}|${cellPadding.source}`)],
  ["style:writing-mode", /^(lr-tb|lr|page)$/],
  ["style:direction", /^ltr$/],
  ["style:vertical-align", /^(|top|automatic)$/],
  ["fo:wrap-option", /^wrap$/],
  ["style:print-content style:use-optimal-row-height style:may-break-between-rows", /^true$/],
  ["style:num-format", /^1$/],
  ["style:print-page-order", /^ttb$/],
  ["style:scale-to", /^100%$/],
  ["style:paper-tray-name", /^default$/],
];
const tests = new Map(
  families.flatMap(([names, value]) => names.split(" ").map((name) => [name, value])),
);

/** `name` as in "fo:border". */
export function saysNothing(name: string, value: string): boolean {
  return tests.get(name)?.test(value) ?? false;
}
