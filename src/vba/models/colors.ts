// Colours as macros write them: one number, with red in its lowest byte.

export const white = 0xffffff;

export function isMacroColor(value: unknown): value is number {
  return Number.isInteger(value) && (value as number) >= 0 && (value as number) <= white;
}

/** Of "#" and six hexadecimal digits; nothing for any other text. */
export function macroColor(color: string): number | undefined {
  const [, red, green, blue] = /^#([\da-f]{2})([\da-f]{2})([\da-f]{2})$/i.exec(color) ?? [];
  return red === undefined ? undefined : parseInt(`${blue}${green}${red}`, 16);
}

export function hexColor(color: number): string {
  const bytes = [color, color >> 8, color >> 16].map((byte) => byte & 0xff);
  return `#${bytes.map((byte) => byte.toString(16).padStart(2, "0")).join("")}`;
}
