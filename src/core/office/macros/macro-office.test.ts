/*
 * Takes the macros out of a hand-built DOCM, puts them back into a package of our own, and checks
 * both directions. foreignMacroFile supplies the source and edited plays the package written from
 * the edited model. restoreMacroOffice writes the stamp, and a later normalizeMacroOffice rebinds
 * the model's digest only if that stamp is found, so zezavavState shows here whether the stamp
 * held. The table at the end holds the refusals.
 */
import { expect, test } from "vitest";
import type { OfficeFiles } from "../office-files";
import { zezavavState } from "../strict/strict-office";
import { ownPackage, wordFiles } from "../testing/own-package";
import { contentTypes, partText, relationships } from "../testing/package-of";
import { readOfficeArchive } from "../zip/read-archive";
import { writeOfficeArchive } from "../zip/write-archive";
import { macroFormats } from "./macro-formats";
import { normalizeMacroOffice, restoreMacroOffice } from "./macro-office";
import { macroProjectBytes, replaceMacroProjectBytes } from "./macro-project";

/**
 * The project is recognised after lower-casing its content type, so the capital P here does not
 * matter.
 */
const vba = "application/vnd.ms-office.vbaProject";

/** A file as another program writes it: the project has its type by its extension only. */
function foreignMacroFile(change: (files: OfficeFiles) => void = () => undefined): Uint8Array {
  const files = wordFiles("<w:p/>", {
    "[Content_Types].xml": contentTypes(
      {
        "word/document.xml": macroFormats.docm.macroType,
        "word/hidden.xml": "application/vnd.ms-word.vbaData+xml",
      },
      `<Default Extension="bin" ContentType="${vba}"/>`,
    ),
    "word/_rels/document.xml.rels": relationships({
      rId1: ["image", "a.png"],
      rId2: ["vbaProject", "vbaProject.bin"],
    }),
    "word/vbaProject.bin": "the project",
    "word/_rels/vbaProject.bin.rels": relationships({ rId1: ["wordVbaData", "hidden.xml"] }),
    "word/hidden.xml": "<data/>",
  });
  // Runs before the archive is written, so a case can add or replace parts and still get a
  // well-formed file.
  change(files);
  return writeOfficeArchive(files);
}

/**
 * The project's own relationships part counts as a macro part too. It is carried over whole
 * instead of being merged, and gets no Override because its name ends in ".rels".
 */
const macroParts = ["word/vbaProject.bin", "word/hidden.xml", "word/_rels/vbaProject.bin.rels"];

/** A document of our own whose relationships already use the ids of the macros. */
const edited = (kind: "document" = "document") =>
  ownPackage(
    wordFiles("<w:p><w:r/></w:p>", {
      "word/_rels/document.xml.rels": relationships({ rId2: ["styles", "styles.xml"] }),
    }),
    kind,
  );

test("macros leave a file that opens, and return byte for byte", () => {
  const source = foreignMacroFile();
  const copy = normalizeMacroOffice(source, "docm");
  // The extension is the one to save under later; the bytes of the copy are already those of a
  // passive document.
  expect(copy).toMatchObject({ kind: "document", template: false, extension: ".docm" });
  const passive = readOfficeArchive(copy.bytes);
  for (const part of macroParts) expect(passive.has(part)).toBe(false);
  expect(partText(passive, "word/_rels/document.xml.rels")).not.toContain("vbaProject");
  // Covers three entries at once: the bin Default, the Override of hidden.xml and the main part,
  // whose type must have become the passive one.
  expect(partText(passive, "[Content_Types].xml")).not.toMatch(/vba|macro/i);

  const saved = readOfficeArchive(restoreMacroOffice(edited(), source, "docm"), {
    allowMacros: true,
  });
  const original = readOfficeArchive(source, { allowMacros: true });
  for (const part of macroParts) expect(partText(saved, part)).toBe(partText(original, part));
  // The source typed the project through its extension. An explicit Override makes the saved
  // package independent of a Default for bin.
  expect(partText(saved, "[Content_Types].xml")).toContain(
    `<Override PartName="/word/vbaProject.bin" ContentType="${vba}"/>`,
  );
  // In the edited package rId2 already leads to the styles, and the project had rId2 in the
  // source. The copied relationship must take another id, or two entries would share one.
  expect(partText(saved, "word/_rels/document.xml.rels")).toContain(`Id="rId2x"`);
});

test("the exact model returns until another program changes the file", () => {
  // Saved as a template, the main part gets the DOTM type, so the file must be read back as "dotm"
  // although its macros came from a DOCM.
  const saved = restoreMacroOffice(edited(), foreignMacroFile(), "docm", { asTemplate: true });
  const copy = normalizeMacroOffice(saved, "dotm");
  expect(copy.template).toBe(true);
  expect(zezavavState(readOfficeArchive(copy.bytes), "document")).toBeDefined();

  const files = readOfficeArchive(saved, { allowMacros: true });
  // A change outside the macro parts is enough: the stamp's digest no longer fits, nothing is
  // rebound, and the model is not accepted for the passive copy.
  files.set("word/styles.xml", Buffer.from("<a/>"));
  const changed = normalizeMacroOffice(writeOfficeArchive(files), "dotm");
  expect(zezavavState(readOfficeArchive(changed.bytes), "document")).toBeUndefined();
});

test("a project is replaced in its own package, which stays proved", () => {
  const saved = restoreMacroOffice(edited(), foreignMacroFile(), "docm");
  expect(Buffer.from(macroProjectBytes(saved, "docm")).toString()).toBe("the project");
  // The stamp is looked up before the project is swapped and rebound afterwards. In the other
  // order the old digest would no longer fit, and the model would be lost on the next opening.
  const replaced = replaceMacroProjectBytes(saved, "docm", Buffer.from("new"));
  expect(Buffer.from(macroProjectBytes(replaced, "docm")).toString()).toBe("new");
  const copy = normalizeMacroOffice(replaced, "docm");
  expect(zezavavState(readOfficeArchive(copy.bytes), "document")).toBeDefined();
});

/**
 * Returns a change for foreignMacroFile. The target "x" is resolved from the word folder, where
 * there is no such part.
 */
const withRelation = (type: string, target: string) => (files: OfficeFiles) => {
  files.set("word/_rels/settings.xml.rels", Buffer.from(relationships({ a: [type, target] })));
};

// The size limit is 10 × 1024 × 1024 = 10485760 bytes, so the first row is one byte over; its
// zeros are no archive, yet the size is what gets reported. As "dotm" the main part exists with
// the wrong type, while as "xlsm" it is not there at all. An empty part with "signature" in its
// name is enough to block a replacement.
test.each<[string, () => unknown]>([
  [
    "Choose an Office file up to 10 MiB.",
    () => normalizeMacroOffice(new Uint8Array(10485761), "docm"),
  ],
  [
    "Choose a DOCM, DOTM, XLSM or XLTM file.",
    () => normalizeMacroOffice(foreignMacroFile(), "docx"),
  ],
  [
    "does not match its macro-enabled format",
    () => normalizeMacroOffice(foreignMacroFile(), "dotm"),
  ],
  ["Office content is missing.", () => normalizeMacroOffice(foreignMacroFile(), "xlsm")],
  [
    "Embedded controls and attached templates",
    () => normalizeMacroOffice(foreignMacroFile(withRelation("attachedTemplate", "x")), "docm"),
  ],
  [
    "A macro part is missing.",
    () => normalizeMacroOffice(foreignMacroFile(withRelation("vbaProject", "x")), "docm"),
  ],
  [
    "conflicts with generated content",
    () =>
      restoreMacroOffice(
        writeOfficeArchive(wordFiles("", { "word/hidden.xml": "" })),
        foreignMacroFile(),
        "docm",
      ),
  ],
  [
    "Signed VBA projects remain unchanged.",
    () =>
      replaceMacroProjectBytes(
        foreignMacroFile((files) => files.set("word/signature.xml", Buffer.alloc(0))),
        "docm",
        Buffer.alloc(1),
      ),
  ],
])("refuses: %s", (sentence, run) => {
  // A string given to toThrow needs to be only a part of the message, so the rows may quote
  // fragments.
  expect(run).toThrow(sentence);
});
