// Text columns of a page.

import type { DocumentLayout } from "./layout";

type DocumentColumns = {
  count: number; // 1 to 3
  gap: number; // inches, in whole twips (1/1440 inch)
  separator: boolean; // a line between the columns
};

type ColumnFields = { [Field in "columns" | "columnGap" | "columnSeparator"]?: unknown };

const defaultGap = 0.25;
const largestGap = 2;

/** With the width of the text, in inches, it also checks that room is left for it. */
export function documentColumns(
  { columns, columnGap, columnSeparator }: ColumnFields,
  availableWidth?: number,
): DocumentColumns {
  const count = columns || 1;
  if (count !== 1 && count !== 2 && count !== 3)
    throw new Error("Choose one, two or three columns.");

  const given = columnGap ?? defaultGap;
  if (typeof given !== "number" || !(given >= 0 && given <= largestGap))
    throw new Error("Choose column spacing from 0 to 2 inches.");
  const gap = Math.round(given * 1440) / 1440;

  const separator = columnSeparator ?? false;
  if (typeof separator !== "boolean")
    throw new Error("Choose whether to show a line between columns.");

  if (count > 1 && availableWidth !== undefined && !(availableWidth - (count - 1) * gap > 0))
    throw new Error(
      "Column spacing leaves no room for text. Choose a smaller gap or a wider page.",
    );
  return { count, gap, separator };
}

/** CSS properties of a text area in columns. */
export function documentColumnStyle(layout: DocumentLayout) {
  const { count, gap, separator } = documentColumns(layout);
  return {
    columnCount: count,
    columnGap: `${Number((gap * 72).toPrecision(12))}pt`,
    columnRule: separator && count > 1 ? "0.5pt solid #000" : "none",
  };
}

type WordColumns = {
  count: number;
  space: number; // twips
  equalWidth: true;
  separate: boolean;
};

/** What a Word section says of its columns; nothing when it has one plain column. */
export function wordColumnOptions(layout: DocumentLayout): { column?: WordColumns } {
  const { count, gap, separator } = documentColumns(layout);
  if (count === 1 && layout.columnGap == null && layout.columnSeparator == null) return {};
  const space = Math.round(gap * 1440);
  return { column: { count, space, equalWidth: true, separate: separator } };
}
