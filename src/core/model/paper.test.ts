import { expect, test } from "vitest";
import {
  cssPaperSize,
  paperForExcel,
  paperForTwips,
  paperSize,
  paperSizes,
  pdfPaperSize,
} from "./paper";

test("papers in twips", () => {
  const twips = paperSizes.map((paper) => [paper.name, paper.widthTwips, paper.heightTwips]);
  expect(twips).toEqual([
    ["Letter", 12240, 15840],
    ["A4", 11906, 16838],
    ["Legal", 12240, 20160],
    ["Tabloid", 15840, 24480],
    ["A3", 16838, 23811],
    ["A5", 8391, 11906],
    ["Statement", 7920, 12240],
  ]);
});

test("other programs' rounding still finds the paper", () => {
  expect(paperForTwips(11900, 16840)?.name).toBe("A4");
  expect(paperForTwips(11898, 16838)).toBeUndefined();
  expect(paperForExcel(6)?.name).toBe("Statement");
});

test("each output has its own names and units", () => {
  expect(cssPaperSize("A4", true)).toBe("11.6929133858in 8.26771653543in");
  expect(cssPaperSize()).toBe("8.5in 11in");
  expect(pdfPaperSize("Statement")).toEqual({ width: 5.5, height: 8.5 });
  expect(() => paperSize("B5")).toThrow("Choose a supported paper size.");
});
