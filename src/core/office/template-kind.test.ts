/*
 * Switches an in-memory Word package to a template and back, and expects packages that do not fit
 * the requested kind to be refused. The round trip feeds the bytes of the first switch into the
 * second and unpacks both results, so it tests what was really written.
 */
import { expect, test } from "vitest";
import { zezavavState } from "./strict/strict-office";
import { officeTemplateKind } from "./template-kind";
import { documentType, ownPackage, wordFiles, workbookFiles } from "./testing/own-package";
import { contentTypes, partText } from "./testing/package-of";
import { readOfficeArchive } from "./zip/read-archive";
import { writeOfficeArchive } from "./zip/write-archive";

test("an own file becomes a template and back without losing its exact model", () => {
  const own = ownPackage(wordFiles(), "document");
  const template = officeTemplateKind(own, "document", true).bytes;
  const files = readOfficeArchive(template);
  expect(partText(files, "[Content_Types].xml")).toContain("wordprocessingml.template.main+xml");
  // `ownPackage` puts a digest of the files into the state, so finding the state again shows that
  // it still fits the package after its content type changed.
  expect(zezavavState(files, "document")).toBeDefined();
  const back = readOfficeArchive(officeTemplateKind(template, "document", false).bytes);
  expect(partText(back, "[Content_Types].xml")).toContain(documentType);
  expect(zezavavState(back, "document")).toBeDefined();
});

test.each([
  ["another kind", workbookFiles([])],
  [
    "two main parts",
    wordFiles("", {
      "[Content_Types].xml": contentTypes(
        { "word/document.xml": documentType },
        `<Override PartName="word/document.xml" ContentType="${documentType}"/>`,
      ),
    }),
  ],
])("refuses a package of %s", (_, files) => {
  expect(() => officeTemplateKind(writeOfficeArchive(files), "document", true)).toThrow();
});
