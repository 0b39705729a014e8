import { expect, test } from "vitest";
import type { OfficeFiles } from "../../core/office/office-files";
import { officeRelationships } from "../../core/office/relationships";
import { documentStatePart, findState } from "../../core/office/state-part";
import { wordFiles } from "../../core/office/testing/own-package";
import { contentTypes, partText, relationships } from "../../core/office/testing/package-of";
import { documentOf, paragraph } from "../testing/documents";
import { packDocument } from "./document-state";
import { readRichDocument } from "./read-document";
import { freshParts } from "./write-document";
import { preserveWordArchive } from "./preserve-archive";

const model = documentOf(paragraph("edited"));
const save = (original: OfficeFiles) =>
  preserveWordArchive(original, freshParts(model, new Date(0)), model);

const core = "metadata/core-properties";

/** With properties under unusual names, data of another program, a picture and a leftover. */
const original = wordFiles("<w:p/>", {
  "[Content_Types].xml": contentTypes(
    { "docProps/core0.xml": "properties", "word/media/old.bin": "old", "data/a.xml": "own" },
    `<Default Extension="PNG" ContentType="image/png"/><Default Extension="emf" ContentType="image/emf"/>`,
  ),
  "_rels/.rels": relationships({
    rId1: ["officeDocument", "word/document.xml"],
    rId2: [core, "/docProps/core0.xml"],
    rId3: ["thumbnail", "docProps/thumbnail.emf"],
    rId4: ["custom", "word/gone.xml"],
  }),
  "docProps/core0.xml": "theirs",
  "docProps/thumbnail.emf": "picture",
  "word/media/old.bin": "old",
  "word/_rels/document.xml.rels": relationships({
    rId1: ["customXml", "../customXml/item1.xml"],
    rId2: ["customXml", "../customXml/gone.xml"],
  }),
  "customXml/item1.xml": "<data/>",
  "customXml/_rels/item1.xml.rels": relationships({ rId1: ["props", "itemProps1.xml"] }),
  "data/a.xml": "<a/>",
});

test("whatever stands outside Word's own folder comes along", () => {
  const saved = save(original);
  for (const part of ["docProps/core0.xml", "docProps/thumbnail.emf", "data/a.xml"])
    expect(partText(saved, part)).toBe(partText(original, part));
  expect(saved.has("word/media/old.bin")).toBe(false);
  expect(saved.has("docProps/core.xml")).toBe(false);

  const types = partText(saved, "[Content_Types].xml");
  expect(types).toContain(`PartName="/data/a.xml" ContentType="own"`);
  expect(types).toContain(`Extension="emf"`);
  expect(types).not.toMatch(/"PNG"|old\.bin/);

  const targets = [...officeRelationships(saved, "").values()].map(({ target }) => target);
  expect(targets).toEqual(["word/document.xml", "/docProps/core0.xml", "docProps/thumbnail.emf"]);
  expect(partText(saved, "word/_rels/document.xml.rels")).toContain(
    `Id="rIdPreservedCustomXml" Type="http://schemas.openxmlformats.org/officeDocument/2006/relationships/customXml" Target="../customXml/item1.xml"`,
  );
});

test("the third save keeps what the first one kept", () => {
  const first = save(original);
  const third = save(save(first));
  expect([...third.keys()].sort()).toEqual([...first.keys()].sort());
  for (const part of ["", "word/document.xml"])
    expect([...officeRelationships(third, part).values()]).toEqual([
      ...officeRelationships(first, part).values(),
    ]);
  expect(findState(third, documentStatePart)?.value.preserveArchive).toBe(true);
});

test("the saved file opens as it was saved", () => {
  const result = readRichDocument(packDocument(save(original)));
  expect(result).toMatchObject({ model, editable: true, preserveArchive: true });
});
