// Switches the tracking of changes on and off in the settings of an imported Word file.

import type { OfficeFiles } from "../../../core/office/office-files";
import { NS, parseOfficeXml } from "../../../core/office/office-xml";
import { insertInOrder } from "../../../core/office/xml/ensure-child";
import { wordOrder } from "../../../core/office/xml/word-order";
import { packXml } from "../../../core/office/xml/write-xml";
import { childrenNamed, createElement, removeNode } from "../../../core/office/xml/xml-tree";
import { word, wordPart } from "../write/markup";
import { addWordPart } from "./add-parts";

export function trackChanges(files: OfficeFiles, enabled: boolean): void {
  const bytes = files.get("word/settings.xml");
  if (!bytes) {
    addWordPart(files, "settings", wordPart("settings", enabled ? word("trackRevisions") : ""));
    return;
  }
  const settings = parseOfficeXml(bytes);
  for (const old of childrenNamed(settings.root, NS.word, "trackRevisions")) removeNode(old);
  if (enabled)
    insertInOrder(settings.root, createElement(NS.word, "w:trackRevisions"), wordOrder.settings);
  files.set("word/settings.xml", packXml(settings));
}
