// Digits of other scripts: those of the user's language, and the wide ones of Japanese keyboards.

const others = /(?!\d)[\p{Nd}٫٬٪]/u;
const wide = /[！-～]/g;
const fromWide = "！".charCodeAt(0) - "!".charCodeAt(0);
const directions = /[\u061c\u200e\u200f]/g; // web pages set them around amounts

export function plainDigits(text: string, language = "en-US"): string {
  const plain = text.replace(directions, "");
  if (!others.test(plain)) return plain;
  const own = new Intl.NumberFormat(language, { useGrouping: false }).format(1234567890);
  return plain
    .replace(wide, (sign) => String.fromCharCode(sign.charCodeAt(0) - fromWide))
    .replace("٫", ".")
    .replaceAll("٬", ",")
    .replace("٪", "%")
    .replace(/\p{Nd}/gu, (digit) =>
      own.includes(digit) ? `${(own.indexOf(digit) + 1) % 10}` : digit,
    );
}
