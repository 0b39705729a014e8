// Reads what the settings of a Word file say of its text.

import type { OfficeFiles } from "../../../core/office/office-files";
import { NS, parseOfficeXml } from "../../../core/office/office-xml";
import { attribute, descendants } from "../../../core/office/xml/xml-tree";
import { enabled, onOff, type ImportIssues } from "./word-values";

export type WordSettings = {
  tracksChanges: boolean;
  hasEvenPages: boolean; // with a header and footer of their own, or none
  showsBackground: boolean;
  dividesWords: boolean;
};

export function readSettings(files: OfficeFiles, issues: ImportIssues): WordSettings {
  const bytes = files.get("word/settings.xml");
  const root = bytes && parseOfficeXml(bytes).root;
  const all = (local: string) => (root ? descendants(root, NS.word, local) : []);
  const isOn = (local: string) => all(local).some(enabled);
  // Without enforcement a protection is only prepared.
  if (all("documentProtection").some((each) => onOff(attribute(each, NS.word, "enforcement"))))
    issues.add("document protection");
  if (all("writeProtection").length > 0) issues.add("document protection");
  if (isOn("mirrorMargins")) issues.add("mirrored margins");
  return {
    tracksChanges: isOn("trackRevisions"),
    hasEvenPages: isOn("evenAndOddHeaders"),
    showsBackground: isOn("displayBackgroundShape"),
    dividesWords: isOn("autoHyphenation"),
  };
}
