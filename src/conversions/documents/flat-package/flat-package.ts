// Word packages as one XML file: each part stands in it as an element, its bytes as
// Base64 where it isn't XML. A copy of ours comes back exactly as it was written.

import { setImmediate as othersTurn } from "node:timers/promises";
import { contentTypeLookup, contentTypesPart } from "../../../core/office/content-types";
import { failOverLimits, limits } from "../../../core/office/limits";
import type { OfficeFiles } from "../../../core/office/office-files";
import { contentTypesNamespace, parseOfficeXml } from "../../../core/office/office-xml";
import { documentStatePart } from "../../../core/office/state-part";
import { parseLargeXml } from "../../../core/office/xml/bounded-xml";
import { elementText, escapeAttribute } from "../../../core/office/xml/write-xml";
import {
  attribute,
  descendants,
  elements,
  textContent,
  type XmlDocument,
  type XmlElement,
} from "../../../core/office/xml/xml-tree";
import type { RichDocument } from "../../../documents/model/rich-document";
import { addDocumentState } from "../../../documents/word/document-state";
import { readEditableParts, type DocumentReadResult } from "../../../documents/word/read-document";
import { freshParts } from "../../../documents/word/write-document";
import { xmlPart } from "../xml-part";

export const flatPackage = "http://schemas.microsoft.com/office/2006/xmlPackage";

type Part = { name: string; type: string; bytes: Uint8Array };

export function readFlatPackage({ root }: XmlDocument): DocumentReadResult {
  const parts: Part[] = [];
  const names = new Set<string>();
  let size = 0;
  for (const element of descendants(root, flatPackage, "part")) {
    const part = readPart(element);
    if (part.name === "" || /\.\.|\\/.test(part.name) || names.has(part.name))
      throw new Error("Invalid Flat Open XML part.");
    names.add(part.name);
    // Parts can stand in each other, and would be unpacked once for each part around them.
    size += part.bytes.length;
    if (size > limits.total) failOverLimits();
    parts.push(part);
  }
  return {
    ...readEditableParts(packageOf(parts)),
    preserveArchive: false,
    reason: "Converted Flat Open XML copy. The original XML is unchanged.",
  };
}

function readPart(element: XmlElement): Part {
  return {
    name: attribute(element, flatPackage, "name").replace(/^\//, ""),
    type: attribute(element, flatPackage, "contentType"),
    bytes: partBytes(elements(element)[0]),
  };
}

function partBytes(data: XmlElement | undefined): Uint8Array {
  const root = elements(data)[0];
  if (data?.local === "xmlData" && root) return xmlPart(root);
  if (data?.local === "binaryData") return Buffer.from(textContent(data), "base64");
  throw new Error("Invalid Flat Open XML content.");
}

/** The parts with a list of their types, which flat files don't have. */
function packageOf(parts: readonly Part[]): OfficeFiles {
  const types = parts.map(
    ({ name, type }) =>
      `<Override PartName="/${escapeAttribute(name)}" ContentType="${escapeAttribute(type)}"/>`,
  );
  const list = `<Types xmlns="${contentTypesNamespace}">${types.join("")}</Types>`;
  const files: OfficeFiles = new Map(parts.map(({ name, bytes }) => [name, bytes]));
  return files.set(contentTypesPart, Buffer.from(list));
}

/** Between its steps the process may answer the page. */
export async function writeFlatPackage(model: RichDocument): Promise<Uint8Array> {
  const files = freshParts(model, new Date());
  await othersTurn();
  const typeOf = contentTypeLookup(parseOfficeXml(files.get(contentTypesPart)));
  files.delete(contentTypesPart);
  const parts = [...files].map(([name, bytes]) =>
    flatPart(name, typeOf(name) ?? unknownType, bytes),
  );
  await othersTurn();

  // The exact model is bound to the package that reading will put together.
  const state = { name: documentStatePart, type: typeOf(documentStatePart)!, bytes: nothing };
  const rebuilt = packageOf([...parts, state]);
  addDocumentState(rebuilt, model);
  parts.push(flatPart(state.name, state.type, rebuilt.get(state.name)!));
  await othersTurn();
  return Buffer.concat([
    Buffer.from(`<?xml version="1.0"?><?mso-application progid="Word.Document"?>`),
    Buffer.from(`<pkg:package xmlns:pkg="${flatPackage}">`),
    ...parts.flatMap(partMarkup),
    Buffer.from("</pkg:package>"),
  ]);
}

const nothing = new Uint8Array();
const unknownType = "application/octet-stream";
const isXml = ({ type }: { type: string }) => type.endsWith("xml");

/** XML in exactly the form that reading will give it. */
function flatPart(name: string, type: string, bytes: Uint8Array): Part {
  if (!isXml({ type })) return { name, type, bytes };
  return { name, type, bytes: Buffer.from(elementText(parseLargeXml(bytes, "Document XML").root)) };
}

function partMarkup(part: Part): Uint8Array[] {
  const { name, type, bytes } = part;
  const attributes = `pkg:name="/${escapeAttribute(name)}" pkg:contentType="${escapeAttribute(type)}"`;
  const [start, content, end] = isXml(part)
    ? [`<pkg:part ${attributes}><pkg:xmlData>`, bytes, "</pkg:xmlData></pkg:part>"]
    : [
        `<pkg:part ${attributes} pkg:compression="store"><pkg:binaryData>`,
        Buffer.from(Buffer.from(bytes).toString("base64")),
        "</pkg:binaryData></pkg:part>",
      ];
  return [Buffer.from(start), content, Buffer.from(end)];
}
