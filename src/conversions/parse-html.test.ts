/*
 * Parses short sources and writes the tree out as markup again, so that a test can compare it with
 * plain text. Most cases check the repairs that browsers make to broken pages, and one checks the
 * different handling of pages written as XML. The last test checks that parsing is refused once
 * the tree, or the text waiting to enter it, exceeds the given number of nodes.
 */
import { expect, test } from "vitest";
import { htmlAttribute, parseHtml, type HtmlNode } from "./parse-html";

/** What a page holds, written as markup again. */
function markup(node: HtmlNode): string {
  if (node.kind === "comment") return "<!>";
  if (node.kind === "text") return node.text;
  const inner = node.children.map(markup).join("");
  return node.parent ? `<${node.name}>${inner}</${node.name}>` : inner;
}

const bodyOf = (source: string) => {
  // The html element comes last in the document; an XML declaration before it is kept as a
  // comment.
  const [html] = parseHtml(source, { maxNodes: 100 }).children.slice(-1);
  return markup(html!).replace(/^<html><head><\/head><body>|<\/body><\/html>$/g, "");
};

// The two paragraph cases differ by the doctype alone: without one the page is read in quirks
// mode, where a table doesn't close an open paragraph.
test.each([
  ["implied rows", "<table><td>a&amp;b<td>c", /^<table><tbody><tr><td>a&b<\/td><td>c<\/td>/],
  [
    "text that stands between rows",
    "<table>a b<tr><!--x--><td>c</table>",
    /^a b<table><tbody><tr><!>/,
  ],
  ["crossed tags", "<b>1<p>2</b>3", /^<b>1<\/b><p><b>2<\/b>3<\/p>$/],
  ["a paragraph before a table", "<!doctype html><p>a<table>", /^<p>a<\/p><table>/],
  ["a paragraph around a table in old pages", "<p>a<table>", /^<p>a<table>/],
  ["what is shown without scripts", "x<noscript><p>a</noscript>", /^x<noscript><p>a<\/p>/],
  ["templates", "x<template><td>a</template>b", /^x<template><td>a<\/td><\/template>b$/],
])("reads %s as browsers do", (_, source, expected) => {
  expect(bodyOf(source)).toMatch(expected);
});

test("an element that closes itself is empty in a page that is written as XML", () => {
  const page = `<html><head><title lang="en"/></head><body><p><b/>a<br/>b</p></body></html>`;
  expect(bodyOf(`<?xml version="1.0"?>\n${page}`)).toBe(
    "<html><head><title></title></head><body><p><b></b>a<br></br>b</p>",
  );
  // Without the XML declaration the slash means nothing, and the element stays open around the
  // text.
  expect(bodyOf("<b/>a")).toBe("<b>a</b>");
});

test("gives attributes by name", () => {
  const [html] = parseHtml("<html LANG=en>", { maxNodes: 10 }).children;
  expect(html?.kind === "element" && htmlAttribute(html, "lang")).toBe("en");
  expect(html?.kind === "element" && htmlAttribute(html, "dir")).toBeUndefined();
});

test("ends at the first node beyond the bound", () => {
  // The page itself, html, head, body and the text are five.
  expect(() => parseHtml("a", { maxNodes: 5 })).not.toThrow();
  const refusal = "This web document is too complex. The original is unchanged.";
  expect(() => parseHtml("a", { maxNodes: 4 })).toThrow(refusal);
  // Each paragraph opens all 2,000 tags again.
  const tags = Array.from({ length: 2_000 }, (_, i) => `<b id=${i}>`).join("");
  // The ids differ because the parser reopens no more than three identical formatting tags.
  // Unbounded, this would make about four million elements.
  expect(() => parseHtml(`<p>${tags}${"<p>x".repeat(2_000)}`, { maxNodes: 10_000 })).toThrow(
    refusal,
  );
  // These words wait outside the tree, where the node count doesn't see them, so the bound on
  // waiting text has to refuse them.
  expect(() => parseHtml(`<table>${"a ".repeat(100)}`, { maxNodes: 50 })).toThrow(refusal);
});
