// Makes one letter for each recipient: every merge field, such as {{First name}},
// becomes that recipient's value.

import type { RichDocument, RichDocumentNode } from "./rich-document";

const mergeField = /\{\{([^{}]+)\}\}/g;
const mostColumns = 100;
const mostRecipients = 100;
const longestHeading = 100;
const longestValue = 10_000;

/** The copies are not validated: a long value may break a limit of the document. */
export function mergeDocument(
  model: RichDocument,
  headings: readonly string[],
  rows: readonly (readonly string[])[],
): RichDocument[] {
  if (model?.kind !== "document" || !areHeadings(headings))
    throw new Error("Use unique recipient column headings.");
  if (!Array.isArray(rows) || rows.length < 1 || rows.length > mostRecipients)
    throw new Error("Merge 1–100 recipients at a time.");

  const fields = mergeFields(model.doc);
  if (fields.size === 0)
    throw new Error("Insert merge fields such as {{First name}} in the document first.");
  for (const field of fields)
    if (!headings.includes(field)) throw new Error(`Recipient column missing: ${field}`);

  const recipients = rows.map((row, i) => {
    if (!isRow(row, headings.length)) throw new Error(`Invalid recipient row ${i + 1}.`);
    return new Map(headings.map((heading, column) => [heading, row[column] || ""]));
  });
  return recipients.map((values) => ({ ...model, doc: filledIn(model.doc, values) }));
}

function areHeadings(headings: unknown): boolean {
  const isHeading = (heading: unknown) =>
    typeof heading === "string" && heading.trim() !== "" && heading.length <= longestHeading;
  return (
    Array.isArray(headings) &&
    headings.length >= 1 &&
    headings.length <= mostColumns &&
    headings.every(isHeading) &&
    new Set(headings).size === headings.length
  );
}

function isRow(row: unknown, columns: number): boolean {
  return (
    Array.isArray(row) &&
    row.length <= columns &&
    row.every((value) => typeof value === "string" && value.length <= longestValue)
  );
}

function mergeFields(node: RichDocumentNode, found = new Set<string>()): Set<string> {
  if (node.type === "text") for (const [, name] of node.text.matchAll(mergeField)) found.add(name);
  for (const child of node.content ?? []) mergeFields(child, found);
  return found;
}

/** A value that looks like a merge field itself stays as it is. */
function filledIn<Node extends RichDocumentNode>(
  node: Node,
  values: ReadonlyMap<string, string>,
): Node {
  if (node.type === "text")
    return { ...node, text: node.text.replace(mergeField, (_, name) => values.get(name)!) };
  if (!node.content) return node;
  return { ...node, content: node.content.map((child) => filledIn(child, values)) };
}
