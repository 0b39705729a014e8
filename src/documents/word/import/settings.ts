// Reads what the settings of a Word file say of its text.

import type { OfficeFiles } from "../../../core/office/office-files";
import { NS, parseOfficeXml } from "../../../core/office/office-xml";
import { attribute, descendants } from "../../../core/office/xml-tree";
import { enabled, onOff, type ImportIssues } from "./word-values";

export type WordSettings = { tracksChanges: boolean };

export function readSettings(files: OfficeFiles, issues: ImportIssues): WordSettings {
  const bytes = files.get("word/settings.xml");
  if (!bytes) return { tracksChanges: false };
  const { root } = parseOfficeXml(bytes);
  const all = (local: string) => descendants(root, NS.word, local);
  // Without enforcement a protection is only prepared.
  if (all("documentProtection").some((each) => onOff(attribute(each, NS.word, "enforcement"))))
    issues.add("document protection");
  if (all("mirrorMargins").some(enabled)) issues.add("mirrored margins");
  return { tracksChanges: all("trackRevisions").some(enabled) };
}
