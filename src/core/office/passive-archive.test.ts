/*
 * Feeds small packages to the passive check: first those that must pass, then one for each reason
 * to refuse. packageOf fills in what a case does not override.
 */
import { expect, test } from "vitest";
import { assertPassiveOfficeArchive } from "./passive-archive";
import { contentTypes, packageOf, relationships } from "./testing/package-of";

const vba = `<Default Extension="bin" ContentType="application/vnd.ms-office.vbaProject"/>`;
const active = "Active, macro-enabled, or digitally signed";

test("an active default harms nothing while no part has it", () => {
  assertPassiveOfficeArchive(packageOf({ "[Content_Types].xml": contentTypes({}, vba) }));
  // Names are compared in lower case, so this Override covers "word/x.BIN" and outranks the active
  // Default for bin.
  const overridden = contentTypes({ "Word/X.bin": "application/octet-stream" }, vba);
  assertPassiveOfficeArchive(packageOf({ "[Content_Types].xml": overridden, "word/x.BIN": "" }));
});

const withTypes = (types: string, parts = {}) =>
  packageOf({ "[Content_Types].xml": types, ...parts });

// An active Override is refused even when its part is missing, whereas an active Default needs a
// part that uses it. "XML" repeats the xml Default already declared, since extensions ignore case.
// The folder entry "xl/activeX/" is refused by its name alone.
test.each<[string, ReturnType<typeof packageOf>]>([
  ["Office content types are missing.", new Map()],
  ["Invalid Office content types.", withTypes("<Types/>")],
  ["Invalid Office content type.", withTypes(contentTypes({ a: "" }))],
  ["Invalid Office content-type element.", withTypes(contentTypes({}, `<X ContentType="a"/>`))],
  ["content-type override.", withTypes(contentTypes({ "word/a": "x", "Word/A": "x" }))],
  [
    "content-type default.",
    withTypes(contentTypes({}, `<Default Extension="XML" ContentType="x"/>`)),
  ],
  [active, withTypes(contentTypes({ missing: "application/vnd.ms-word.document.macroEnabled" }))],
  [active, withTypes(contentTypes({}, vba), { "word/x.bin": "" })],
  [active, packageOf({ "word/embeddings/book.xlsx": "" })],
  [active, packageOf({ "xl/activeX/": "" })],
  [
    "active content or an attached template",
    packageOf({ "word/_rels/settings.xml.rels": relationships({ a: ["attachedTemplate", "x"] }) }),
  ],
])("refuses: %s", (sentence, files) => {
  expect(() => assertPassiveOfficeArchive(files)).toThrow(sentence);
});
