import { FileText, Funnel } from "lucide-react";
import { expect, test } from "vitest";
import { ribbonIconFor } from "./ribbon-icons";

test.each([
  ["Footnote", "footnote"], // not a note
  ["Create merged documents…", "export"], // not merged cells
  ["Insert merge field", "merge"],
  ["Paragraph spacing & indents", "indent"],
  ["Clear filters", "remove"], // not a filter
  ["Remove note", "clear"],
  ["Delete column", "width"],
  ["Comments and changes", "comment"],
])("“%s” has the icon of “%s”", (label, topic) => {
  expect(ribbonIconFor(label)).toBe(ribbonIconFor(topic));
});

test("a label of its own topic has the icon of documents", () => {
  expect(ribbonIconFor("Open file")).toBe(FileText);
  expect(ribbonIconFor("Filter and sort")).toBe(Funnel);
});
