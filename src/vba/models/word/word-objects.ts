// The Office objects of a document.

import type { RichDocument } from "../../../documents/model/rich-document";
import type { VbaHostOptions } from "../../host";
import type { FileObjects } from "../object-kinds";
import { OfficeRun } from "../office-run";

export function wordObjects(
  model: RichDocument,
  { tick = () => {}, activeSheet = 0, activeCell = "A1", wordSelection }: VbaHostOptions,
): FileObjects {
  return {
    run: new OfficeRun("document", tick),
    kinds: new Map(),
    root: () => undefined,
    applicationRoots: [],
    moduleObject: () => undefined,
    result: () => ({ model, activeSheet, activeCell, wordSelection }),
  };
}
