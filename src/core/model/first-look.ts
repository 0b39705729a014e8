// A large workbook can be looked at while its file is still read and checked.

import type { DocumentModel } from "./document-model";
import type { DocumentView } from "./document-session";

/** Takes what is read of a large file while its checks still go on. */
export type ReadAhead<Model = DocumentModel> = {
  /** The cells of a worksheet. */
  cells(cells: object): void;
  /** All of it, sound enough to be looked at. */
  model(model: Model): void;
};

/** Shows a large file while it is still read and checked. */
export type FirstLook = {
  /** The cells of a worksheet, which the view will have. */
  cells(cells: object): void;
  view(view: DocumentView): void;
  /** The file with this id did not open after all. */
  end(id: string): void;
};
