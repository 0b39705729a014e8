// What happens to whole Office packages before they are read and after they are
// written: macros, Strict packages and templates.

import { normalizeMacroOffice, restoreMacroOffice } from "./macros/macro-office";
import { normalizeStrictOffice } from "./strict/strict-office";
import { officeTemplateKind } from "./template-kind";

export const officePackages = {
  normalizeMacroOffice,
  restoreMacroOffice,
  normalizeStrictOffice,
  officeTemplateKind,
};
