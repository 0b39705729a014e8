// Plain text on its way in.

import { Fragment, Slice, type ResolvedPos } from "@tiptap/pm/model";

/**
 * A paragraph for each line, also for empty ones. The toolkit would leave those out, and go
 * through HTML, which takes long for a log file. In a table, cells copied from a worksheet,
 * which come with tabs between them, are cells again.
 */
export function pastedText(text: string, $context: ResolvedPos): Slice {
  const { schema } = $context.doc.type;
  const marks = $context.marks();
  const paragraph = (line: string) =>
    schema.node("paragraph", null, line ? schema.text(line, marks) : undefined);
  const lines = text.split(/\r\n?|\n/);
  if (!text.includes("\t") || !isInRow($context))
    return Slice.maxOpen(Fragment.from(lines.map(paragraph)));
  if (lines.at(-1) === "") lines.pop(); // other programs end the last row, too
  const rows = lines.map((line) =>
    schema.node(
      "tableRow",
      null,
      line.split("\t").map((cell) => schema.node("tableCell", null, paragraph(cell))),
    ),
  );
  return new Slice(Fragment.from(schema.node("table", null, rows)), 0, 0);
}

function isInRow($context: ResolvedPos): boolean {
  for (let depth = $context.depth; depth > 0; depth -= 1)
    if ($context.node(depth).type.name === "tableRow") return true;
  return false;
}
