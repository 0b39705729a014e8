// How a run of text looks, as the members of Font tell and change it. Text of the document
// and text of comments have the same marks.

import { largestText, smallestText } from "../../../../documents/model/layout";
import type { Mark, TextStyleAttributes } from "../../../../documents/model/rich-document";
import { VbaError } from "../../../runtime/values/failures";
import { longNumber, singleNumber } from "../../../runtime/values/numbers";
import type { VbaValue } from "../../../runtime/values/vba-value";
import { hexColor, isMacroColor, macroColor } from "../../colors";
import { choice } from "../word-values";

export type Marks = readonly Mark[];

/** The font of text that names none. */
type DefaultFont = { defaultFont?: string; defaultSize?: number };

type Look = {
  read(marks: Marks, defaults: DefaultFont): boolean | number | string;
  /** Gives the marks with the value in them, or fails. */
  write(value: VbaValue): (marks: Marks) => Mark[];
};

/** What stands for several values at once. */
export const mixed = 9_999_999;

const automatic = -16_777_216;
const longestFont = 80;

const styleOf = (marks: Marks): TextStyleAttributes =>
  marks.find((mark) => mark.type === "textStyle")?.attrs ?? {};

export const looks: ReadonlyMap<string, Look> = new Map(
  Object.entries({
    bold: simpleMark("bold"),
    italic: simpleMark("italic"),
    strikethrough: simpleMark("strike"),
    underline: {
      read: (marks) => (hasMark(marks, "underline") ? 1 : 0),
      write: (value) => withMark("underline", value === 1 || choice(value)),
    },
    name: {
      read: (marks, { defaultFont = "Arial" }) => styleOf(marks).fontFamily || defaultFont,
      write(value) {
        const isName =
          typeof value === "string" &&
          value !== "" &&
          value.length <= longestFont &&
          !/[<>\x00-\x1f]/.test(value);
        if (!isName) throw new VbaError(5);
        return withStyle({ fontFamily: value });
      },
    },
    size: {
      read(marks, { defaultSize = 12 }) {
        const { fontSize } = styleOf(marks);
        const size = fontSize ? parseFloat(fontSize) : defaultSize;
        return fontSize?.endsWith("px") ? size * 0.75 : size;
      },
      write(value) {
        // Seven digits are what a Single holds; calculated sizes have noise behind them.
        const size = typeof value === "number" ? Number(value.toPrecision(7)) : NaN;
        if (!(size >= smallestText && size <= largestText)) throw new VbaError(5);
        return withStyle({ fontSize: `${size}pt` });
      },
    },
    color: {
      read(marks) {
        const { color, colorAutomatic } = styleOf(marks);
        return colorAutomatic ? automatic : (macroColor(color ?? "") ?? automatic);
      },
      write(value) {
        if (value !== automatic && !isMacroColor(value)) throw new VbaError(5);
        return withStyle({ color: hexColor(value), colorAutomatic: value === automatic });
      },
    },
  } satisfies Record<string, Look>),
);

/** What the runs have in common, as a macro reads it. */
export function commonLook(runs: readonly Marks[], name: string, defaults: DefaultFont): VbaValue {
  const { read } = looks.get(name)!;
  const values = new Set(runs.map((marks) => read(marks, defaults)));
  const [first = 0] = values;
  const value = values.size > 1 ? mixed : first;
  if (name === "name") return value;
  if (name === "size") return singleNumber(Number(value));
  return longNumber(value === true ? -1 : Number(value));
}

// --- Marks ------------------------------------------------------------------------

type SwitchedMark = "bold" | "italic" | "underline" | "strike";

function simpleMark(type: SwitchedMark): Look {
  return {
    read: (marks) => hasMark(marks, type),
    write: (value) => withMark(type, choice(value)),
  };
}

const hasMark = (marks: Marks, type: string) => marks.some((mark) => mark.type === type);
const without = (marks: Marks, type: string) => marks.filter((mark) => mark.type !== type);

const withMark = (type: SwitchedMark, isOn: boolean) => (marks: Marks) =>
  isOn ? [...without(marks, type), { type }] : without(marks, type);

const withStyle = (change: TextStyleAttributes) => (marks: Marks) => [
  ...without(marks, "textStyle"),
  { type: "textStyle" as const, attrs: { ...styleOf(marks), ...change } },
];
