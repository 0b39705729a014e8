// Finds out how the starting cells of one row or column go on. Whatever forms no
// series is copied.

import { isDayCode } from "../../formats/date-code";
import { numberFormatCode } from "../../formats/number-format";
import {
  autoFillDateOptions,
  type CalendarPattern,
  calendarPattern,
  dateAutoFill,
  type DateFillType,
  monthlyDate,
  withinCalendar,
} from "./dates";
import type { AutoFillType } from "../autofill-types";
import {
  classify,
  isDayName,
  isMonthName,
  type LabelClass,
  type NameClass,
  numberSeriesKind,
  type NumberSeriesKind,
  type SeedClass,
} from "./seed-class";
import { type GeneratedCell, type LaneGenerator, type SeedCells, seedPlace } from "./seed-place";
import { wholeDay } from "../series-dates";
import { fitSeries, type SeriesPoint } from "../series-numbers";

type Seed = {
  cell: SeedCells[number];
  class: SeedClass;
  numbers?: NumberSeriesKind; // of a number
};

/**
 * Dates that would leave the calendar copy their seed. `copySingleNumbers` tells for
 * each seed whether a number that stands alone repeats instead of counting on.
 */
export function laneGenerator(
  cells: SeedCells,
  type: AutoFillType,
  date1904: boolean,
  copySingleNumbers?: readonly boolean[],
): LaneGenerator {
  const generate = rawLaneGenerator(cells, type, date1904, copySingleNumbers);
  const areDates = cells.map((cell) => numberSeriesKind(cell?.format) === "date");
  return withinCalendar(cells, (position) => {
    const result = generate(position);
    if (typeof result.value === "number" && areDates[seedPlace(position, cells.length).phase])
      wholeDay(result.value, date1904, autoFillDateOptions);
    return result;
  });
}

function rawLaneGenerator(
  cells: SeedCells,
  type: AutoFillType,
  date1904: boolean,
  copySingleNumbers: readonly boolean[] = cells.map(() => cells.length === 1),
): LaneGenerator {
  const seeds = cells.map(seedOf);
  const isTrend = type === "linear" || type === "growth";
  const areDates = seeds.every(({ numbers }) => numbers === "date");
  if (type === "copy" || type === "formats" || (isTrend && areDates)) return copies(cells);

  const pattern = calendarPattern(cells, date1904);
  if (isDateFill(type)) return unitSeries(seeds, type, date1904);
  if (!isTrend && pattern?.monthStep && cells.length > 1)
    return valueSeries(cells, (position) =>
      monthlyDate(pattern, pattern.monthStep! * position, date1904),
    );

  const numbers = onlyNumbers(seeds);
  if (numbers && isTrend && numbers.length > 1)
    return valueSeries(cells, fitSeries(numbers, type === "growth"));
  if (numbers && isIrregular(numbers, seeds)) return valueSeries(cells, fitSeries(numbers));
  return groupedSeries(seeds, type, copySingleNumbers, pattern);
}

function seedOf(cell: SeedCells[number]): Seed {
  const seedClass = classify(cell);
  return seedClass.kind === "number"
    ? { cell, class: seedClass, numbers: numberSeriesKind(cell?.format) }
    : { cell, class: seedClass };
}

function copies(cells: SeedCells): LaneGenerator {
  return (position) => ({ cell: cells[seedPlace(position, cells.length).phase] });
}

function valueSeries(cells: SeedCells, valueAt: (position: number) => number): LaneGenerator {
  const copied = copies(cells);
  return (position) => ({ ...copied(position), value: valueAt(position) });
}

function isDateFill(type: AutoFillType): type is DateFillType {
  return type === "days" || type === "weekdays" || type === "months" || type === "years";
}

/** The numbers at their places, unless there is something else than numbers and blank cells. */
function onlyNumbers(seeds: readonly Seed[]): SeriesPoint[] | undefined {
  const points: SeriesPoint[] = [];
  for (const [x, { class: seed }] of seeds.entries()) {
    if (seed.kind === "number") points.push({ x, y: seed.value });
    else if (seed.kind !== "blank") return undefined;
  }
  return points;
}

/** Three or more numbers of one kind that don't lie evenly apart, blank cells not counted. */
function isIrregular(points: readonly SeriesPoint[], seeds: readonly Seed[]): boolean {
  if (points.length < 3 || new Set(points.map(({ x }) => seeds[x].numbers)).size > 1) return false;
  const [first, second] = points;
  return points.some(({ y }, at) => Math.abs(y - (first.y + at * (second.y - first.y))) > 1e-9);
}

// --- Groups -------------------------------------------------------------------

/** The places of neighbouring seeds that form one series. */
type Group = { kind: string; phases: number[] };

/** Seeds of no kind end a group. Blank ones neither join nor end it. */
function groupsOf(seeds: readonly Seed[], kindOf: (seed: Seed) => string | undefined): Group[] {
  const groups: Group[] = [];
  let current: Group | undefined;
  for (const [phase, seed] of seeds.entries()) {
    if (seed.class.kind === "blank") continue;
    const kind = kindOf(seed);
    if (kind !== undefined && kind === current?.kind) current.phases.push(phase);
    else {
      current = kind === undefined ? undefined : { kind, phases: [phase] };
      if (current) groups.push(current);
    }
  }
  return groups;
}

/** Continues each group by itself, in positions of its own. Other seeds are copied. */
function byGroups(
  seeds: readonly Seed[],
  groups: readonly Group[],
  continued: (members: Seed[], group: Group) => LaneGenerator,
): LaneGenerator {
  const places = new Map<number, { generate: LaneGenerator; ordinal: number; size: number }>();
  for (const group of groups) {
    const { phases } = group;
    const generate = continued(
      phases.map((phase) => seeds[phase]),
      group,
    );
    phases.forEach((phase, ordinal) =>
      places.set(phase, { generate, ordinal, size: phases.length }),
    );
  }
  return (position) => {
    const { phase, cycle } = seedPlace(position, seeds.length);
    const place = places.get(phase);
    if (!place) return { cell: seeds[phase].cell };
    return place.generate(cycle * place.size + place.ordinal);
  };
}

// --- Days, weekdays, months and years --------------------------------------------

function unitSeries(seeds: readonly Seed[], type: DateFillType, date1904: boolean): LaneGenerator {
  const hasNames = type === "months" ? isMonthName : type === "years" ? () => false : isDayName;
  const groups = groupsOf(seeds, ({ class: seed, numbers }) =>
    numbers === "date" ? "date" : hasNames(seed) ? seed.kind : undefined,
  );
  return byGroups(seeds, groups, (members, { kind }) => {
    const cells = members.map(({ cell }) => cell);
    if (kind === "date") return dateAutoFill(cells, type, date1904);
    return type === "weekdays"
      ? weekdayNames(members)
      : rawLaneGenerator(cells, "default", date1904);
  });
}

/** From Monday to Friday. A weekend goes on with Monday, and backwards with Friday. */
function weekdayNames(members: readonly Seed[]): LaneGenerator {
  const names = members.map((seed) => seed.class as NameClass);
  const first = names[0].value;
  const fit = fitSeries(groupPoints(names));
  return (position) => {
    const isWeekend = first === 0 || first === 6;
    const start = position < 0 && isWeekend ? 0 : Math.min(first, 5) - 1;
    const weekday = modulo(Math.round(fit(position)) - first + start, 5) + 1;
    const { phase } = seedPlace(position, members.length);
    return { cell: members[phase].cell, value: nameAt(names[phase], weekday) };
  };
}

// --- Numbers, names and labels ------------------------------------------------------

type ValueClass = Extract<SeedClass, { value: number }>;

function groupedSeries(
  seeds: readonly Seed[],
  type: AutoFillType,
  copySingleNumbers: readonly boolean[],
  pattern: CalendarPattern | null,
): LaneGenerator {
  const isTrend = type === "linear" || type === "growth";
  const groups = groupsOf(seeds, ({ class: seed, numbers }) =>
    numbers ? `number:${numbers}` : "value" in seed ? seed.kind : undefined,
  );
  return byGroups(seeds, groups, (members, { phases }) => {
    const classes = members.map((seed) => seed.class as ValueClass);
    const areNumbers = members[0].numbers !== undefined;
    const isCopied = areNumbers
      ? phases.length === 1 &&
        copySingleNumbers[phases[0]] &&
        type !== "series" &&
        type !== "linear" &&
        !(pattern && showsDay(members[0]))
      : isTrend;
    if (isCopied) return copies(members.map(({ cell }) => cell));
    const fit = fitSeries(groupPoints(classes), areNumbers && type === "growth");
    return (position) => {
      const { phase } = seedPlace(position, members.length);
      return { cell: members[phase].cell, ...continuedValue(classes[phase], fit(position)) };
    };
  });
}

/** Each day, people begin to work at 8:15. One day later, that would be 32:15. */
function showsDay({ cell }: Seed): boolean {
  return isDayCode(numberFormatCode(cell?.format));
}

/** Names run through their list again and again, so a smaller one lies in the next round. */
function groupPoints(classes: readonly ValueClass[]): SeriesPoint[] {
  let last = -Infinity;
  return classes.map((seed, x) => {
    let y = seed.value;
    if ("list" in seed) while (y < last) y += seed.list.length;
    last = y;
    return { x, y };
  });
}

function continuedValue(seed: ValueClass, value: number): Omit<GeneratedCell, "cell"> {
  if ("list" in seed) return { value: nameAt(seed, Math.round(value)) };
  if ("prefix" in seed) return { value: labelText(seed, Math.round(value)), type: "text" };
  return { value };
}

function nameAt({ list, style }: NameClass, at: number): string {
  const name = list[modulo(at, list.length)];
  if (style === "title") return name;
  return style === "upper" ? name.toUpperCase() : name.toLowerCase();
}

/** Made late, as the first one takes long and threads that load this seldom fill labels. */
let allDigits: Intl.NumberFormat | undefined;

function labelText({ prefix, suffix, width }: LabelClass, number: number): string {
  allDigits ??= new Intl.NumberFormat("en-US", { useGrouping: false });
  const digits = allDigits.format(Math.abs(number)).padStart(width, "0");
  return `${prefix}${number < 0 ? "-" : ""}${digits}${suffix}`;
}

function modulo(number: number, divisor: number): number {
  return ((number % divisor) + divisor) % divisor;
}
