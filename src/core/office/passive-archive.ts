// The editors work only on passive files: no macros, controls, embedded objects,
// signatures or attached templates. This is the one test of that rule.

import { contentTypesPart } from "./content-types";
import type { OfficeFiles } from "./office-files";
import { contentTypesNamespace, parseOfficeXml } from "./office-xml";
import { attribute, elements, isElement } from "./xml/xml-tree";

/**
 * Found anywhere in a content type, in any case, so templates and main parts with macros both
 * match.
 */
const activeType = /macroEnabled|vbaProject|activeX|oleObject|digital-signature/i;
/**
 * Has no i flag because it is tested on lower-cased names. It matches whole path segments:
 * "word/embeddings/book.xlsx" is caught, "word/myembeddings/a.xml" is not.
 */
const activePart =
  /(^|\/)(vbaproject\.bin|vbaprojectsignature\.bin|vbadata\.xml|activex|embeddings|_xmlsignatures)(\/|$)/;
/**
 * Looks at the last segment of the type only, so the namespace in front of it makes no difference.
 */
const activeRelationship =
  /(^|\/)(vbaProject|activeXControl|oleObject|attachedTemplate|digital-signature[^/]*)$/i;

const activeContent =
  "Active, macro-enabled, or digitally signed Office files are not supported in this editor.";

/** Returns the same parts, or refuses them. */
export function assertPassiveOfficeArchive(files: OfficeFiles): OfficeFiles {
  // Must come first: it already refuses active Overrides, which is why the loop below needs only
  // the names of the overridden parts.
  const { overrides, defaults } = readContentTypes(files);
  for (const part of files.keys()) {
    const name = part.toLowerCase();
    // Without a dot, lastIndexOf gives -1 and the slice starts at 0, so the whole name is looked
    // up as an extension.
    const extension = name.slice(name.lastIndexOf(".") + 1);
    // An Override outranks the Default of the extension, so the Default counts only for parts
    // without one.
    const typeIsActive = !overrides.has(name) && activeType.test(defaults.get(extension) ?? "");
    if (activePart.test(name) || typeIsActive) throw new Error(activeContent);
  }
  // Relationships are read even when their target lies outside the package, as an attached
  // template may.
  for (const [name, bytes] of files)
    if (name.endsWith(".rels"))
      for (const relationship of elements(parseOfficeXml(bytes, "Office relationships").root))
        if (activeRelationship.test(attribute(relationship, "", "Type")))
          throw new Error(
            "This Office file contains active content or an attached template. The original file is unchanged.",
          );
  return files;
}

/** Content types by lower-cased part name and extension. */
function readContentTypes(files: OfficeFiles) {
  const bytes = files.get(contentTypesPart);
  if (!bytes) throw new Error("Office content types are missing.");
  const { root } = parseOfficeXml(bytes, "Office content types");
  if (!isElement(root, contentTypesNamespace, "Types"))
    throw new Error("Invalid Office content types.");

  const overrides = new Set<string>();
  const defaults = new Map<string, string>();
  for (const entry of elements(root)) {
    const type = attribute(entry, "", "ContentType");
    if (type === "") throw new Error("Invalid Office content type.");
    if (entry.local === "Override") {
      // "/Word/A" and "word/a" both become "word/a", so names that differ only in case count as
      // duplicates.
      const name = attribute(entry, "", "PartName").replace(/^\//, "").toLowerCase();
      if (name === "" || overrides.has(name))
        throw new Error("Duplicate or invalid Office content-type override.");
      // Thrown whether or not the part exists. A Default is only recorded below, and judged once a
      // part relies on it.
      if (activeType.test(type)) throw new Error(activeContent);
      overrides.add(name);
    } else if (entry.local === "Default") {
      const extension = attribute(entry, "", "Extension").toLowerCase();
      if (extension === "" || defaults.has(extension))
        throw new Error("Duplicate or invalid Office content-type default.");
      defaults.set(extension, type);
    } else throw new Error("Invalid Office content-type element.");
  }
  return { overrides, defaults };
}
