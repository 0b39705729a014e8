// The settings of a document, and its properties as file managers show them.

import { xmlDeclaration } from "../../../core/office/new-package";
import { escapeText } from "../../../core/office/xml/write-xml";
import type { FullReview } from "../../model/review-state";
import { word, wordPart } from "./markup";
import { noteSettings } from "./notes";
import { ordered } from "./properties";
import type { WordPackage } from "./word-package";
import type { Writing } from "./writing";

/** Without this version Word opens the file in the mode of an older one. */
const compatibility = word("compatSetting", {
  name: "compatibilityMode",
  uri: "http://schemas.microsoft.com/office/word",
  val: 15,
});

export function settingsPart({ enabled }: FullReview, writing: Writing): string {
  const { footnotes, endnotes } = writing;
  return wordPart(
    "settings",
    ordered("settings", {
      trackRevisions: enabled ? {} : undefined,
      updateFields: { val: "true" },
      footnotePr: footnotes.length > 0 ? noteSettings("footnote") : undefined,
      endnotePr: endnotes.length > 0 ? noteSettings("endnote") : undefined,
      compat: word("compat", {}, compatibility),
    }),
  );
}

const metadata = "http://schemas.openxmlformats.org/package/2006";

export function addCoreProperties(target: WordPackage, title: string, now: Date): void {
  const time = `${now.toISOString().slice(0, 19)}Z`;
  const line = title.replace(/[\x00-\x1f]+/g, " "); // not all of them fit in XML
  const date = (name: string) =>
    `<dcterms:${name} xsi:type="dcterms:W3CDTF">${time}</dcterms:${name}>`;
  target.addTyped(
    "docProps/core.xml",
    "application/vnd.openxmlformats-package.core-properties+xml",
    `${xmlDeclaration}<cp:coreProperties xmlns:cp="${metadata}/metadata/core-properties"` +
      ` xmlns:dc="http://purl.org/dc/elements/1.1/" xmlns:dcterms="http://purl.org/dc/terms/"` +
      ` xmlns:xsi="http://www.w3.org/2001/XMLSchema-instance">` +
      `<dc:title>${escapeText(line)}</dc:title><dc:creator>Tamwick Zezavav</dc:creator>` +
      `${date("created")}${date("modified")}</cp:coreProperties>`,
  );
  target.relate("", {
    type: `${metadata}/relationships/metadata/core-properties`,
    target: "docProps/core.xml",
  });
}
