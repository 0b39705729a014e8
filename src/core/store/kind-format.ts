import type { OfficeKind } from "../office/office-files";
import type { KindFormat, StoreFormats } from "./contract";

/** What the store was given for a kind, as one that takes any model: it gets only its own. */
export function kindFormat(formats: Pick<StoreFormats, OfficeKind>, kind: OfficeKind): KindFormat {
  return formats[kind];
}
