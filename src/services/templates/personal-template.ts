// A template that the user saved from an open file: one JSON file, named after its id.

import { withKindsInCells } from "../../core/model/cell-kinds";
import type { DocumentModel } from "../../core/model/document-model";
import { entryAt } from "../../core/files/entry-at";
import { readRegularFile } from "../../core/files/read-regular-file";
import { isRecord } from "../../core/model/is-record";

const longestName = 80; // in UTF-16 units
const largestModel = 6 * 1024 * 1024; // bytes, what an open file may have
const frame = 1024; // bytes around the model: version, id and name

export type PersonalTemplate = { version: 1; id: string; name: string; model: DocumentModel };

/** What the file says. Its model is still to be checked. */
export function readPersonalTemplate(file: string, id: string): PersonalTemplate {
  const maxBytes = largestModel + frame;
  const found = entryAt(file);
  if (!found?.isFile() || found.size > maxBytes)
    throw new Error("This template is not a regular supported file.");
  const template = parsed(readRegularFile(file, { maxBytes, expected: found }));
  const { version, name, model } = template;
  const isTemplate =
    version === 1 && template.id === id && typeof name === "string" && hasRightLength(name);
  if (!isTemplate) throw invalid();
  return { version, id, name, model: withKindsInCells(model as DocumentModel) };
}

/** The name without the spaces around it, which count as long as they are there. */
export function templateName(name: unknown): string {
  if (typeof name !== "string" || !name.trim() || !hasRightLength(name) || /[\0-\x1f]/.test(name))
    throw new Error(`Use a template name of 1–${longestName} characters.`);
  return name.trim();
}

const hasRightLength = (name: string) => name.length > 0 && name.length <= longestName;

function parsed(bytes: Uint8Array): Record<string, unknown> {
  try {
    const value: unknown = JSON.parse(new TextDecoder().decode(bytes));
    if (isRecord(value)) return value;
  } catch {
    // The same sentence holds for all that no template says.
  }
  throw invalid();
}

const invalid = () => new Error("This template is invalid.");
