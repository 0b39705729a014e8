// The Office objects of one run.

import type { DocumentModel } from "../../core/model/document-model";
import type { VbaHost, VbaHostOptions, VbaOfficeObject } from "../host";
import { vbaFailure } from "../runtime/values/failures";

/** So far a host that knows no Office name and gives the model back. */
export function vbaOfficeModel(model: DocumentModel, options: VbaHostOptions = {}): VbaHost {
  const unknown = (member: string) => {
    throw vbaFailure("Object required for ", member);
  };
  return {
    root: () => undefined,
    moduleObject: () => ({ tag: "office", kind: model.kind }),
    moduleRoot: () => undefined,
    read: (_target, member) => unknown(member),
    write: (_target, member) => unknown(member),
    call: () => {
      throw vbaFailure("This value is not callable.");
    },
    isObject: (value): value is VbaOfficeObject =>
      typeof value === "object" && (value as VbaOfficeObject | null)?.tag === "office",
    wordSelectionObject: () => undefined,
    adopt: () => {},
    same: (one, other) => one === other,
    arguments: () => undefined,
    scalar: (value) => value,
    enumerate: () => {
      throw vbaFailure("This object cannot be enumerated yet.");
    },
    result: () => ({
      model,
      changed: 0,
      activeSheet: options.activeSheet ?? 0,
      activeCell: options.activeCell ?? "A1",
    }),
  };
}
