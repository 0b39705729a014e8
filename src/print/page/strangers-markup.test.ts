// Models come from strangers' files, so any field may hold anything.

import { expect, test } from "vitest";
import type { DocumentModel } from "../../core/model/document-model";
import { everything } from "../../documents/testing/documents";
import type { CellFormat } from "../../workbook/model/workbook-model";
import { sampleWorkbook } from "../../workbook/testing/sample-workbook";
import { createPrintDocument } from "./create-print-document";

type Place = (string | number)[];

function* placesIn(value: unknown, place: Place = []): Generator<Place> {
  if (place.length > 0) yield place;
  if (typeof value !== "object" || value === null) return;
  for (const [name, inner] of Object.entries(value)) yield* placesIn(inner, [...place, name]);
}

function withValueAt(model: object, place: Place, value: unknown) {
  const copy = structuredClone(model);
  const holder = place.slice(0, -1).reduce((at, name) => at[name as never], copy);
  holder[place.at(-1) as never] = value as never;
  return copy as DocumentModel;
}

/** What stands in a page's styles outside of quotes. */
function plainStyles(html: string): string {
  const styles = html.match(/(?<=style=")[^"]*|<style>.*?<\/style>/gs) ?? [];
  return styles.join("\n").replace(/&quot;.*?&quot;|"(?:[^"\\]|\\.)*"/gs, "");
}

/** Fields that only rules may give. */
const unchecked = {
  icon: { set: "3Arrows", index: 0 },
  dataBar: { color: "#285d9a", start: 0, end: 50 },
} as CellFormat;

test.each([
  ["document", everything, {}],
  ["worksheet", withFormat(unchecked), {}],
  ["worksheet with rules", sampleWorkbook(), { sheetIndex: 1 }],
  ["worksheet with charts", sampleWorkbook(), { sheetIndex: 2 }],
])("no field puts markup or styles into a printed %s", (_, model, options) => {
  let printed = 0;
  for (const place of placesIn(model))
    for (const value of [`"'><x-bad>`, "red;x-bad:1}"]) {
      let html: string;
      try {
        ({ html } = createPrintDocument(withValueAt(model, place, value), options));
      } catch {
        continue; // most fields refuse it
      }
      printed += 1;
      expect(html, place.join()).not.toContain("<x-bad");
      expect(plainStyles(html), place.join()).not.toContain("x-bad");
    }
  expect(printed).toBeGreaterThan(10);
});

function withFormat(format: CellFormat) {
  const model = sampleWorkbook();
  const { cells } = model.sheets[0]!;
  delete cells.XFD1048576; // too far away for paper
  cells.B2!.format = format;
  model.sheets[0]!.printSetup = {};
  return model;
}
