// The lists that an RTF file defines: one table tells how each numbers its levels, and a
// second one names the lists that paragraphs use, each of which may change a start.

import type { GroupState } from "./group-state";

const mostDefinitions = 2_000;
const mostLevels = 9;
const longestLabel = 128; // values
export const largestStart = 100_000;

export type ListTable = "listtable" | "listoverridetable";

/** Bytes and UTF-16 code units as they come. */
export type Label = number[];

export type ListLevel = {
  format: number; // 0 for decimal numbers, 23 for bullets
  alternateFormat?: number;
  start: number;
  text?: Label; // its length, its characters and a semicolon; numbers below 9 stand for levels
  numbers?: Label; // where in the text the levels stand
};

export type ListDefinition = { id?: number; levels: ListLevel[] };

export type OverrideLevel = { startAt: boolean; start?: number; format: number };

export type ListOverride = { id?: number; ls?: number; count: number; levels: OverrideLevel[] };

/** A list as paragraphs name it. */
type NamedList = { id: number; override: ListOverride; definition: ListDefinition };

export function refuseList(reason: string): never {
  throw new Error(`RTF list ${reason}. The original is unchanged.`);
}

export function limited(value: number, least: number, most: number): number {
  if (!(Number.isInteger(value) && value >= least && value <= most))
    refuseList("parameter exceeds its limit");
  return value;
}

export class ListTables {
  readonly #definitions: ListDefinition[] = [];
  readonly #overrides: ListOverride[] = [];
  readonly #begun = new Set<ListTable>();
  #lists?: Map<number, NamedList>;

  begin(table: ListTable, group: GroupState, hasText: boolean): void {
    if (hasText || group.listHeader || this.#lists || this.#begun.has(table))
      refuseList("tables must occur once before document text");
    this.#begun.add(table);
    group.listHeader = table;
    group.listDefinition = group.listOverride = undefined;
    group.listLevel = group.listOverrideLevel = group.listCapture = undefined;
    group.optional = false;
    group.skip = true;
  }

  /** Takes in a word of one of the tables. Words about the look of lists say nothing here. */
  control(word: string, parameter: number, present: boolean, group: GroupState): void {
    const { listDefinition: definition, listOverride: override, listLevel: level } = group;
    const overrideLevel = group.listOverrideLevel;
    switch (word) {
      case "list":
        if (group.listHeader !== "listtable" || this.#definitions.length === mostDefinitions)
          refuseList("definition count exceeds its limit");
        group.listDefinition = { levels: [] };
        group.listLevel = group.listCapture = undefined;
        this.#definitions.push(group.listDefinition);
        return;
      case "listlevel":
        if (!definition || definition.levels.length === mostLevels)
          refuseList("has more than nine levels or lacks a definition");
        group.listLevel = { format: 0, start: 1 };
        group.listCapture = undefined;
        definition.levels.push(group.listLevel);
        return;
      case "listoverride":
        if (group.listHeader !== "listoverridetable" || this.#overrides.length === mostDefinitions)
          refuseList("override count exceeds its limit");
        group.listOverride = { count: 0, levels: [] };
        group.listOverrideLevel = group.listLevel = group.listCapture = undefined;
        this.#overrides.push(group.listOverride);
        return;
      case "listid": {
        const list = group.listHeader === "listtable" ? definition : override;
        if (!present) refuseList("identifier is missing");
        if (!list || list.id !== undefined)
          refuseList("identifier is repeated or lacks a definition");
        list.id = limited(parameter, -(2 ** 31), 2 ** 31 - 1);
        return;
      }
      case "ls":
        if (!present || !override || override.ls !== undefined)
          refuseList("override index is missing or repeated");
        override.ls = limited(parameter, 1, mostDefinitions);
        return;
      case "listoverridecount":
        if (!present || !override) refuseList("override count lacks an index");
        override.count = limited(parameter, 0, mostLevels);
        return;
      case "lfolevel":
        if (!override || override.levels.length === mostLevels)
          refuseList("override level count exceeds its limit");
        group.listOverrideLevel = { startAt: false, format: 0 };
        group.listLevel = group.listCapture = undefined;
        override.levels.push(group.listOverrideLevel);
        return;
      case "listoverridestartat":
        if (!overrideLevel || parameter !== 1) refuseList("start override lacks a level");
        overrideLevel.startAt = true;
        return;
      case "listoverrideformat":
        if (!overrideLevel) refuseList("format override lacks a level");
        overrideLevel.format = limited(parameter, 0, 9);
        return;
      case "levelstartat":
        if (overrideLevel && !level) {
          if (!present || overrideLevel.start !== undefined)
            refuseList("start override is missing or repeated");
          overrideLevel.start = limited(parameter, 1, largestStart);
          return;
        }
        if (!present || !level) refuseList("level property lacks a definition");
        level.start = limited(parameter, 1, largestStart);
        return;
      case "levelnfc":
      case "levelnfcn":
        if (!present || !level) refuseList("level property lacks a definition");
        level[word === "levelnfc" ? "format" : "alternateFormat"] = limited(parameter, 0, 255);
        return;
      case "leveltext":
      case "levelnumbers": {
        const kind = word === "leveltext" ? "text" : "numbers";
        if (!level) refuseList("label lacks a level");
        if (level[kind]) refuseList("label is repeated");
        group.listCapture = level[kind] = [];
        group.listFallback = 0;
        return;
      }
      case "uc":
        group.uc = limited(parameter, 0, 8);
        return;
      case "u":
        if (!group.listCapture) return;
        addTo(group.listCapture, limited(parameter, -32_768, 65_535) & 0xffff);
        group.listFallback = group.uc;
        return;
      case "bullet":
        if (group.listCapture) addTo(group.listCapture, 0x2022);
    }
  }

  /** Takes in a byte of the label that is being read. */
  byte(value: number, group: GroupState): void {
    if (group.listFallback > 0) group.listFallback -= 1;
    else if (group.listCapture) addTo(group.listCapture, value);
  }

  /** By the index that paragraphs name. From the first call on, the tables are complete. */
  get lists(): Map<number, NamedList> {
    return (this.#lists ??= namedLists(this.#definitions, this.#overrides));
  }
}

function addTo(label: Label, value: number): void {
  if (label.length === longestLabel) refuseList("label exceeds its limit");
  label.push(value);
}

function namedLists(definitions: ListDefinition[], overrides: ListOverride[]) {
  const byId = new Map<number, ListDefinition>();
  for (const definition of definitions) {
    const { id, levels } = definition;
    if (id === undefined || byId.has(id) || levels.length === 0)
      refuseList("definition is missing or duplicated");
    byId.set(id, definition);
  }
  const lists = new Map<number, NamedList>();
  for (const override of overrides) {
    const { id, ls, count, levels } = override;
    const definition = id === undefined ? undefined : byId.get(id);
    if (id === undefined || ls === undefined || lists.has(ls) || !definition)
      refuseList("override is missing, duplicated or refers to no definition");
    if (![0, 1, 9].includes(count) || count !== levels.length)
      refuseList("override level count differs from its definition");
    lists.set(ls, { id, override, definition });
  }
  return lists;
}
