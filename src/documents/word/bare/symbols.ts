// The letters of symbol fonts, as signs that every font has. Of fonts that are all pictures, those
// with which forms and lists are made.

type Signs = ReadonlyMap<number, string>;

/** Of the font "Symbol", in rows from a first number on. */
const rows: readonly [first: number, signs: string][] = [
  [0x20, " !∀#∃%&∋()∗+,−./0123456789:;<=>?"],
  [0x40, "≅ΑΒΧΔΕΦΓΗΙϑΚΛΜΝΟΠΘΡΣΤΥςΩΞΨΖ[∴]⊥_"],
  [0x60, "‾αβχδεφγηιϕκλμνοπθρστυϖωξψζ{|}∼"],
  [0xa0, "€ϒ′≤⁄∞ƒ♣♦♥♠↔←↑→↓°±″≥×∝∂•÷≠≡≈…⏐⎯↵"],
  [0xc0, "ℵℑℜ℘⊗⊕∅∩∪⊃⊇⊄⊂⊆∈∉∠∇®©™∏√⋅¬∧∨⇔⇐⇑⇒⇓"],
  [0xe0, "◊〈®©™∑⎛⎜⎝⎡⎢⎣⎧⎨⎩⎪"],
  [0xf1, "〉∫⌠⎮⌡⎞⎟⎠⎤⎥⎦⎫⎬⎭"],
];

const fonts = new Map<string, Signs>([
  [
    "symbol",
    new Map(rows.flatMap(([first, signs]) => Array.from(signs, (s, at) => [first + at, s]))),
  ],
  [
    "wingdings",
    signsAt({
      "☐": [0x6f, 0x71, 0x72, 0xa8],
      "☑": [0xfe],
      "☒": [0x78, 0xfd],
      "✓": [0xfc],
      "✗": [0xfb],
      "●": [0x6c],
      "■": [0x6e],
      "▪": [0xa7],
      "←": [0xdf],
      "→": [0xe0, 0xe8],
    }),
  ],
  [
    "wingdings 2",
    signsAt({ "☐": [0xa3], "☑": [0x52], "☒": [0x51, 0x53, 0x54], "✓": [0x50], "✗": [0x4f] }),
  ],
  ["wingdings 3", new Map()],
  ["webdings", signsAt({ "☐": [0x63], "✓": [0x61], "✗": [0x72] })],
]);

function signsAt(places: Record<string, number[]>): Signs {
  return new Map(
    Object.entries(places).flatMap(([sign, numbers]) => numbers.map((number) => [number, sign])),
  );
}

/** `code` is the letter's number, in hexadecimal digits. Nothing where nobody knows its sign. */
export function symbolText(font: string, code: string): string | undefined {
  const number = parseInt(code, 16);
  const signs = fonts.get(font.toLowerCase());
  const isPrivate = number >= 0xf000 && number <= 0xf0ff; // a second place of the same letters
  if (signs || isPrivate) return signs?.get(isPrivate ? number - 0xf000 : number);
  return number >= 0x20 && number < 0xd800 ? String.fromCodePoint(number) : undefined;
}
