// What OpenDocument styles say of text, between their attributes and our marks. A field
// that is absent leaves what was inherited; false, null or the empty text take it away.

import type { Mark, TextStyleAttributes } from "../../../documents/model/rich-document";

export type OdtRunProperties = {
  bold?: boolean;
  italic?: boolean;
  underline?: boolean;
  strike?: boolean;
  position?: "superscript" | "subscript" | null;
  fontFamily?: string | null;
  fontSize?: string | null; // "10.5pt" or "14px"
  color?: string | null; // "#" and six hexadecimal digits in lower case
  colorAutomatic?: boolean | null; // true wins over `color`
  backgroundColor?: string | null;
  href?: string;
  hidden?: boolean;
};

/** Of text that isn't shown. */
export const hiddenMarks: Mark[] = [];

const switches = ["bold", "italic", "underline", "strike"] as const;

export function toMarks(run: OdtRunProperties): Mark[] {
  if (run.hidden) return hiddenMarks;
  const marks: Mark[] = switches.filter((type) => run[type]).map((type) => ({ type }));
  if (run.position) marks.push({ type: run.position });
  const attrs = textStyle(run);
  if (Object.keys(attrs).length > 0) marks.push({ type: "textStyle", attrs });
  if (run.href) marks.push({ type: "link", attrs: { href: run.href } });
  return marks;
}

function textStyle({
  fontFamily,
  fontSize,
  backgroundColor,
  color,
  colorAutomatic,
}: OdtRunProperties) {
  const attrs: TextStyleAttributes = {};
  if (fontFamily) attrs.fontFamily = fontFamily;
  if (fontSize) attrs.fontSize = fontSize;
  if (backgroundColor) attrs.backgroundColor = backgroundColor;
  if (colorAutomatic) attrs.colorAutomatic = true;
  else if (color) Object.assign(attrs, { color, colorAutomatic: false });
  return attrs;
}

export function fromMarks(marks: readonly Mark[] = []): OdtRunProperties {
  const run: OdtRunProperties = {};
  for (const mark of marks)
    switch (mark.type) {
      case "bold":
      case "italic":
      case "underline":
      case "strike":
        run[mark.type] = true;
        break;
      case "superscript":
      case "subscript":
        run.position = mark.type;
        break;
      case "textStyle":
        Object.assign(run, mark.attrs);
        break;
      case "link":
        run.href = mark.attrs.href;
        break;
      case "code":
      case "insertion":
      case "deletion":
      case "comment":
        break;
    }
  return run;
}
