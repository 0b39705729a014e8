import { expect, test } from "vitest";
import { parseBoundedXml } from "./bounded-xml";
import { packXml } from "./write-xml";
import {
  append,
  child,
  copyNode,
  createElement,
  createText,
  insertBefore,
  replaceNode,
  setAttribute,
  setChildren,
  type XmlDocument,
} from "./xml-tree";

const xmlText = (document: XmlDocument) => packXml(document).toString();
const roundTrip = (document: XmlDocument) => parseBoundedXml(packXml(document));

test.each([
  `<?xml version="1.0" encoding="UTF-8" standalone="yes"?>\n<!--a--><r xmlns="u"><![CDATA[<]]><?p?><?p q?></r>\n`,
  `<w:a xmlns:w="u:w" w:b="&lt;&amp;&quot;&#9;&#10;&#13;">&lt;&amp;&gt;"&#13;\n</w:a>`,
])("writes what it read: %s", (text) => {
  expect(xmlText(parseBoundedXml(text))).toBe(text);
});

test("declares the namespaces that a moved or created node needs", () => {
  const source = parseBoundedXml(`<w:a xmlns:w="u:w" xmlns:x="u:x"><w:b x:y="1"><c/></w:b></w:a>`);
  const target = parseBoundedXml(`<r xmlns="u:r" xmlns:x="u:other"/>`);
  append(target.root, copyNode(child(source.root, "u:w", "b")!), createElement("", "plain"));
  setAttribute(target.root, "u:new", "bare", "2");
  expect(xmlText(target)).toBe(
    `<r xmlns="u:r" xmlns:x="u:other" ns1:bare="2" xmlns:ns1="u:new">` +
      `<w:b ns2:y="1" xmlns:w="u:w" xmlns:ns2="u:x"><c xmlns=""/></w:b><plain xmlns=""/></r>`,
  );
  expect(child(child(roundTrip(target).root, "u:w", "b"), "", "c")).toBeDefined();
});

test("an element that contradicts its own declaration keeps its namespace", () => {
  const document = parseBoundedXml(`<a xmlns="u:old"><b/></a>`);
  document.root.namespace = "u:new";
  const { root } = roundTrip(document);
  expect([root.namespace, child(root, "u:old", "b")?.namespace]).toEqual(["u:new", "u:old"]);
});

test("nodes stand where they were put, and in one place only", () => {
  const document = parseBoundedXml("<r><a/><b/><c/></r>");
  const { root } = document;
  const [a, b, c] = root.children;
  insertBefore(root, c!, a);
  replaceNode(b!, createText("1"), createElement("", "d", { n: 2 }, ["2"]));
  expect(xmlText(document)).toBe(`<r><c/><a/>1<d n="2">2</d></r>`);
  setChildren(root, [a!, b!]);
  expect(xmlText(document)).toBe("<r><a/><b/></r>");
  expect([c!.parent, b!.parent]).toEqual([undefined, root]);
});
