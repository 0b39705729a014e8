// What the same page has different on paper and as an exported file.

import { documentFontFamily } from "../../documents/model/font-family";

export type PageLook = {
  /** The CSS list for a font, Arial when none is named. */
  fontFamily(name?: string | null): string;
  /** It is printed from here, and looks as on the editing page. */
  isPaper: boolean;
};

export const paperLook: PageLook = { fontFamily: documentFontFamily, isPaper: true };

/** An exported file names each font alone. */
export const exportLook: PageLook = {
  fontFamily: (name) => JSON.stringify(name || "Arial"),
  isPaper: false,
};
