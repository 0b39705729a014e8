// A plain text has no Office objects but the Application.

import type { TextModel } from "../../core/model/document-model";
import type { VbaHostOptions } from "../host";
import type { FileObjects } from "./object-kinds";
import { OfficeRun } from "./office-run";

export function textObjects(
  model: TextModel,
  { tick = () => {}, activeSheet = 0, activeCell = "A1" }: VbaHostOptions,
): FileObjects {
  return {
    run: new OfficeRun("text", tick),
    kinds: new Map(),
    root: () => undefined,
    applicationRoots: [],
    moduleObject: () => undefined,
    result: () => ({ model, activeSheet, activeCell }),
  };
}
