// The icons of conditional formats: which one a cell shows, its label and picture.

import type { IconSetName, IconSetRule } from "../model/data-rules";
import { iconCount, worksheetIconSets } from "../rules/icon-sets";

export type WorksheetIcon = {
  set: IconSetName;
  index: number; // from 0, the lowest level
  count: number;
  showValue: boolean;
  label: string;
};

/** The icon for the level that a cell reached. */
export function worksheetIcon(
  rule: Pick<IconSetRule, "iconSet"> & Partial<IconSetRule>,
  level: number,
): WorksheetIcon {
  const set = rule.iconSet;
  const count = iconCount(set);
  const index = rule.reverse ? count - 1 - level : level;
  return {
    set,
    index,
    count,
    showValue: rule.showValue !== false,
    label: `${worksheetIconSets.get(set)}: ${index + 1} of ${count}`,
  };
}

type Picture = Pick<WorksheetIcon, "set" | "index">;

export function worksheetIconDataUrl(icon: Picture): string {
  return `data:image/svg+xml,${encodeURIComponent(worksheetIconSvg(icon))}`;
}

export function worksheetIconSvg({ set, index }: Picture): string {
  const count = iconCount(set);
  if (!Number.isInteger(index) || index < 0 || index >= count)
    throw new Error("Invalid worksheet icon index.");
  const body = drawing(set)(index, levelColour(set, index, count), count);
  return `<svg xmlns="http://www.w3.org/2000/svg" width="16" height="16" viewBox="0 0 16 16" aria-hidden="true">${body}</svg>`;
}

const red = "#c93636";
const amber = "#c58a00";
const green = "#22844c";
const outline = "#29313d";
const quarterColour = "#405268";

function levelColour(set: IconSetName, index: number, count: number): string {
  if (set.includes("Gray")) return "#606770";
  const height = index / (count - 1);
  if (height < 0.34) return red;
  return height < 0.67 ? amber : green;
}

type Drawing = (index: number, colour: string, count: number) => string;

function drawing(set: IconSetName): Drawing {
  if (set.includes("Arrows")) return arrow;
  if (set.includes("Rating")) return set === "4Rating" ? (index) => bars(index + 1) : bars;
  switch (set) {
    case "3Flags":
      return flag;
    case "3Signs":
      return sign;
    case "3Symbols":
      return (index, colour) => dot({ r: "7", fill: colour }) + symbol(index, "#ffffff");
    case "3Symbols2":
      return symbol;
    case "5Quarters":
      return quarters;
    case "3TrafficLights2":
      return (_, colour) =>
        element("rect", { x: 1, y: 0, width: 14, height: 16, rx: 3, fill: outline }) +
        light("5", colour);
    case "4RedToBlack":
      return (index) => light("6.5", ["#222222", "#713434", "#b23a3a", "#e24545"][index]);
    case "4TrafficLights":
      return (index) => light("6.5", ["#222222", red, amber, green][index]);
    default:
      return (_, colour) => light("6.5", colour);
  }
}

/** How far the arrow, which points up, is turned at each level. */
const arrowAngles: Record<number, number[]> = {
  3: [180, 90, 0],
  4: [180, 135, 45, 0],
  5: [180, 135, 90, 45, 0],
};

function arrow(index: number, colour: string, count: number): string {
  return element("path", {
    transform: `rotate(${arrowAngles[count][index]} 8 8)`,
    d: "M8 1 L15 8 H11 V15 H5 V8 H1 Z",
    fill: colour,
    stroke: outline,
    "stroke-width": ".6",
  });
}

function flag(_: number, colour: string): string {
  const d = "M3 15V1 M3 2H14L11 5L14 8H3";
  return element("path", { d, fill: colour, stroke: outline, "stroke-width": "1.2" });
}

function sign(index: number, colour: string): string {
  const diamond = "M8 1L15 8L8 15L1 8Z";
  const triangle = "M8 1L15 14H1Z";
  if (index === 2) return dot({ r: "6.5", fill: colour });
  return element("path", { d: index === 0 ? diamond : triangle, fill: colour });
}

function symbol(index: number, colour: string): string {
  const cross = "M5 5L11 11M11 5L5 11";
  const exclamationMark = "M8 3.5V9M8 11V12";
  const checkMark = "M3.5 8L6.5 11L12.5 4.5";
  return element("path", {
    d: [cross, exclamationMark, checkMark][index],
    fill: "none",
    stroke: colour,
    "stroke-width": "2",
    "stroke-linecap": "round",
    "stroke-linejoin": "round",
  });
}

function bars(filled: number): string {
  return [0, 1, 2, 3]
    .map((bar) =>
      element("rect", {
        x: ["1", "4.6", "8.2", "11.8"][bar],
        y: 12 - 3 * bar,
        width: "2.5",
        height: 3 + 3 * bar,
        fill: bar < filled ? "#367bb8" : "#e5e7eb",
        stroke: "#4b5563",
        "stroke-width": ".5",
      }),
    )
    .join("");
}

function quarters(index: number): string {
  const circle = dot({
    r: "7",
    fill: index === 4 ? quarterColour : "#ffffff",
    stroke: quarterColour,
  });
  const slices = ["", "M8 8V1A7 7 0 0 1 15 8Z", "M8 8V1A7 7 0 0 1 8 15Z", "M8 8V1A7 7 0 1 1 1 8Z"];
  const slice = slices[index];
  return slice ? circle + element("path", { fill: quarterColour, d: slice }) : circle;
}

function light(r: string, fill: string): string {
  return dot({ r, fill, stroke: outline, "stroke-width": ".7" });
}

type Attributes = Record<string, string | number>;

const dot = (attributes: Attributes) => element("circle", { cx: 8, cy: 8, ...attributes });

function element(name: string, attributes: Attributes): string {
  const written = Object.entries(attributes).map(([key, value]) => ` ${key}="${value}"`);
  return `<${name}${written.join("")}/>`;
}
