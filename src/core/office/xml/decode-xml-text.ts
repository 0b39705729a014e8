// Decodes an XML text from a stranger. One that its readers could take in different
// ways, or that could grow while it is parsed, is refused.

export type XmlInput = Uint8Array | string | undefined;

export type XmlTextLimits = {
  label?: string; // names the text in refusals
  maxBytes?: number;
};

export const textLimits = { label: "Document XML", maxBytes: 16 * 1024 * 1024 };

type Encoding = "utf-8" | "utf-16le" | "utf-16be";

/** Tells the encoding by the first four bytes. */
export function encodingOf(bytes: Uint8Array): Encoding {
  const start = Buffer.from(bytes.subarray(0, 4)).toString("hex");
  if (/^(0000feff|fffe0000|0000003c|3c000000)$/.test(start))
    throw new Error("UTF-32 XML is not supported.");
  if (/^(fffe|3c00)/.test(start)) return "utf-16le";
  if (/^(feff|003c)/.test(start)) return "utf-16be";
  return "utf-8";
}

const forbiddenCharacters = /[\0-\x08\x0b\x0c\x0e-\x1f\ufffe\uffff]|\p{Surrogate}/u;
const declaration = /^\s*<\?xml\s([^?]*)\?>/i;
const fittingNames: Record<Encoding, string[]> = {
  "utf-8": ["utf-8", "utf8"],
  "utf-16le": ["utf-16", "utf-16le"],
  "utf-16be": ["utf-16", "utf-16be"],
};

/** The text of an XML file without its byte-order mark, once nothing in it is dangerous. */
export function decodeXmlText(
  input: XmlInput,
  { label = textLimits.label, maxBytes = textLimits.maxBytes }: XmlTextLimits = {},
): string {
  const isText = typeof input === "string";
  if (!isText && !(input instanceof Uint8Array)) throw new Error(`Invalid ${label} input.`);
  const size = isText ? Buffer.byteLength(input) : input.length;
  if (size > maxBytes) throw new Error(`${label} exceeds its size limit.`);

  const encoding = isText ? "utf-8" : encodingOf(input);
  const text = isText ? input.replace(/^\ufeff/, "") : decodeStrictly(input, encoding, label);
  if (forbiddenCharacters.test(text)) throw new Error(`Invalid ${label} XML characters.`);

  const declared = declaration.exec(text)?.[1];
  if (declared !== undefined) {
    const named = pseudoAttribute(declared, "encoding")?.toLowerCase();
    if (named !== undefined && !fittingNames[encoding].includes(named))
      throw new Error(`The ${label} encoding declaration does not match its bytes.`);
    if ((pseudoAttribute(declared, "version") ?? "1.0") !== "1.0")
      throw new Error("Only XML 1.0 documents are supported.");
  }
  if (/<!(DOCTYPE|ENTITY)/i.test(text)) throw new Error(`${label} cannot contain XML entities.`);
  return text;
}

function decodeStrictly(bytes: Uint8Array, encoding: Encoding, label: string): string {
  try {
    return new TextDecoder(encoding, { fatal: true }).decode(bytes);
  } catch {
    throw new Error(`Invalid ${label} text encoding. The original is unchanged.`);
  }
}

function pseudoAttribute(declared: string, name: string): string | undefined {
  const found = new RegExp(`(?:^|\\s)${name}\\s*=\\s*(?:"([^"]*)"|'([^']*)')`, "i").exec(declared);
  return found ? (found[1] ?? found[2]) : undefined;
}
