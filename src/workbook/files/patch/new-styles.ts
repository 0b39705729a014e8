// A style table for packages that have none, as some programs write them. It goes in with
// the first cell that gets a look.

import { contentTypeLookup } from "../../../core/office/content-types";
import { NS, parseOfficeXml } from "../../../core/office/office-xml";
import {
  append,
  attribute,
  createElement,
  elements,
  type XmlDocument,
} from "../../../core/office/xml/xml-tree";

export const stylesPart = "xl/styles.xml";

const relationshipType = `${NS.relationship}/styles`;
const contentType = "application/vnd.openxmlformats-officedocument.spreadsheetml.styles+xml";

/** With one style, the look that cells have without a table. */
const plainStyles =
  `<styleSheet xmlns="${NS.sheet}">` +
  '<fonts count="1"><font><sz val="11"/><name val="Calibri"/><family val="2"/></font></fonts>' +
  '<fills count="2"><fill><patternFill patternType="none"/></fill>' +
  '<fill><patternFill patternType="gray125"/></fill></fills>' +
  '<borders count="1"><border><left/><right/><top/><bottom/><diagonal/></border></borders>' +
  '<cellStyleXfs count="1"><xf numFmtId="0" fontId="0" fillId="0" borderId="0"/></cellStyleXfs>' +
  '<cellXfs count="1"><xf numFmtId="0" fontId="0" fillId="0" borderId="0" xfId="0"/></cellXfs>' +
  '<cellStyles count="1"><cellStyle name="Normal" xfId="0" builtinId="0"/></cellStyles>' +
  "</styleSheet>";

/** Nothing where the package keeps its table in an unusual place. */
export function newStyles(relationships: XmlDocument): XmlDocument | undefined {
  const isElsewhere = styleRelationships(relationships).some(
    (each) => !["styles.xml", `/${stylesPart}`].includes(attribute(each, "", "Target")),
  );
  return isElsewhere ? undefined : parseOfficeXml(plainStyles);
}

/** Makes the part known to the workbook and to the package, unless they only miss it. */
export function enterStyles(relationships: XmlDocument, types: XmlDocument): void {
  if (styleRelationships(relationships).length === 0) {
    const ids = new Set(elements(relationships.root).map((each) => attribute(each, "", "Id")));
    let id = "rIdTamwickStyles";
    while (ids.has(id)) id += "x";
    const target = { Id: id, Type: relationshipType, Target: "styles.xml" };
    append(relationships.root, createElement(NS.package, "Relationship", target));
  }
  if (contentTypeLookup(types)(stylesPart) === contentType) return;
  const override = { PartName: `/${stylesPart}`, ContentType: contentType };
  append(types.root, createElement(types.root.namespace, "Override", override));
}

function styleRelationships({ root }: XmlDocument) {
  return elements(root).filter((each) => attribute(each, "", "Type").endsWith("/styles"));
}
