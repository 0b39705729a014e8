// Draws a chart as an SVG picture, for the screen and for print.

import { cutText } from "../../core/model/text/cut-text";
import { dataRange } from "../../formula/cell-address";
import { chartData, type ChartData } from "../analysis/chart-data";
import { RangeReader } from "../analysis/range-rows";
import type { WorksheetChart } from "../model/analysis";
import type { WorkbookModel } from "../model/workbook-model";
import { rowPassesFilter } from "../rules/filter";

/** In the order of the series, or of the slices of a pie. */
export const chartColours = ["#2265ad", "#cf6929", "#2e875e", "#9958a3", "#b38c23", "#397e86"];

/** Reads the current values. Fails only when they can't be read. */
export function chartSvg(model: WorkbookModel, sheetIndex: number, chart: WorksheetChart): string {
  const reader = new RangeReader(model);
  const { labels, series } = chartData(model, sheetIndex, chart, reader);
  // What the filter hides is in no chart of other programs, either.
  const first = dataRange(chart.ref).start.row + 1;
  const read = (address: string) => reader.read(sheetIndex, address)[0]![0];
  const isShown = labels.map((_, at) =>
    rowPassesFilter(model.sheets[sheetIndex]!, first + at, read),
  );
  return drawChart(chart, {
    labels: labels.filter((_, at) => isShown[at]),
    series: series.map(({ name, values }) => ({
      name,
      values: values.filter((_, at) => isShown[at]),
    })),
  });
}

export function drawChart({ type, name }: Omit<WorksheetChart, "ref">, data: ChartData): string {
  const body = type === "pie" ? pie(data) : plot(type, data);
  const title = escaped(name);
  return [
    `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 700 355" role="img" aria-label="${title}" style="background:white;max-width:100%;font-family:Arial;color:#17233b;fill:currentColor">`,
    `<title>${title}</title>`,
    text(name, { x: 20, y: 26, "font-size": 18, "font-weight": "bold" }),
    body,
    "</svg>",
  ].join("");
}

const left = 60;
const width = 610;
const bottom = 283;
const height = 235;

function plot(type: "bar" | "line", { labels, series }: ChartData): string {
  const numbers = series.flatMap((entry) => entry.values.filter(isNumber));
  const lowest = numbers.reduce((a, b) => Math.min(a, b), 0);
  const highest = numbers.reduce((a, b) => Math.max(a, b), 0);
  const span = highest - lowest || 1;

  const centreOf = (row: number) => left + ((row + 0.5) * width) / labels.length;
  const heightOf = (value: number) => bottom - ((value - lowest) * height) / span;
  const drawSeries = type === "line" ? line : columns;

  return [
    gridLines(),
    ...series.map((entry, index) => drawSeries(entry.values, index)),
    categoryLabels(),
    ...series.map((entry, index) => legendEntry(entry.name, index)),
  ].join("");

  function gridLines(): string {
    return [0, 1, 2, 3, 4]
      .map((step) => {
        const value = lowest + (span * step) / 4;
        const y = heightOf(value);
        const label = String(Number(value.toPrecision(4)));
        return (
          element("path", { d: `M ${left} ${y} H 670`, stroke: "#d8e0ea" }) +
          text(label, {
            x: 53,
            y: y + 4,
            "text-anchor": "end",
            "font-size": 11,
            // Without its first digits it would be another number.
            ...(label.length > 8 && { textLength: 50, lengthAdjust: "spacingAndGlyphs" }),
          })
        );
      })
      .join("");
  }

  function line(values: (number | null)[], index: number): string {
    const runs: string[][] = [[]];
    values.forEach((value, row) => {
      if (isNumber(value)) runs[runs.length - 1].push(`${centreOf(row)},${heightOf(value)}`);
      else runs.push([]);
    });
    return runs
      .filter((run) => run.length > 0)
      .map(
        (run) =>
          element("polyline", {
            points: run.join(" "),
            fill: "none",
            stroke: colourOf(index),
            "stroke-width": 2,
          }) + (run.length === 1 ? dot(run[0], index) : ""),
      )
      .join("");
  }

  /** A lone value between gaps has no line to be seen by. */
  function dot(point: string, index: number): string {
    const [cx, cy] = point.split(",");
    return element("circle", { cx, cy, r: 3, fill: colourOf(index) });
  }

  function columns(values: (number | null)[], index: number): string {
    const category = width / labels.length;
    const column = (category * 0.8) / series.length;
    const zero = heightOf(0);
    return values
      .map((value, row) => {
        if (!isNumber(value)) return "";
        const top = heightOf(value);
        return element("rect", {
          x: centreOf(row) - category * 0.4 + index * column,
          y: Math.min(zero, top),
          width: Math.max(0.5, column - 1),
          height: Math.max(0.4, Math.abs(zero - top)),
          fill: colourOf(index),
        });
      })
      .join("");
  }

  function categoryLabels(): string {
    const stride = Math.max(1, Math.ceil(labels.length / 10));
    return labels
      .map((label, row) =>
        row % stride === 0
          ? text(cutText(label, 12), {
              x: centreOf(row),
              y: 301,
              "text-anchor": "middle",
              "font-size": 10,
            })
          : "",
      )
      .join("");
  }
}

function legendEntry(name: string, index: number): string {
  const x = 25 + 110 * index;
  return (
    element("rect", { x, y: 325, width: 10, height: 10, fill: colourOf(index) }) +
    text(cutText(name, 15), { x: x + 15, y: 335, "font-size": 11 })
  );
}

const centreX = 240;
const centreY = 174;
const radius = 115;
const mostPieLabels = 12;

function pie({ labels, series }: ChartData): string {
  const values = series[0].values.map((value) => value ?? 0);
  const total = values.reduce((sum, value) => sum + value, 0);
  const slices =
    total === 0 ? text("No non-zero values", { x: 30, y: 100 }) : pieSlices(values, total);
  const legend = labels.slice(0, mostPieLabels).map((label, row) => {
    const y = 60 + 19 * row;
    return (
      element("rect", { x: 390, y, width: 10, height: 10, fill: colourOf(row) }) +
      text(cutText(label, 28), { x: 405, y: y + 10, "font-size": 12 })
    );
  });
  return slices + legend.join("");
}

function pieSlices(values: number[], total: number): string {
  let angle = -Math.PI / 2; // straight up
  return values
    .map((value, row) => {
      if (value === 0) return "";
      const fill = colourOf(row);
      if (value === total) return element("circle", { cx: centreX, cy: centreY, r: radius, fill });
      const start = angle;
      angle = start + (value / total) * Math.PI * 2;
      const large = angle - start > Math.PI ? 1 : 0;
      const d = `M ${centreX} ${centreY} L ${rimPoint(start)} A ${radius} ${radius} 0 ${large} 1 ${rimPoint(angle)} Z`;
      return element("path", { d, fill });
    })
    .join("");
}

function rimPoint(angle: number): string {
  return `${centreX + radius * Math.cos(angle)} ${centreY + radius * Math.sin(angle)}`;
}

const colourOf = (index: number) => chartColours[index % chartColours.length];
const isNumber = (value: number | null | undefined): value is number => typeof value === "number";

type Attributes = Record<string, string | number>;

function text(content: string, attributes: Attributes): string {
  return `<text${written(attributes)}>${escaped(content)}</text>`;
}

function element(name: string, attributes: Attributes): string {
  return `<${name}${written(attributes)}/>`;
}

function written(attributes: Attributes): string {
  return Object.entries(attributes)
    .map(([name, value]) => ` ${name}="${value}"`)
    .join("");
}

const entities: Record<string, string> = {
  "&": "&amp;",
  "<": "&lt;",
  ">": "&gt;",
  '"': "&quot;",
  "'": "&apos;",
};

function escaped(content: string): string {
  return content.replace(/[&<>"']/g, (character) => entities[character]);
}
