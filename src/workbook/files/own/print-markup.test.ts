/*
 * Compares the print markup of a worksheet as exact text, once without settings and once with its
 * own. Both functions get the same settings, because the fit flag from one decides how the scale
 * and page counts from the other are used.
 */
import { expect, test } from "vitest";
import { worksheetPrintPropertiesXml, worksheetPrintXml } from "./print-markup";

test("a worksheet without settings is printed with the defaults", () => {
  expect(worksheetPrintPropertiesXml({})).toContain(`fitToPage="1"`);
  expect(worksheetPrintXml({})).toBe(
    `<printOptions headings="0" horizontalCentered="0" verticalCentered="0" gridLines="1"/>` +
      `<pageMargins left="0.45" right="0.45" top="0.55" bottom="0.55" header="0.2" footer="0.2"/>` +
      `<pageSetup paperSize="1" orientation="portrait" pageOrder="downThenOver" scale="100" fitToWidth="1" fitToHeight="0"/>` +
      `<headerFooter><oddHeader>&amp;C</oddHeader><oddFooter>&amp;C&amp;P / &amp;N</oddFooter></headerFooter>`,
  );
});

// The break before row 10 gets the id 9 and the one at column C the id 2. In the header, "R&D" has
// its sign doubled as a code first, and each of the two is then escaped for XML.
test("texts lose their codes, and breaks count from 0", () => {
  const printSetup = {
    header: "R&D",
    footer: "Confidential",
    rowBreaks: [10],
    columnBreaks: ["C"],
    scaling: { mode: "percent" as const, percent: 80 },
  };
  expect(worksheetPrintPropertiesXml({ printSetup })).toContain(`fitToPage="0"`);
  const text = worksheetPrintXml({ printSetup });
  expect(text).toContain(`<oddHeader>&amp;CR&amp;&amp;D</oddHeader>`);
  expect(text).toContain(`<oddFooter>&amp;CConfidential &amp;P / &amp;N</oddFooter>`);
  expect(text).toContain(
    `<rowBreaks count="1" manualBreakCount="1"><brk id="9" min="0" max="16383" man="1"/></rowBreaks>` +
      `<colBreaks count="1" manualBreakCount="1"><brk id="2" min="0" max="1048575" man="1"/></colBreaks>`,
  );
});
