/*
 * Checks the renaming of numbered parts on small packages built in memory. The same builder makes
 * both the numbered package and the expected one, so names, content types and links are compared
 * together as text. A second case has two style parts compete for one name.
 */
import { expect, test } from "vitest";
import { documentType, wordFiles } from "./testing/own-package";
import { contentTypes, relationships } from "./testing/package-of";
import { withUsualNames } from "./usual-names";

/** A document with a style part, a header and a link to the web. */
function files(document: string, styles: string) {
  // The style target starts with a slash because renamed links are written that way, and the texts
  // must match exactly.
  const parts = wordFiles("<w:p/>", {
    "[Content_Types].xml": contentTypes({ [`word/${document}.xml`]: documentType }),
    "_rels/.rels": relationships({ rId1: ["officeDocument", `/word/${document}.xml`] }),
    [`word/_rels/${document}.xml.rels`]: relationships({
      rId1: ["styles", `/word/${styles}.xml`],
      rId2: ["header", "header2.xml"],
      rId3: ["(", "header2.xml"], // a file may state any type
    }),
    [`word/${styles}.xml`]: "<styles/>",
    "word/header2.xml": "<header/>",
  });
  // Deleting comes before setting, or the body would be lost when the name is "document" itself.
  const body = parts.get("word/document.xml")!;
  parts.delete("word/document.xml");
  return parts.set(`word/${document}.xml`, body);
}

const texts = (parts: ReturnType<typeof files>) =>
  Object.fromEntries([...parts].map(([name, bytes]) => [name, Buffer.from(bytes).toString()]));

test("numbered parts get the names that they have in other files", () => {
  const usual = files("document", "styles");
  expect(texts(withUsualNames(files("document2", "styles2")))).toEqual(texts(usual));
  expect(withUsualNames(usual)).toBe(usual);
});

test("no part is lost where two would get the same name", () => {
  // Both could become "word/styles.xml"; the part linked first gets it.
  const twice = files("document2", "styles2").set("word/styles3.xml", Buffer.from("<other/>"));
  const links = relationships({ rId1: ["styles", "styles2.xml"], rId2: ["styles", "styles3.xml"] });
  twice.set("word/_rels/document2.xml.rels", Buffer.from(links));
  expect(texts(withUsualNames(twice))).toMatchObject({
    "word/styles.xml": "<styles/>",
    "word/styles3.xml": "<other/>",
  });
});
