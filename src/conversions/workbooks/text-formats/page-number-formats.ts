// Excel writes number formats into the styles of a page, and so do many programs that make
// pages for it: `mso-number-format:"0\\.00"`.

import { htmlAttribute, type HtmlElement } from "../../parse-html";
import { formatCodeOf } from "../xml-2003/excel-xml";

const longestStyle = 256 * 1024; // characters; the rest of a longer one isn't read

/** By the classes of a page's cells. */
export function classFormats(styles: readonly HtmlElement[]): Map<string, string> {
  const formats = new Map<string, string>();
  const text = styles
    .flatMap(({ children }) => children.map((node) => (node.kind === "text" ? node.text : "")))
    .join("\n")
    .slice(0, longestStyle);
  for (const rule of text.split("}")) {
    const [selector = "", declarations = ""] = rule.split("{");
    const format = formatIn(declarations);
    const name = /\.([\w-]+)\s*$/.exec(selector.slice(-100))?.[1];
    if (format && name) formats.set(name, format);
  }
  return formats;
}

/** The format of a cell by its own style or its class. */
export function styledFormat(
  cell: HtmlElement,
  formats: ReadonlyMap<string, string>,
): string | undefined {
  const own = formatIn(htmlAttribute(cell, "style") ?? "");
  return own ?? formats.get(htmlAttribute(cell, "class") ?? "");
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
