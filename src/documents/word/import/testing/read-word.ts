// Imports small Word files that a test writes out as markup.

import { NS } from "../../../../core/office/office-xml";
import { wordFiles } from "../../../../core/office/testing/own-package";
import { drawingInText, drawingMain, drawingPicture } from "../../drawings";
import { w14 } from "../../namespaces";
import { importWordDocument } from "../import-document";

const namespaces = Object.entries({
  w: NS.word,
  r: NS.relationship,
  w14,
  a: drawingMain,
  wp: drawingInText,
  pic: drawingPicture,
  x: "urn:another-program",
})
  .map(([prefix, namespace]) => `xmlns:${prefix}="${namespace}"`)
  .join(" ");

const roots = {
  styles: "styles",
  settings: "settings",
  numbering: "numbering",
  comments: "comments",
  footnotes: "footnotes",
  endnotes: "endnotes",
  header1: "hdr",
  footer1: "ftr",
};

export type WordParts = {
  /** What stands in the root elements of Word's own parts. */
  [Part in keyof typeof roots]?: string;
} & {
  section?: string; // the properties of the page
  links?: Record<string, [type: string, target: string]>; // external where they are addresses
  files?: Record<string, string | Uint8Array>;
};

export function wordPackage(body: string, parts: WordParts = {}) {
  const { section = "", links = {}, files = {}, ...own } = parts;
  const relationships = Object.entries(links).map(([id, [type, target]]) => {
    const mode = target.includes(":") ? ` TargetMode="External"` : "";
    return `<Relationship Id="${id}" Type="${NS.relationship}/${type}" Target="${target}"${mode}/>`;
  });
  const text = body + (section && `<w:sectPr>${section}</w:sectPr>`);
  const written = wordFiles("", {
    "word/document.xml": `<w:document ${namespaces}><w:body>${text}</w:body></w:document>`,
    "word/_rels/document.xml.rels": `<Relationships xmlns="${NS.package}">${relationships.join("")}</Relationships>`,
  });
  for (const [name, content] of Object.entries(own)) {
    const root = `w:${roots[name as keyof typeof roots]}`;
    written.set(`word/${name}.xml`, Buffer.from(`<${root} ${namespaces}>${content}</${root}>`));
  }
  for (const [name, content] of Object.entries(files)) written.set(name, Buffer.from(content));
  return written;
}

export function readWord(body: string, parts?: WordParts) {
  const { model, issues } = importWordDocument(wordPackage(body, parts));
  return { ...model, blocks: model.doc.content!, issues };
}

/** What keeps the file read-only. */
export function phrases(body: string, parts?: WordParts): string[] {
  return readWord(body, parts).issues;
}

// ── Markup ───────────────────────────────────────────────────────────────────

export const p = (content = "", properties = "") =>
  `<w:p>${properties && `<w:pPr>${properties}</w:pPr>`}${content}</w:p>`;

export const r = (text: string, properties = "") =>
  `<w:r>${properties && `<w:rPr>${properties}</w:rPr>`}<w:t xml:space="preserve">${text}</w:t></w:r>`;

/** An element with a value, or without one. */
export const w = (name: string, val?: string | number) =>
  val === undefined ? `<w:${name}/>` : `<w:${name} w:val="${val}"/>`;
