// The lists of an RTF file. Paragraphs only name a list and a level; what they mean stands
// in tables at its beginning, and the items are put together when all are known.

import type { DocNode, ParagraphNode } from "../../../../documents/model/rich-document";
import { wordListSequence } from "../../../../documents/word/import/lists/list-sequence";
import { allowedInText } from "../../../../documents/word/import/lists/numbering";
import { plainParagraph, type GroupState } from "./group-state";
import { limited, ListTables, refuseList, type ListLevel } from "./list-tables";
import { nestLists, type ListMark } from "./nest-lists";

const deepestLevel = 8;
const mostIndent = 28_800; // twips
const noNumber = 255;
const indentStep = 720; // twips from one level to the next

/** One for each file. */
export function rtfListState() {
  const tables = new ListTables();
  const marks = new Map<object, ListMark>();
  const count = wordListSequence();

  /** Whether the word is done with. A parameter that isn't present is 1. */
  function control(
    word: string,
    parameter: number,
    present: boolean,
    group: GroupState,
    hasText: boolean,
  ): boolean {
    if (group.skip && !group.listHeader) return false;
    if (word === "listtable" || word === "listoverridetable") {
      tables.begin(word, group, hasText);
      return true;
    }
    if (group.listHeader) {
      group.optional = false;
      tables.control(word, parameter, present, group);
      return true;
    }
    return paragraphControl(word, parameter, present, group);
  }

  function markOf(group: GroupState): ListMark | undefined {
    const { ls, ilvl: level } = group;
    if (ls === 0) return continuationMark(group);
    const list = tables.lists.get(ls);
    if (!list || list.override.levels.some((level) => level.format || isHalfStart(level)))
      refuseList("uses an unsupported or missing numbering override");
    const { override, definition, id } = list;
    const look = definition.levels[level];
    if (!look || (look.alternateFormat ?? look.format) !== look.format)
      refuseList("level format is missing or inconsistent");
    if (look.format === noNumber) return undefined; // a heading, mostly
    const type = listType(look, level);
    const change = override.levels[level];
    const number = count({
      identity: `rtf/${id}`,
      instance: String(ls),
      level,
      start: change?.start ?? look.start,
      restart: change?.startAt ?? false,
    });
    return { kind: "item", ls, level, type, number };
  }

  return {
    control,
    /** Takes in a byte of the label that is being read. */
    byte: (value: number, group: GroupState) => tables.byte(value, group),
    /** Takes note of a finished paragraph. */
    capture(paragraph: ParagraphNode, group: GroupState): void {
      const mark = markOf(group);
      if (mark) marks.set(paragraph, mark);
    },
    /** Makes lists of the paragraphs that are items. */
    finish(root: DocNode): DocNode {
      void tables.lists; // they are checked, though no paragraph may name one
      return { ...root, content: nestLists(root.content ?? [], marks) };
    },
  };
}

function paragraphControl(
  word: string,
  parameter: number,
  present: boolean,
  group: GroupState,
): boolean {
  switch (word) {
    case "listtext":
    case "pntext":
      // The number or bullet as text, for programs that know no lists.
      group.skip = true;
      group.optional = false;
      return true;
    case "pn":
      return refuseList("legacy numbering needs conversion in the source application");
    case "ls":
      if (!present) refuseList("paragraph index is missing");
      group.ls = limited(parameter, 0, 2_000);
      group.explicitListZero = parameter === 0;
      return true;
    case "ilvl":
      if (!present) refuseList("paragraph level is missing");
      group.ilvl = limited(parameter, 0, deepestLevel);
      return true;
    case "li":
    case "fi":
      if (!present) refuseList("paragraph indent is missing");
      group[word] = limited(parameter, -mostIndent, mostIndent);
      return true;
    case "pard":
      Object.assign(group, plainParagraph);
      return false;
    default:
      return false;
  }
}

/** A further paragraph of an item stands below its text. */
function continuationMark({ explicitListZero, li, fi }: GroupState): ListMark | undefined {
  const level = li / indentStep - 1;
  const isBelowItem = Number.isInteger(level) && level >= 0 && level <= deepestLevel;
  return explicitListZero && fi === 0 && isBelowItem ? { kind: "continuation", level } : undefined;
}

function isHalfStart({ startAt, start }: { startAt: boolean; start?: number }): boolean {
  return startAt !== (start !== undefined);
}

/** Those that Word files may have, and a dot in the middle of the line. */
const bulletCodes = ["·", ...allowedInText.bullets].map((bullet) => bullet.charCodeAt(0));

/** Lists are numbered "1." or have bullets. */
function listType({ format, text, numbers }: ListLevel, level: number) {
  const label = `${text?.join()} ${numbers?.join()}`;
  if (format === 0 && label === `2,${level},46,59 1,59`) return "orderedList";
  if (format === 23 && bulletCodes.some((bullet) => label === `1,${bullet},59 59`))
    return "bulletList";
  return refuseList("label or number style is outside the supported decimal and bullet subset");
}
