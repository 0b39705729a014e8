// How a Word file's headings look where their text says nothing itself. The model knows
// bold text, and none that a style made bold and that is so no longer: saves over the file
// keep its look of headings, or larger edits would make all of them bold.

import type { OfficeFiles } from "../../../core/office/office-files";
import type { HeadingLook } from "../write/styles";
import { wordFormatting } from "./styles";
import { childValue } from "./word-values";

/** From level 1; nothing for a level without a style. */
export function headingLooks(files: OfficeFiles): (HeadingLook | undefined)[] {
  const { base, style, styleMap } = wordFormatting(files, new Set());
  const idOfName = new Map(
    [...styleMap].map(([id, element]) => [childValue(element, "name").toLowerCase(), id]),
  );
  return [1, 2, 3, 4, 5, 6].map((level) => {
    const id = idOfName.get(`heading ${level}`);
    if (id === undefined) return undefined;
    const { bold = false, color, colorAutomatic } = { ...base.run, ...style(id).run };
    return { bold, color: colorAutomatic ? "auto" : color?.slice(1) };
  });
}
