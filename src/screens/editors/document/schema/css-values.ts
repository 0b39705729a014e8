// Reads what HTML says about the look of text, in the notation of documents. What
// documents can't hold gives null.

import { isColor } from "../../../../core/model/color";
import { pointsOfUnit } from "../../../../core/model/length-units";
import { isFontSize } from "../../../../documents/model/mark-rules";

const pointsOf = new Map([
  ...pointsOfUnit,
  ["em", 12], // of text in its usual size
  ["rem", 12],
]);

/** A length in points. A number in an unknown unit counts as points. */
export function cssPoints(value: string | undefined): number | null {
  const [, number, unit] = /^\s*([-+]?[\d.]+)(\w*)/.exec(value ?? "") ?? [];
  const points = Number(number) * (pointsOf.get(unit) ?? 1);
  return Number.isFinite(points) ? Math.round(points * 10_000) / 10_000 : null;
}

export function within(value: number | null, least: number, most: number): number | null {
  return value !== null && value >= least && value <= most ? value : null;
}

/** "#" and six digits. Text that can be seen through has no colour of its own. */
export function cssColor(value: string): string | null {
  const text: string = value.trim();
  if (text.toLowerCase() === "currentcolor") return null; // that of the text around
  if (isColor(text)) return text.toLowerCase();
  const numbers = /^rgba?\(([^)]*)\)$/.exec(text)?.[1].match(/[\d.]+%?/g);
  if (!numbers) return text ? drawnColor(text) : null;
  const [red, green, blue, alpha = "1"] = numbers;
  if (Number.parseFloat(alpha) === 0) return null;
  return `#${[red, green, blue].map(hexadecimal).join("")}`;
}

function hexadecimal(value: string): string {
  const number = Number.parseFloat(value) * (value.endsWith("%") ? 2.55 : 1);
  return Math.min(Math.round(number), 255).toString(16).padStart(2, "0");
}

let canvas: CanvasRenderingContext2D | null | undefined;

/** Names and the newer notations: the browser knows them all. */
function drawnColor(value: string): string | null {
  canvas ??= document.createElement("canvas").getContext("2d", { willReadFrequently: true });
  if (!canvas) return null;
  canvas.clearRect(0, 0, 1, 1);
  canvas.fillStyle = "transparent"; // stays where the value is no colour
  canvas.fillStyle = value;
  canvas.fillRect(0, 0, 1, 1);
  const [red, green, blue, alpha] = canvas.getImageData(0, 0, 1, 1).data;
  const parts = [red, green, blue].map((part) => hexadecimal(`${part}`));
  return alpha === 0 ? null : `#${parts.join("")}`;
}

const smallest = 6;
const largest = 96;

/** As in "10.5pt" or "14px", with one decimal at most. `around` is the size of the text around. */
export function cssFontSize(value: string, around = "12pt"): string | null {
  const [, number, unit = ""] = /^([\d.]+)([a-z]+|%)$/i.exec(value.trim()) ?? [];
  if (unit === "px") return fontSize(Number(number), "px");
  const outer = Number.parseFloat(around) * pointsOf.get(around.slice(-2))!;
  const relative = { em: outer, "%": outer / 100 }[unit];
  const points = relative ?? pointsOf.get(unit);
  return points === undefined ? null : fontSize(Number(number) * points, "pt");
}

function fontSize(size: number, unit: "pt" | "px"): string | null {
  const bounded = Math.min(Math.max(size, smallest), largest);
  const text = `${Math.round(bounded * 10) / 10}${unit}`;
  return isFontSize(text) ? text : null;
}

const noFont = new Set(["inherit", "initial", "unset", "revert", "revert-layer"]);

/** The first font of a list, without its quotes. */
export function cssFontName(families: string): string | null {
  const first = /^\s*(?:"([^"]*)"|'([^']*)'|([^,]*))/.exec(families);
  const name = (first?.[1] ?? first?.[2] ?? first?.[3] ?? "").trim();
  return name && !noFont.has(name) && !name.startsWith("var(") ? name : null;
}
