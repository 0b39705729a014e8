import { expect, test } from "vitest";
import { cellAddress } from "./cell-address";

test("reads the first and the last cell", () => {
  expect(cellAddress("A1")).toEqual({ row: 1, col: 1 });
  expect(cellAddress("XFD1048576")).toEqual({ row: 1_048_576, col: 16_384 });
});

test.each(["a1", "$A$1", "A0", "A01", "A", "1", "A1\n", "AAAA1"])(
  "%j is no cell address",
  (text) => {
    expect(() => cellAddress(text)).toThrow("Invalid cell address");
  },
);

test.each(["XFE1", "A1048577"])("%s lies outside the grid", (text) => {
  expect(() => cellAddress(text)).toThrow("Cell address is outside Excel limits");
});
