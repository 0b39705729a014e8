// Excel writes number formats into the styles of a page, and so do many programs that make
// pages for it: `mso-number-format:"0\\.00"`.

import { formatCodeOf } from "../named-formats";

const longestStyle = 256 * 1024; // characters; the rest of a longer one isn't read

/** An element of a page, by what its attributes say. */
export type PageElement = (attribute: string) => string | undefined;

/** By the classes of a page's cells. */
export function classFormats(styles: readonly string[]): Map<string, string> {
  const formats = new Map<string, string>();
  for (const rule of styles.join("\n").slice(0, longestStyle).split("}")) {
    const [selector = "", declarations = ""] = rule.split("{");
    const format = formatIn(declarations);
    const name = /\.([\w-]+)\s*$/.exec(selector.slice(-100))?.[1];
    if (format && name) formats.set(name, format);
  }
  return formats;
}

/** The format of a cell by its own style or its class. */
export function styledFormat(
  cell: PageElement,
  formats: ReadonlyMap<string, string>,
): string | undefined {
  const own = formatIn(cell("style") ?? "");
  return own ?? formats.get(cell("class") ?? "");
}

const declaration = /mso-number-format:\s*(?:"((?:[^"\\]|\\.)*)"|'((?:[^'\\]|\\.)*)'|([^;]+))/i;

function formatIn(style: string): string | undefined {
  const [, ...written] = declaration.exec(style) ?? [];
  const text = written.find((each) => each !== undefined)?.trim();
  if (!text) return undefined;
  const code = text.replace(/\\(?:([\da-f]{4})|(.))/gi, (_, hex?: string, character?: string) =>
    hex ? String.fromCharCode(parseInt(hex, 16)) : character!,
  );
  return formatCodeOf(code);
}
