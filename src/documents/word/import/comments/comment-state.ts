// What newer Word files keep of a comment outside the comment: whether it is done,
// whom it answers, an id that lasts, and its date in UTC.

import type { OfficeFiles } from "../../../../core/office/office-files";
import { parseOfficeXml } from "../../../../core/office/office-xml";
import {
  attribute,
  elements,
  isElement,
  type XmlElement,
} from "../../../../core/office/xml/xml-tree";
import { w15, w16cex, w16cid } from "../../namespaces";
import { hasOnly, type ImportIssues } from "../word-values";

/** A state part's entries, found by the upper-cased value of one attribute. */
type StateEntries = Map<string, XmlElement>;

type StatePart = {
  part: string;
  namespace: string;
  root: string;
  entry: string;
  key: string;
  allowed: string[]; // attributes
};

const extended: StatePart = {
  part: "word/commentsExtended.xml",
  namespace: w15,
  root: "commentsEx",
  entry: "commentEx",
  key: "paraId",
  allowed: ["paraId", "paraIdParent", "done"],
};
const ids: StatePart = {
  part: "word/commentsIds.xml",
  namespace: w16cid,
  root: "commentsIds",
  entry: "commentId",
  key: "paraId",
  allowed: ["paraId", "durableId"],
};
const extensible: StatePart = {
  part: "word/commentsExtensible.xml",
  namespace: w16cex,
  root: "commentsExtensible",
  entry: "commentExtensible",
  key: "durableId",
  allowed: ["durableId", "dateUtc", "intelligentPlaceholder"],
};

export type CommentState = {
  extended: StateEntries; // by paragraph id
  ids: StateEntries; // by paragraph id
  extensible: StateEntries; // by durable id
};

export function readCommentState(files: OfficeFiles, issues: ImportIssues): CommentState {
  return {
    extended: records(files, extended, issues),
    ids: records(files, ids, issues),
    extensible: records(files, extensible, issues),
  };
}

/** Paragraph ids and durable ids. Their case doesn't matter. */
export function hexId(text: string): string | undefined {
  return /^[0-9a-f]{8}$/i.test(text) ? text.toUpperCase() : undefined;
}

function records(files: OfficeFiles, state: StatePart, issues: ImportIssues): StateEntries {
  const entries: StateEntries = new Map();
  const bytes = files.get(state.part);
  if (!bytes) return entries;
  const { root } = parseOfficeXml(bytes, "Word comment state");
  if (!isElement(root, state.namespace, state.root)) {
    issues.add("invalid Word comment state");
    return entries;
  }

  for (const entry of elements(root)) {
    if (!isElement(entry, state.namespace, state.entry) || elements(entry).length > 0) {
      issues.add("unsupported Word comment state extension");
      continue;
    }
    const key = hexId(attribute(entry, state.namespace, state.key));
    if (!key || entries.has(key)) {
      issues.add("invalid or duplicate Word comment state identifier");
      continue;
    }
    if (!hasOnly(entry, state.allowed, state.namespace))
      issues.add("unsupported Word comment state attribute");
    entries.set(key, entry);
  }
  return entries;
}
