// What the document store is given from outside. The store knows how files are
// opened, drafted, saved and kept; what stands inside a document or a workbook,
// and how it becomes bytes, is told to it here. Plain text it knows itself.

import type {
  DocumentContent,
  DocumentModel,
  ModelReadResult,
  WorkbookContent,
} from "../model/document-model";
import type { SourcePackage } from "../model/document-session";
import type { ReadAhead } from "../model/first-look";
import type { PassiveOfficeCopy } from "../office/macros/macro-office";
import type { OfficeFiles, OfficeKind, OfficePackage } from "../office/office-files";

/**
 * One kind of model with its own package format, DOCX or XLSX. These are methods
 * so that a kind may ask for its own refined record: the store hands each kind
 * only models of that kind.
 */
export type KindFormat<Model extends DocumentModel = DocumentModel> = {
  /** The content of a new file. */
  blank(): Model;
  /** Gives back the model itself, or throws a sentence for the user. */
  check(model: Model): Model;
  /** The same for a draft that was valid once. What its formulas cost may depend on the day. */
  checkDraft?(model: Model): Model;
  /** The same in steps, between which the process answers others. `check` is then short. */
  checkInSteps?(model: Model): Promise<unknown>;
  /**
   * Throws where an edit changes what a save into the source package can't write. A recovered
   * draft is checked without the package: it opens, whatever a save will say.
   */
  checkEdit?(source: Model, edited: Model, archive?: Uint8Array): void;
  /** Throws where an edit adds more than a package has room for. */
  checkGrowth?(before: Model, after: Model): void;
  /** Whether a user would see no difference: then a save gives the source package back as it was. */
  isUnchanged(source: Model, edited: Model): boolean;
  /** Reads the kind's own package format. Checks the model that it gives. */
  read(archive: Uint8Array, files?: OfficeFiles): ModelReadResult<Model>;
  /**
   * The same in steps, between which the process answers others. Nearly always it gives the very
   * model that `ahead` was given.
   */
  readInSteps?(opened: OfficePackage, ahead?: ReadAhead<Model>): Promise<ModelReadResult<Model>>;
  /** Writes a new package, or patches the source package where there is one. */
  write(model: Model, source?: SourcePackage<Model>): Uint8Array | Promise<Uint8Array>;
  /**
   * Whether the saved package and model are the source of the next save. Where
   * this is false, every save patches the package that was opened.
   */
  renewsSource: boolean;
};

/**
 * What the store does to whole Office packages before it reads and after it writes them. Parts
 * that are unpacked already come as `files`, and become those of the package that is given back.
 */
export type OfficePackages = {
  /** The parts of a package. Others are answered while large ones are unpacked. */
  readAside(bytes: Uint8Array): Promise<OfficeFiles>;
  /** Takes the macro parts out. `extension` without its dot. */
  normalizeMacroOffice(bytes: Uint8Array, extension: string): PassiveOfficeCopy;
  /** Puts the macro parts of `original` back into a package that a writer made. */
  restoreMacroOffice(
    passive: Uint8Array,
    original: Uint8Array,
    extension: string,
    options?: { asTemplate?: boolean },
  ): Uint8Array;
  /** Gives an ordinary package for a Strict one; any other comes back as it was. */
  normalizeStrictOffice(
    bytes: Uint8Array,
    kind: OfficeKind,
    files?: OfficeFiles,
  ): OfficePackage & { strict: boolean };
  /** Switches a package between a template and an ordinary file. */
  officeTemplateKind(
    bytes: Uint8Array,
    kind: OfficeKind,
    asTemplate: boolean,
    files?: OfficeFiles,
  ): OfficePackage;
};

/** Readers of the formats that open as converted copies. Extensions come without their dot. */
export type ConvertedReaders = {
  /** doc, dot */
  readLegacyWord(bytes: Uint8Array): ModelReadResult<DocumentContent>;
  /** rtf, odt, html, htm, mht, mhtml, and xml that `looksLikeWordXml` */
  readDocumentFormat(bytes: Uint8Array, extension: string): ModelReadResult<DocumentContent>;
  looksLikeWordXml(bytes: Uint8Array): boolean;
  /** csv, which tells its delimiter itself, tsv, and txt that is opened as a workbook */
  readDelimited(bytes: Uint8Array, delimiter?: "\t"): ModelReadResult<WorkbookContent>;
  /** The formats of `spreadsheetImportFormats`. Others are answered meanwhile. */
  readSpreadsheetFormat(
    bytes: Uint8Array,
    extension: string,
    ahead?: ReadAhead<WorkbookContent>,
  ): Promise<ModelReadResult<WorkbookContent>>;
};

export type StoreFormats = {
  document: KindFormat<DocumentContent>;
  workbook: KindFormat<WorkbookContent>;
  packages: OfficePackages;
  readers: ConvertedReaders;
};

/** The spreadsheet formats that open as converted copies, in the order of the open dialog. */
export const spreadsheetImportFormats = [
  "mhtml",
  "mht",
  "xls",
  "xlsb",
  "ods",
  "xml",
  "html",
  "dif",
  "slk",
  "prn",
  "dbf",
  "xlt",
] as const;
