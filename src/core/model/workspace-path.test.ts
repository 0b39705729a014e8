import { expect, test } from "vitest";
import { decoratedWorkspaceName } from "./workspace-path";

test.each([
  ["report.docx", false, "report (copy).docx"],
  ["archive.tar.gz", false, "archive.tar (copy).gz"],
  [".profile", false, ".profile (copy)"],
  ["notes", false, "notes (copy)"],
  ["2024.05", true, "2024.05 (copy)"],
])("decorates %s", (name, directory, decorated) => {
  expect(decoratedWorkspaceName(name, " (copy)", directory)).toBe(decorated);
});
