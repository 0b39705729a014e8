// What happens to whole Office packages before they are read and after they are
// written: macros, Strict packages and templates.

import { normalizeMacroOffice, restoreMacroOffice } from "./macros/macro-office";
import { normalizeStrictOffice } from "./strict/strict-office";
import { officeTemplateKind } from "./template-kind";
import { readAside } from "./zip/read-archive";

export const officePackages = {
  readAside,
  normalizeMacroOffice,
  restoreMacroOffice,
  normalizeStrictOffice,
  officeTemplateKind,
};
