// Column widths of files that state them as lengths.

const pointsOfCharacter = 5.25; // a digit of the usual font is 7 pixels wide

export function charactersWide(points: number): number {
  return Math.round((points / pointsOfCharacter) * 100) / 100;
}
