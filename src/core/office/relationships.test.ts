/*
 * Pins how a relationship target is turned into a part name, which targets are refused, and how a
 * relationships part is looked up and read into a map.
 */
import { expect, test } from "vitest";
import { officeRelationships, relationshipTarget } from "./relationships";
import { packageOf, relationships } from "./testing/package-of";

test.each([
  ["word/document.xml", "media/image1.png", "word/media/image1.png"],
  ["word/document.xml", "../customXml/./item1.xml", "customXml/item1.xml"],
  ["xl/workbook.xml", "/xl/styles.xml", "xl/styles.xml"],
  ["", "word/document.xml", "word/document.xml"],
])("from %j, %s is %s", (part, target, expected) => {
  expect(relationshipTarget(part, target)).toBe(expected);
});

// Absolute targets are not normalized: "//x" loses one slash and still starts with "/", and
// "/a/../x" keeps its "/../", so both are refused.
test.each([
  ["", "Invalid Office relationship."],
  ["a.xml#top", "Invalid Office relationship."],
  ["a\\b", "Invalid Office relationship."],
  ["../../x.xml", "escapes its archive."],
  ["//x", "escapes its archive."],
  ["/a/../x", "escapes its archive."],
])("refuses the target %j", (target, sentence) => {
  expect(() => relationshipTarget("word/document.xml", target)).toThrow(sentence);
});

test("relationships come by their Id, the last one of an Id counts", () => {
  const list = relationships({ a: ["image", "1.png"], b: ["image", "2.png"] });
  // An object cannot hold one key twice, so the duplicate Id is made in the text by renaming "b"
  // to "a".
  const files = packageOf({ "word/_rels/document.xml.rels": list.replace('"b"', '"a"') });
  const found = officeRelationships(files, "word/document.xml");
  expect([...found.keys()]).toEqual(["a"]);
  expect(found.get("a")).toMatchObject({ external: false, target: "2.png" });
  expect(officeRelationships(files, "word/styles.xml").size).toBe(0);
});
