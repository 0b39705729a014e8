// ParagraphFormat: how the paragraphs that a range touches are set. Paragraph and Paragraphs
// have the same members.

import {
  isInPoints,
  lineRules,
  paragraphLineSpacing,
} from "../../../../documents/model/line-spacing";
import type { Alignment, ParagraphAttributes } from "../../../../documents/model/rich-document";
import type { StoryParagraph } from "../../../../documents/model/story";
import { VbaError, vbaFailure } from "../../../runtime/values/failures";
import { longNumber, singleNumber } from "../../../runtime/values/numbers";
import type { VbaValue } from "../../../runtime/values/vba-value";
import { members, ownerMembers } from "../../object-kinds";
import type { DocumentRun } from "../document-run";
import { touchedParagraphs } from "../text/places";
import type { TextRange, WordMember, WordObjectKind } from "../word-object";
import { choice } from "../word-values";
import { mixed } from "./look";

type Property = {
  read(attrs: ParagraphAttributes): number;
  /** Lengths are no whole numbers. */
  result: typeof longNumber;
  write(value: VbaValue, attrs: ParagraphAttributes): ParagraphAttributes;
};

const alignments: readonly Alignment[] = ["left", "center", "right", "justify"];

const properties: Record<string, Property> = {
  alignment: {
    read: ({ textAlign }) => alignments.indexOf(textAlign || "left"),
    result: longNumber,
    write: (value) => ({ textAlign: alignments[numberWithin(value, 0, 3, true)]! }),
  },
  spacebefore: points("spaceBefore"),
  spaceafter: points("spaceAfter", { usual: 6 }),
  leftindent: points("indentLeft"),
  rightindent: points("indentRight"),
  firstlineindent: points("indentFirst", { least: -144 }),
  keepwithnext: setting("keepNext"),
  keeptogether: setting("keepLines"),
  widowcontrol: setting("widowControl", true),
  pagebreakbefore: setting("pageBreakBefore"),
  linespacing: {
    read: (attrs) => paragraphLineSpacing(attrs).points,
    result: singleNumber,
    write(value, attrs) {
      const { rule } = paragraphLineSpacing(attrs);
      const points = numberWithin(value, -Infinity, Infinity);
      if (isInPoints(rule)) return { lineSpacing: numberWithin(points, 0.05, 1584) };
      if (rule !== "multiple")
        throw new VbaError(
          5,
          "Set LineSpacingRule to AtLeast, Exactly or Multiple before setting LineSpacing.",
        );
      return { lineHeight: numberWithin(points, 1.2, 120) / line, lineRule: "multiple" };
    },
  },
  linespacingrule: {
    read: (attrs) => lineRules.indexOf(paragraphLineSpacing(attrs).rule),
    result: longNumber,
    write(value, attrs) {
      const lineRule = lineRules[numberWithin(value, 0, lineRules.length - 1, true)]!;
      if (isInPoints(lineRule))
        return { lineRule, lineSpacing: paragraphLineSpacing(attrs).points };
      const { multiple } = paragraphLineSpacing(lineRule === "multiple" ? attrs : { lineRule });
      return { lineRule, lineHeight: multiple };
    },
  },
};

const line = 12; // points

function points(
  name: "spaceBefore" | "spaceAfter" | "indentLeft" | "indentRight" | "indentFirst",
  { usual = 0, least = 0 } = {},
): Property {
  return {
    read: (attrs) => attrs[name] ?? usual,
    result: singleNumber,
    write: (value) => ({ [name]: numberWithin(value, least, 720) }),
  };
}

function setting(
  name: "keepNext" | "keepLines" | "widowControl" | "pageBreakBefore",
  usual = false,
): Property {
  return {
    read: (attrs) => ((attrs[name] ?? usual) ? -1 : 0),
    result: longNumber,
    write: (value) => ({ [name]: choice(value) }),
  };
}

function numberWithin(value: VbaValue, least: number, most: number, isWhole = false): number {
  const isNumber = typeof value === "number" && Number.isFinite(value);
  if (!isNumber || value < least || value > most || (isWhole && !Number.isInteger(value)))
    throw new VbaError(5);
  return value;
}

// --- Members ----------------------------------------------------------------------

type Owner = { readonly range: TextRange };

export const paragraphProperties: Record<string, WordMember<Owner>> = Object.fromEntries(
  Object.entries(properties).map(([name, property]) => [
    name,
    {
      read: (run, { range }) => commonValue(run, range, property),
      write: (run, { range }, value) => format(run, range, property, value),
    } satisfies WordMember<Owner>,
  ]),
);

export const lineSpacingMethods: Record<string, WordMember<Owner>> = Object.fromEntries(
  ["space1", "space15", "space2"].map((name, rule) => [
    name,
    {
      call(run, { range }, args) {
        if (args.length > 0) throw new VbaError(450);
        format(run, range, properties.linespacingrule!, rule);
        return undefined;
      },
    } satisfies WordMember<Owner>,
  ]),
);

export const paragraphFormatKind: WordObjectKind<"wordParagraphFormat"> = {
  members: members({ ...ownerMembers, ...paragraphProperties, ...lineSpacingMethods }),
  refusal: (member) => vbaFailure("Word ParagraphFormat.", member, " is not implemented."),
};

function paragraphsOf(run: DocumentRun, range: TextRange): StoryParagraph[] {
  const { start, end } = touchedParagraphs(run, range);
  const paragraphs = run.story.paragraphs.slice(start, end + 1);
  for (const _ of paragraphs) run.tick();
  return paragraphs;
}

function commonValue(run: DocumentRun, range: TextRange, { read, result }: Property): VbaValue {
  const values = new Set(paragraphsOf(run, range).map(({ attrs = {} }) => read(attrs)));
  return result(values.size > 1 ? mixed : [...values][0]!);
}

function format(run: DocumentRun, range: TextRange, property: Property, value: VbaValue): void {
  run.assertEditable();
  const formatted = paragraphsOf(run, range).map((paragraph) => {
    const { attrs = {} } = paragraph;
    return { ...paragraph, attrs: { ...attrs, ...property.write(value, attrs) } } as StoryParagraph;
  });
  run.edited(formatted.length);
  run.replaceParagraphs(touchedParagraphs(run, range).start, formatted.length, formatted);
}
