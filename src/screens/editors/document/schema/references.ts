// Notes, citations and the two blocks that list headings and sources, as HTML copies
// show them. No HTML creates them. How they look while the document is edited is the
// business of their views.

import { Node } from "@tiptap/core";
import { bibliographyLabel, citationLabel } from "../../../../documents/model/references";
import type { CitationAttributes } from "../../../../documents/model/rich-document";
import { hidden } from "./hidden-attribute";

function noteNode(name: "endnote" | "footnote") {
  return Node.create({
    name,
    group: "inline",
    inline: true,
    atom: true,
    addAttributes: () => ({ text: hidden("") }),
    renderHTML: ({ node }) => ["sup", { class: "reference-note", title: node.attrs.text }, "※"],
  });
}

export const Endnote = noteNode("endnote");
export const Footnote = noteNode("footnote");

export const Citation = Node.create({
  name: "citation",
  group: "inline",
  inline: true,
  atom: true,
  addAttributes: () => ({
    key: hidden(""),
    author: hidden(""),
    year: hidden(""),
    title: hidden(""),
    publisher: hidden(""),
  }),
  renderHTML({ node }) {
    const source = node.attrs as CitationAttributes;
    const attributes = { class: "reference-citation", title: bibliographyLabel(source) };
    return ["span", attributes, citationLabel(source)];
  },
});

export const TableOfContents = Node.create({
  name: "tableOfContents",
  group: "block",
  atom: true,
  addAttributes: () => ({ levels: hidden(3) }),
  renderHTML: () => ["section", { "data-reference": "tableOfContents" }, "Contents"],
});

export const Bibliography = Node.create({
  name: "bibliography",
  group: "block",
  atom: true,
  renderHTML: () => ["section", { "data-reference": "bibliography" }, "References"],
});
