// Parses parts for editing. What is wrong with a part is of no use to somebody who
// wants to change a cell, so all refusals become two sentences.

import { fail, hasStatus } from "../../model/fail";
import type { OfficeFiles } from "../office-files";
import { parseOfficeXml } from "../office-xml";
import { parseLargeXml, type XmlVisitor } from "./bounded-xml";
import type { XmlInput } from "./decode-xml-text";
import type { XmlDocument } from "./xml-tree";

export function xml(bytes: XmlInput): XmlDocument {
  return withStatus(() => parseOfficeXml(bytes));
}

/** For parts that grow with the number of cells. */
export function sheetXml(bytes: XmlInput, visitor?: XmlVisitor): XmlDocument {
  return withStatus(() => parseLargeXml(bytes, "Office XML", visitor));
}

export function requiredPart(files: OfficeFiles, name: string): Uint8Array {
  return files.get(name) ?? fail(400, "Required Office part is missing");
}

function withStatus(parse: () => XmlDocument): XmlDocument {
  try {
    return parse();
  } catch (error) {
    if (hasStatus(error)) throw error;
    const aboutEntities = error instanceof Error && error.message.includes("entities");
    return fail(400, aboutEntities ? "XML entities are not supported" : "Invalid Office XML");
  }
}
