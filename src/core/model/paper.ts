// The papers that documents, workbooks and printing know, and their sizes in the
// units of each.

export type PaperName = "Letter" | "A4" | "Legal" | "Tabloid" | "A3" | "A5" | "Statement";

export type PaperSize = {
  readonly name: PaperName;
  readonly width: number; // inches, portrait
  readonly height: number;
  readonly excelCode: number; // as workbooks name the paper
  readonly pdfName?: string; // absent when PDF output has no name for it
  readonly widthTwips: number; // 1/1440 inch
  readonly heightTwips: number;
};

const inch = 25.4; // millimetres

export const paperSizes: readonly PaperSize[] = [
  paper("Letter", 8.5, 11, 1, "Letter"),
  paper("A4", 210 / inch, 297 / inch, 9, "A4"),
  paper("Legal", 8.5, 14, 5, "Legal"),
  paper("Tabloid", 11, 17, 3, "Tabloid"),
  paper("A3", 297 / inch, 420 / inch, 8, "A3"),
  paper("A5", 148 / inch, 210 / inch, 11, "A5"),
  paper("Statement", 5.5, 8.5, 6),
];

function paper(
  name: PaperName,
  width: number,
  height: number,
  excelCode: number,
  pdfName?: string,
): PaperSize {
  const widthTwips = Math.round(width * 1440);
  const heightTwips = Math.round(height * 1440);
  return Object.freeze({ name, width, height, excelCode, pdfName, widthTwips, heightTwips });
}

export function findPaper(name: unknown): PaperSize | undefined {
  return paperSizes.find((paper) => paper.name === name);
}

export function paperForExcel(code: unknown): PaperSize | undefined {
  return paperSizes.find((paper) => paper.excelCode === code);
}

/** Programs round paper sizes differently, so a few twips more or less still match. */
export function paperForTwips(width: number, height: number): PaperSize | undefined {
  return paperSizes.find(
    (paper) => Math.abs(paper.widthTwips - width) < 8 && Math.abs(paper.heightTwips - height) < 8,
  );
}

function knownPaper(name: unknown): PaperSize {
  const paper = findPaper(name);
  if (!paper) throw new Error("Choose a supported paper size.");
  return paper;
}

/** In inches, as the page lies. */
export function paperSize(name: unknown = "Letter", landscape = false) {
  const { width, height } = knownPaper(name);
  return landscape ? { width: height, height: width } : { width, height };
}

/** For PDF output: a name it knows, or inches. */
export function pdfPaperSize(name: unknown): string | { width: number; height: number } {
  const { pdfName, width, height } = knownPaper(name);
  return pdfName ?? { width, height };
}

/** The value of CSS `size`, as in "8.5in 11in". */
export function cssPaperSize(name?: unknown, landscape?: boolean): string {
  const { width, height } = paperSize(name, landscape);
  return `${Number(width.toPrecision(12))}in ${Number(height.toPrecision(12))}in`;
}
