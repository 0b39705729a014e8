// Short ways to write WordprocessingML. Names without a prefix belong to Word's main
// namespace; all values are escaped.

import { xmlDeclaration } from "../../../core/office/new-package";
import { NS } from "../../../core/office/office-xml";
import { escapeAttribute, escapeText } from "../../../core/office/xml/write-xml";
import { compatibility, w14 } from "../namespaces";

export type Attributes = Record<string, string | number | undefined>;

/** An element with its finished content. Undefined attributes are left out. */
export function word(name: string, attributes: Attributes = {}, content = ""): string {
  const tag = prefixed(name);
  let start = `<${tag}`;
  for (const key in attributes) {
    const value = attributes[key];
    if (value !== undefined) start += ` ${prefixed(key)}="${escapeAttribute(String(value))}"`;
  }
  return content === "" ? `${start}/>` : `${start}>${content}</${tag}>`;
}

const prefixed = (name: string) => (name.includes(":") ? name : `w:${name}`);

/** A whole part. Programs that don't know Word's additions are told to pass them over. */
export function wordPart(root: string, content: string): string {
  return (
    `${xmlDeclaration}<w:${root} xmlns:w="${NS.word}" xmlns:r="${NS.relationship}" xmlns:w14="${w14}"` +
    ` xmlns:mc="${compatibility}" mc:Ignorable="w14">` +
    `${content}</w:${root}>`
  );
}

/** The content of a run. Word shows line ends and tabs only as elements of their own. */
export function runText(text: string, { deleted = false } = {}): string {
  const tag = deleted ? "w:delText" : "w:t";
  const written = (piece: string) => {
    if (piece === "") return "";
    if (piece === "\t") return "<w:tab/>";
    if (/^[\r\n]/.test(piece)) return "<w:br/>";
    return `<${tag} xml:space="preserve">${escapeText(piece)}</${tag}>`;
  };
  return /[\t\r\n]/.test(text)
    ? text
        .split(/(\t|\r\n|\r|\n)/)
        .map(written)
        .join("")
    : written(text);
}

export function plainRun(text: string): string {
  return `<w:r>${runText(text)}</w:r>`;
}
