// Small packages written out as text, so that a test shows its whole fixture.

import type { OfficeFiles } from "../office-files";
import { contentTypesNamespace, NS } from "../office-xml";

/** Parts by name; texts become UTF-8. Without content types, the usual defaults are added. */
export function packageOf(parts: Record<string, string | Uint8Array>): OfficeFiles {
  return new Map(
    Object.entries({ "[Content_Types].xml": contentTypes(), ...parts }).map(([name, part]) => [
      name,
      Buffer.from(part),
    ]),
  );
}

/** Overrides by part name, with defaults for "xml" and "rels". */
export function contentTypes(overrides: Record<string, string> = {}, more = ""): string {
  const entries = Object.entries(overrides).map(
    ([part, type]) => `<Override PartName="/${part}" ContentType="${type}"/>`,
  );
  return (
    `<Types xmlns="${contentTypesNamespace}"><Default Extension="xml" ContentType="application/xml"/>` +
    `<Default Extension="rels" ContentType="application/vnd.openxmlformats-package.relationships+xml"/>` +
    `${more}${entries.join("")}</Types>`
  );
}

/** A relationships part: ids with the last segment of their type and their target. */
export function relationships(entries: Record<string, [type: string, target: string]>): string {
  const list = Object.entries(entries).map(
    ([id, [type, target]]) =>
      `<Relationship Id="${id}" Type="${NS.relationship}/${type}" Target="${target}"/>`,
  );
  return `<Relationships xmlns="${NS.package}">${list.join("")}</Relationships>`;
}

export function partText(files: OfficeFiles, name: string): string {
  return Buffer.from(files.get(name) ?? "").toString("utf8");
}
