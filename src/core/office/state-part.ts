// Our own files carry their exact model in a part of its own, with a digest of
// every other part. While the digest matches, nobody has changed the file since,
// and the model is what the file says. It proves nothing about who wrote the file:
// whatever the record holds is a stranger's input until it has been checked.

import { modelJson } from "../files/model-json";
import type { DocumentModel } from "../model/document-model";
import { allAtOnce, type Steps } from "../model/steps";
import { archiveDigest } from "./archive-digest";
import { decodeBase64, encodeBase64 } from "./base64";
import type { OfficeFiles } from "./office-files";

export const documentStatePart = "customXml/tamwick-zezavav.xml";
export const workbookStatePart = "customXml/tamwick-workbook.xml";

/** The record of a state part. Its other keys belong to whoever wrote it. */
type StateRecord = { version: 1; digest: string; [key: string]: unknown };

export type StatePart = { part: string; value: StateRecord };

/** The record in a part, whether or not it still fits the package. Damage gives nothing. */
export function readState(files: OfficeFiles, part: string): StateRecord | undefined {
  return allAtOnce(recordSteps(files, part));
}

function* recordSteps(files: OfficeFiles, part: string): Steps<StateRecord | undefined> {
  const bytes = files.get(part);
  const json = bytes && findElement(bufferOf(bytes))?.json;
  if (!json) return undefined;
  yield;
  try {
    const value: unknown = JSON.parse(json.toString("utf8"));
    return isStateRecord(value) ? value : undefined;
  } catch {
    return undefined;
  }
}

function isStateRecord(value: unknown): value is StateRecord {
  return typeof value === "object" && value !== null && "version" in value && value.version === 1;
}

/** The record in a part, if nothing else in the package has changed since it was written. */
export function findState(files: OfficeFiles, part: string): StatePart | undefined {
  return allAtOnce(stateSteps(files, part));
}

/** The same with pauses: the model of a large workbook takes a while. */
export function* stateSteps(files: OfficeFiles, part: string): Steps<StatePart | undefined> {
  const value = yield* recordSteps(files, part);
  yield;
  return value && value.digest === archiveDigest(files, part) ? { part, value } : undefined;
}

/**
 * Makes a record fit the package as it is now. Call it last, and only with a record
 * that was found before the package was changed.
 */
export function rebindState(files: OfficeFiles, state: StatePart | undefined): void {
  if (!state) return;
  const { part, value } = state;
  const record = stateText({ ...value, digest: archiveDigest(files, part) });
  const bytes = bufferOf(files.get(part)!);
  const { start, end } = findElement(bytes)!;
  const pieces = [bytes.subarray(0, start), Buffer.from(record), bytes.subarray(end)];
  files.set(part, Buffer.concat(pieces));
}

/**
 * The whole part for the exact model of a package, whose other parts have to be complete.
 * One that was made elsewhere and only changed here is marked to be preserved.
 */
export function modelState(
  files: OfficeFiles,
  part: string,
  model: DocumentModel,
  { root, preserveArchive = false }: { root: string; preserveArchive?: boolean | undefined },
): Buffer {
  const digest = archiveDigest(files, part);
  const record = { version: 1, ...(preserveArchive ? { preserveArchive } : {}), digest };
  const start = JSON.stringify(record).slice(0, -1);
  return encodeBase64([Buffer.from(`${start},"model":`), ...modelJson(model), Buffer.from("}")], {
    before: `${root}${opening}`,
    after: `${closing}</zezavav>`,
  });
}

/** The `state` element for a record. */
export function stateText(record: Record<string, unknown>): string {
  return `${opening}${Buffer.from(JSON.stringify(record)).toString("base64")}${closing}`;
}

const opening = "<state>";
const closing = "</state>";

/** The first `state` element that holds nothing but Base64, from its first "<" to its last ">". */
function findElement(part: Buffer): { json: Buffer; start: number; end: number } | undefined {
  for (let start = part.indexOf(opening); start >= 0; start = part.indexOf(opening, start + 1)) {
    const content = start + opening.length;
    const next = part.indexOf("<", content);
    const end = next + closing.length;
    if (next <= content || part.toString("latin1", next, end) !== closing) continue;
    const json = decodeBase64(part.subarray(content, next));
    if (json) return { json, start, end };
  }
  return undefined;
}

const bufferOf = ({ buffer, byteOffset, length }: Uint8Array) =>
  Buffer.from(buffer, byteOffset, length);
