// A number, a date or a time shows all of its characters or none: without its last digits it
// would look like another one. So it never wraps. Only a number whose format doesn't say how many
// decimals it has shows as many as there is room for. The grid and paper follow this one rule.

const mark = "####";

let canvas: OffscreenCanvasRenderingContext2D | null | undefined;

type TextRoom = {
  font: string; // such as "700 14.7px Arial"; a font that can't be read counts as the one before
  /** In pixels, from where the text begins to the edge of its cell: it may show in the padding. */
  room: number;
  /** The number itself, where its format is General. */
  general?: number | undefined;
};

/** What the cell shows of the text. */
export function shownNumber(text: string, { font, room, general }: TextRoom): string {
  const fits = (shown: string) => textWidth(shown, font) <= room;
  if (fits(text)) return text;
  return (general !== undefined && withFewerDecimals(text, general).find(fits)) || mark;
}

/** The number with one decimal after the other taken away. */
function withFewerDecimals(text: string, number: number): string[] {
  const [, sign = ".", decimals = "", exponent] =
    /^-?\d+(?:([.,])(\d+))?(E[+-]\d+)?$/.exec(text) ?? [];
  return Array.from(decimals, (_, taken) => {
    const left = decimals.length - 1 - taken;
    const shorter = exponent ? number.toExponential(left) : number.toFixed(left);
    return shorter
      .replace(/(\.\d*?)0+(?=e|$)/, "$1")
      .replace(/\.(?=e|$)/, "")
      .replace(/e([+-])(\d)$/, "e$10$2")
      .toUpperCase()
      .replace(/^-0$/, "0")
      .replace(".", sign);
  });
}

/**
 * In pixels, without the blanks at the ends: formats leave room for a bracket behind some
 * numbers, which needn't show. In a test's page nothing has a width.
 */
export function textWidth(text: string, font: string): number {
  if (canvas === undefined)
    canvas = "OffscreenCanvas" in globalThis ? new OffscreenCanvas(0, 0).getContext("2d") : null;
  if (!canvas) return 0;
  // Setting a font takes longer than measuring a text.
  if (font !== fontBefore) canvas.font = fontBefore = font;
  return canvas.measureText(text.trim()).width;
}

let fontBefore = "";
