// Packs markup as an OpenDocument text, for the tests of its readers.

import { writeOfficeArchive } from "../../../../core/office/zip/write-archive";
import { namespaceDeclarations } from "../vocabulary";

type Markup = {
  body?: string;
  automatic?: string; // styles of the content
  fonts?: string;
  common?: string; // styles of the part "styles.xml"
  pages?: string; // page layouts there
  masters?: string;
};

const names = namespaceDeclarations(
  "office",
  "text",
  "table",
  "style",
  "fo",
  "svg",
  "draw",
  "xlink",
  "loext",
);

export function odtFile(markup: Markup): Uint8Array {
  const { body = "", automatic = "", fonts = "", common = "", pages = "", masters = "" } = markup;
  const content = `<office:document-content${names}><office:font-face-decls>${fonts}</office:font-face-decls><office:automatic-styles>${automatic}</office:automatic-styles><office:body><office:text>${body}</office:text></office:body></office:document-content>`;
  const styles = `<office:document-styles${names}><office:styles>${common}</office:styles><office:automatic-styles>${pages}</office:automatic-styles><office:master-styles>${masters}</office:master-styles></office:document-styles>`;
  return writeOfficeArchive(
    new Map([
      ["content.xml", Buffer.from(content)],
      ["styles.xml", Buffer.from(styles)],
    ]),
  );
}

/** A style with its properties, of any family. */
export function odtStyle(family: string, name: string, properties = "", more = ""): string {
  const kind = family === "paragraph" ? "text" : family;
  const inner = properties && `<style:${kind}-properties ${properties}/>`;
  return `<style:style style:family="${family}" style:name="${name}" ${more}>${inner}</style:style>`;
}
