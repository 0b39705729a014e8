/*
 * Runs makeRoomForProperties on pairs of packages from one builder, which differ only in the
 * target of their core-properties relationship.
 */
import { expect, test } from "vitest";
import { makeRoomForProperties } from "./property-records";
import { contentTypes, packageOf, partText, relationships } from "./testing/package-of";

const withCore = (target: string) =>
  packageOf({
    "[Content_Types].xml": contentTypes({ "docProps/core.xml": "core", "docProps/app.xml": "app" }),
    "_rels/.rels": relationships({
      rId1: ["metadata/core-properties", target],
      rId2: ["officeDocument", "word/document.xml"],
    }),
    "docProps/core.xml": "",
    "docProps/app.xml": "",
  });

test("only the original's record of properties remains, under whatever name", () => {
  const fresh = withCore("docProps/core.xml");
  // The original keeps its core record in app.xml. The fresh core.xml still goes, because records
  // are matched by relationship type; the fresh app.xml stays, since no removed relationship
  // points to it.
  makeRoomForProperties(fresh, withCore("/docProps/app.xml"));
  expect([...fresh.keys()]).toEqual(["[Content_Types].xml", "_rels/.rels", "docProps/app.xml"]);
  expect(partText(fresh, "_rels/.rels")).not.toContain("core");
  expect(partText(fresh, "[Content_Types].xml")).not.toContain("core");
});

test("a record that the original names but lacks is no reason to lose ours", () => {
  const fresh = withCore("docProps/core.xml");
  // The target is not among the original's parts, so nothing is carried over and the fresh package
  // is left before any write.
  makeRoomForProperties(fresh, withCore("docProps/missing.xml"));
  expect(fresh).toEqual(withCore("docProps/core.xml"));
});
