// Switches the tracking of changes on and off in the settings of an imported Word file.

import type { OfficeFiles } from "../../../core/office/office-files";
import { NS, parseOfficeXml } from "../../../core/office/office-xml";
import { packXml } from "../../../core/office/xml/write-xml";
import {
  childrenNamed,
  createElement,
  elements,
  insertBefore,
  removeNode,
} from "../../../core/office/xml/xml-tree";
import { word, wordPart } from "../write/markup";
import { addWordPart } from "./add-parts";

/** The first of the settings are about the view; all others follow this one. */
const beforeTracking = (
  "writeProtection view zoom removePersonalInformation removeDateAndTime doNotDisplayPageBoundaries " +
  "displayBackgroundShape printPostScriptOverText printFractionalCharacterWidth printFormsData " +
  "embedTrueTypeFonts embedSystemFonts saveSubsetFonts saveFormsData mirrorMargins " +
  "alignBordersAndEdges bordersDoNotSurroundHeader bordersDoNotSurroundFooter gutterAtTop " +
  "hideSpellingErrors hideGrammaticalErrors activeWritingStyle proofState formsDesign " +
  "attachedTemplate linkStyles stylePaneFormatFilter stylePaneSortMethod documentType mailMerge " +
  "revisionView"
).split(" ");

export function trackChanges(files: OfficeFiles, enabled: boolean): void {
  const bytes = files.get("word/settings.xml");
  if (!bytes) {
    addWordPart(files, "settings", wordPart("settings", enabled ? word("trackRevisions") : ""));
    return;
  }
  const settings = parseOfficeXml(bytes);
  for (const old of childrenNamed(settings.root, NS.word, "trackRevisions")) removeNode(old);
  const next = elements(settings.root).find(({ local }) => !beforeTracking.includes(local));
  if (enabled) insertBefore(settings.root, createElement(NS.word, "w:trackRevisions"), next);
  files.set("word/settings.xml", packXml(settings));
}
