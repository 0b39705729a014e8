// Worksheet texts carry the characters that XML can't, or would change, as "_xHHHH_":
// a carriage return as "_x000D_". An underscore that would begin such a code is
// written as a code itself.

export function encodeWorksheetText(text: string): string {
  return text
    .replace(/_(?=x[0-9a-f]{4}_)/gi, "_x005F_")
    .replace(/[\0-\x08\x0b\x0c\x0d-\x1f\ufffe\uffff]|\p{Surrogate}/gu, codeOf);
}

export function decodeWorksheetText(text: string): string {
  if (!text.includes("_x")) return text;
  return text.replace(/_x([0-9A-Fa-f]{4})_/g, (_, unit: string) =>
    String.fromCharCode(parseInt(unit, 16)),
  );
}

function codeOf(character: string): string {
  return `_x${character.charCodeAt(0).toString(16).toUpperCase().padStart(4, "0")}_`;
}
