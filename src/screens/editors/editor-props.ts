// What the window gives to the editor of an open file. An editor stays in the
// page while its file is open and is hidden while another one shows. The window
// owns drafts, saves and questions: an editor only reports each new model. In full
// screen the window hides what has the class "ribbon-tabs", "ribbon" or "status-bar".

import type { DelimitedOptions, PrintOptions } from "../../core/bridge/commands";
import type {
  DocumentContent,
  DocumentModel,
  WorkbookContent,
} from "../../core/model/document-model";
import type { DocumentView } from "../../core/model/document-session";
import type { Report } from "../look/window-notice";

export type PrintMode = "preview" | "print" | "pdf";

export type EditorProps<Model extends DocumentModel> = {
  /** The latest record of the file. Its model is the one last given to `onChange`. */
  session: DocumentView<Model>;
  /** Takes the whole model after a change. It must be a new record. */
  onChange: (model: Model) => void;
  /**
   * Tells of input that no model holds yet, such as half a comment, whenever it changes. The
   * function gives the model as if it had been entered: that is what the recovery draft
   * holds meanwhile. Null when there is none any more.
   */
  onUnfinished: (withInput: (() => Model) | null) => void;
  /** `saveAs` asks for a new place. */
  onSave: (saveAs?: boolean) => void;
  /** Brings every edit to the main process, and gives the model that it has then. */
  handOver: () => Promise<DocumentModel>;
  onOpen: () => void;
  /** Shows a file that the main process has opened. */
  onProjectCopy: (view: DocumentView | null) => void;
  onPrint: (mode: PrintMode, options?: PrintOptions) => void;
  onFullScreen: () => void;
  /** Shows a message in the window's notice line; an empty one takes back what this editor told. */
  report: Report;
};

export type DocumentEditorProps = EditorProps<DocumentContent> & {
  onNew: () => void;
  /** `format` is a key of the document exports. */
  onExport: (format: string) => void;
  fullScreen: boolean;
};

/** Hands over input that no model holds yet, such as a cell being edited. */
export type Flush = () => Promise<void>;

export type SpreadsheetEditorProps = EditorProps<WorkbookContent> & {
  /** `format` is "csv", "tsv", "txt" or a key of the workbook exports. */
  onExport: (format: string, options: DelimitedOptions) => void;
  /** Awaited before each request about the file. Null removes it. */
  registerFlush: (flush: Flush | null) => void;
};
