// Percentages in drawings: Transitional files count thousandths of a percent, Strict
// files write decimal text with a "%" sign.

/** Which attributes are percentages, by the element that has them. */
const percentages = new Map<string, Set<string>>();

/**
 * Adds to what an element already has, so an element may occur in several calls: "tint" ends up
 * with both "val" and "amt".
 */
function add(elements: string, attributes: string) {
  for (const element of elements.split(" ")) {
    const known = percentages.get(element) ?? new Set();
    percentages.set(element, known);
    for (const attribute of attributes.split(" ")) known.add(attribute);
  }
}

add("alpha alphaMod alphaOff blue blueMod blueOff green greenMod greenOff", "val");
add("red redMod redOff hueMod lum lumMod lumOff sat satMod satOff shade tint", "val");
add("gs", "pos");
add("fillToRect fillRect srcRect tileRect", "l t r b");
add("outerShdw reflection tile xfrm", "sx sy");
add("normAutofit", "fontScale lnSpcReduction");
add("scrgbClr", "r g b");
add("hslClr hsl", "sat lum");
add("camera", "zoom");
add("alphaBiLevel biLevel", "thresh");
add("alphaModFix tint", "amt");
add("alphaRepl", "a");
add("lum", "bright contrast");
add("reflection", "stA stPos endA endPos");
add("relOff", "tx ty");
add("miter", "lim");
add("ds", "d sp");
add("endParaRPr rPr defRPr", "baseline");

/**
 * The same attribute name may mean something else on another element, so both have to match.
 */
export function isDrawingPercentage(element: string, attribute: string): boolean {
  return percentages.get(element)?.has(attribute) ?? false;
}

type PercentageAttribute = { element: string; attribute: string; value: string };

export function drawingPercentage(
  { element, attribute, value }: PercentageAttribute,
  toStrict = false,
): string {
  if (!isDrawingPercentage(element, attribute))
    throw new Error(
      "This Strict DrawingML percentage is not supported for conversion. The original is unchanged.",
    );
  return toStrict ? percentText(value) : thousandths(value);
}

// Whole numbers of any size, so that no value loses digits before its range is tested.

function percentText(value: string): string {
  // Only whole numbers pass. A value that already has a "%" is refused here.
  if (!/^[+-]?[0-9]+$/.test(value)) throw new Error("Invalid DrawingML percentage.");
  const number = BigInt(value.replace("+", ""));
  // The sign is set apart because whole division would lose it: -1 has size 1, which gives 0 and
  // "001", and so "-0.001%".
  const size = number < 0n ? -number : number;
  // The remainder is padded to three digits before its end zeros go: 12500 leaves "500", then "5",
  // for "12.5%". 50000 leaves nothing, and then no point is written either.
  const fraction = String(size % 1000n)
    .padStart(3, "0")
    .replace(/0+$/, "");
  return `${number < 0n ? "-" : ""}${size / 1000n}${fraction && `.${fraction}`}%`;
}

function thousandths(value: string): string {
  // Digits may be missing on either side of the point, so the next check has to refuse a text with
  // none at all.
  const parts = /^([+-]?)([0-9]*)(?:\.([0-9]*))?%$/.exec(value);
  const [, sign, whole = "", decimals = ""] = parts ?? [];
  if (!parts || whole + decimals === "") throw new Error("Invalid Strict DrawingML percentage.");
  const fraction = decimals.replace(/(?<!0)0+$/, ""); // tried once for each run of zeros
  // Tested after the end zeros are gone, so "1.5000%" passes and "0.0001%" does not. Nothing is
  // rounded.
  if (fraction.length > 3)
    throw new Error(
      "This Strict DrawingML percentage precision is not supported for conversion. The original is unchanged.",
    );
  // Three decimals joined to the whole part multiply by 1000 without a fraction: "12" and "500"
  // make 12500, and ".5%" makes 500.
  const size = BigInt(whole + fraction.padEnd(3, "0"));
  // A BigInt has no negative zero, so "-0%" becomes "0".
  const number = sign === "-" ? -size : size;
  // Wrapping to 32 bits leaves a number unchanged only from -2147483648 to 2147483647.
  if (BigInt.asIntN(32, number) !== number)
    throw new Error("Strict DrawingML percentage overflow.");
  return String(number);
}
