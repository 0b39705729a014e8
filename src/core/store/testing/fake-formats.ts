// Documents and workbooks as small as a test can read them. A package is one JSON
// record: its text, what only a foreign program understands (`extras`), its macros
// and whether it is Strict or a template.

import type { DocumentModel, ModelReadResult } from "../../model/document-model";
import type { OfficeKind } from "../../office/office-files";
import type { KindFormat, StoreFormats } from "../contract";

export type FakePackage = {
  kind: OfficeKind;
  text: string;
  /** Only foreign packages have them. Saving over such a package keeps them. */
  extras?: string;
  /**
   * A package with macros, or one that is strict or a template, is refused by read() below, so it
   * has to pass through the matching function of packages first.
   */
  macros?: string;
  strict?: boolean;
  template?: boolean;
  readOnly?: boolean;
};

export const fakePackage = (content: FakePackage) => Buffer.from(JSON.stringify(content));
export const unpacked = (bytes: Uint8Array) =>
  JSON.parse(Buffer.from(bytes).toString()) as FakePackage;

/**
 * The words sit in the title of a document or in the name of the only sheet of a workbook, where
 * textOf finds them again.
 */
export function fakeModel(kind: OfficeKind, text: string): DocumentModel {
  return kind === "document"
    ? { kind, doc: { type: "doc" }, title: text }
    : { kind, sheets: [{ name: text }] };
}

/**
 * Expects a title or at least one sheet. A workbook without sheets throws here.
 */
export function textOf(model: DocumentModel): string {
  if (model.kind === "text") return model.text;
  return model.kind === "document" ? model.title! : model.sheets[0]!.name;
}

function fakeKind<Model extends DocumentModel>(
  kind: Model["kind"] & OfficeKind,
  renewsSource: boolean,
): KindFormat<Model> {
  const model = (text: string) => fakeModel(kind, text) as Model;
  return {
    renewsSource,
    blank: () => model(""),
    // The word "wrong" anywhere in a text lets a test provoke a refused model.
    check(model) {
      if (textOf(model).includes("wrong")) throw new Error("This text is wrong.");
      return model;
    },
    // A source that starts with "locked" accepts only an edit with the same text.
    checkEdit(source, edited) {
      if (textOf(source).startsWith("locked") && textOf(edited) !== textOf(source))
        throw new Error("This text is locked.");
    },
    isUnchanged: (source, edited) => textOf(source) === textOf(edited),
    read(archive): ModelReadResult<Model> {
      const { text, extras, readOnly, macros, strict, template } = unpacked(archive);
      if (macros || strict || template) throw new Error("Only ordinary packages can be read.");
      // Extras alone give an editable model whose archive must be preserved. With readOnly as
      // well, both flags are false and a reason is added.
      return {
        model: model(text),
        editable: !readOnly,
        preserveArchive: extras !== undefined && !readOnly,
        ...(readOnly && { reason: "Too special." }),
      };
    },
    // The edited text is spread last and wins. A source with text "old" and extras "charts",
    // edited to "new", keeps "charts" and says "new". Without a source, only kind and text are
    // written.
    write: async (edited, source) =>
      fakePackage({
        ...(source ? unpacked(source.archive) : { kind }),
        text: textOf(edited),
      } as FakePackage),
  };
}

const converted = (text: string) => ({ editable: true, reason: `Converted from ${text}.` });

export const fakeFormats: StoreFormats = {
  document: fakeKind("document", true),
  workbook: fakeKind("workbook", false),
  packages: {
    readAside: async () => new Map(),
    normalizeMacroOffice(bytes, extension) {
      // Macros and the template flag are both taken out, which makes the rest readable; the flag
      // is reported separately.
      const { macros, template, ...rest } = unpacked(bytes);
      if (!macros) throw new Error("There are no macros.");
      return {
        bytes: fakePackage(rest),
        files: new Map(),
        kind: rest.kind,
        template: template === true,
        extension: extension.startsWith("do") ? ".docm" : ".xlsm",
        macrosRetained: true,
        macrosExecuted: false,
      };
    },
    // Everything but the macros comes from the passive package, so edits survive. The template
    // flag is set only on request and not copied from the original.
    restoreMacroOffice(passive, original, _, { asTemplate = false } = {}) {
      const { macros } = unpacked(original);
      return fakePackage({
        ...unpacked(passive),
        ...(macros && { macros }),
        ...(asTemplate && { template: true }),
      });
    },
    normalizeStrictOffice(bytes) {
      const { strict = false, ...rest } = unpacked(bytes);
      // A package that isn't strict gets its own bytes back and is not serialized anew.
      return { bytes: strict ? fakePackage(rest) : bytes, files: new Map(), strict };
    },
    officeTemplateKind(original, _, template) {
      const { template: was, ...rest } = unpacked(original);
      // As a template, a missing flag becomes true and an existing one stays. Otherwise the flag
      // is dropped.
      const bytes = fakePackage(template ? { ...rest, template: was ?? true } : rest);
      return { bytes, files: new Map() };
    },
  },
  readers: {
    readLegacyWord: (bytes) => ({
      ...converted("doc"),
      model: { kind: "document", doc: { type: "doc" }, title: String(bytes) },
    }),
    readDocumentFormat: (bytes, extension) => ({
      ...converted(extension),
      model: { kind: "document", doc: { type: "doc" }, title: String(bytes) },
    }),
    looksLikeWordXml: (bytes) => String(bytes).includes("word"),
    // Each field becomes a sheet. "a;b" gives sheets a and b with the delimiter ";", but one sheet
    // named "a;b" without a delimiter, since a comma is assumed.
    readDelimited: (bytes, delimiter) => ({
      editable: true,
      model: {
        kind: "workbook",
        sheets: String(bytes)
          .split(delimiter ?? ",")
          .map((name) => ({ name })),
      },
    }),
    readSpreadsheetFormat: async (bytes, extension) => ({
      ...converted(extension),
      model: { kind: "workbook", sheets: [{ name: String(bytes) }] },
    }),
  },
};
