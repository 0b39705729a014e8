import { expect, test } from "vitest";
import { withKindsInCells } from "./cell-kinds";

test("a small file can't fill the memory with what its cells share", () => {
  const rows = Array.from({ length: 100 }, (_, row) => [`A${row + 1}`, { value: row, kind: 0 }]);
  const sharing = (text: string) => {
    const cells = { kinds: [{ text }], ...Object.fromEntries(rows) };
    return withKindsInCells({ kind: "workbook", sheets: [{ name: "Data", cells }] });
  };
  expect(sharing("short").sheets[0]!.cells).toMatchObject({ A100: { value: 99, text: "short" } });
  expect(() => sharing("x".repeat(1024 * 1024))).toThrow("This workbook is too large");
});
