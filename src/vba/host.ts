// What the macro runtime and the Office objects know of each other. The runtime runs
// code; the object model of a run, its host, is the code's only way to the open file.
// Member names arrive in lower case.

import type { DocumentModel } from "../core/model/document-model";
import type { VbaValue } from "./runtime/values/vba-value";

// --- Projects -------------------------------------------------------------------

export type VbaModuleType = "standard" | "class" | "document" | "form";

export type VbaSourceModule = {
  readonly name: string;
  readonly type: VbaModuleType;
  readonly source?: string;
};

/** The object of the file that a document module belongs to. */
export type VbaHostBinding =
  | { readonly kind: "workbook" }
  | { readonly kind: "document" }
  | { readonly kind: "sheet"; readonly sheetName: string }; // as stored in the file

export type VbaProject = {
  readonly modules: readonly VbaSourceModule[];
  readonly compilerConstants?: Readonly<Record<string, number>> | undefined;
  /** By module name. Without them, ThisWorkbook and ThisDocument are bound by name. */
  readonly hostBindings?: Readonly<Record<string, VbaHostBinding>> | undefined;
};

// --- Office objects -------------------------------------------------------------

/**
 * An object of the file, such as a range. It holds places in the model and no content,
 * so it stays usable after any edit. The object models know the fields of each kind.
 */
export type VbaOfficeObject = { readonly tag: "office"; readonly kind: string };

/** Zero-based; the last row and column belong to it. */
export type VbaCellArea = { row: number; col: number; lastRow: number; lastCol: number };

/** Positions in the text of the document. */
type VbaWordSelection = { start: number; end: number; typingMarks?: readonly unknown[] };

/** What the editor tells about the moment in which a macro starts. */
export type VbaRunContext = {
  readonly activeSheet?: number; // zero-based
  readonly activeCell?: string; // as A1
  readonly selection?: VbaCellArea; // on the active sheet
  readonly wordSelection?: VbaWordSelection;
  readonly locale?: string;
  /** The sheet names stored in the file, with the names these sheets have by now. */
  readonly hostSheetAliases?: Readonly<Record<string, string>>;
};

export type VbaHostOptions = VbaRunContext & {
  /** The Selection object of the session's run before. */
  readonly persistentSelection?: VbaOfficeObject | undefined;
  /** Kept for the Names collection from run to run. */
  readonly nameMetadataCache?: Map<unknown, unknown>;
  /** Charges one unit of the run's budget, and fails when it is used up. */
  readonly tick?: () => void;
};

export type VbaHostResult = {
  model: DocumentModel;
  changed: number; // edits
  activeSheet: number;
  activeCell: string;
  wordSelection?: VbaWordSelection | undefined; // documents only
};

export interface VbaHost {
  /** What a global name stands for, such as ActiveSheet; nothing for any other name. */
  root(name: string): VbaOfficeObject | undefined;
  moduleObject(binding: VbaHostBinding): VbaOfficeObject;
  /** What a bare name means inside the module of this object; nothing when it is no member. */
  moduleRoot(target: VbaOfficeObject, name: string): VbaValue;
  read(target: VbaValue, member: string): VbaValue;
  write(target: VbaValue, member: string, value: VbaValue): void;
  /** Omitted arguments are absent from the list. */
  call(target: VbaValue, args: readonly VbaValue[]): VbaValue;
  wordSelectionObject(): VbaOfficeObject | undefined;
  /** Takes in an object that the macro kept from an earlier run. */
  adopt(object: VbaOfficeObject): void;
  /** The answer of Is. */
  same(one: VbaOfficeObject, other: VbaOfficeObject): boolean;
  /** The names of a callee's arguments, in order; nothing when it takes none by name. */
  arguments(callee: VbaValue): readonly string[] | undefined;
  /** The default value of an Office object; any other value as it is. */
  scalar(value: VbaValue): VbaValue;
  /** The items of a For Each. */
  enumerate(value: VbaValue): readonly VbaValue[];
  result(): VbaHostResult;
}

/** The given model stays as it is. The result shares what the macro left alone. */
export type VbaOfficeModel = (model: DocumentModel, options: VbaHostOptions) => VbaHost;

// --- Runs -----------------------------------------------------------------------

export type VbaMessage = { readonly text: string; readonly title: string };

export type VbaRunResult = VbaHostResult & {
  steps: number; // units of the budget
  messages: readonly VbaMessage[];
  sourceOnly: true;
  compiledCodeExecuted: false;
  automaticEventsExecuted: false;
  explicitClassInitializersExecuted: number;
  explicitClassTerminatorsExecuted: number;
};

export type VbaSession = {
  /** Runs `Module.Procedure` on a copy of the model. A run that fails closes the session. */
  run(entry: string, model: DocumentModel, options?: { context?: VbaRunContext }): VbaRunResult;
  close(): void;
};
