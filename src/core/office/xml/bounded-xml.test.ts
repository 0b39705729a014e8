import { expect, test } from "vitest";
import { parseBoundedXml, parseLargeXml } from "./bounded-xml";
import { decodeXmlText } from "./decode-xml-text";
import { attribute, elements, textContent } from "./xml-tree";

const utf16 = (text: string) => Buffer.from(`\ufeff${text}`, "utf16le");
const nested = (depth: number) => "<a>".repeat(depth) + "</a>".repeat(depth);
const attributes = (count: number) =>
  Array.from({ length: count }, (_, n) => ` a${n}="1"`).join("");

test("keeps everything around and inside the root", () => {
  const { prolog, root, epilog } = parseBoundedXml(
    utf16(
      `<?xml version="1.0" encoding='UTF-16'?>\n<!--before--><a:r xmlns:a="u:a" xmlns="u:d" a:x="1" y="2">` +
        `one &amp; <![CDATA[<two>]]><b/><?go on?></a:r>\n<?end?>`,
    ),
  );
  expect(prolog).toMatchObject([
    { kind: "instruction", target: "xml", text: `version="1.0" encoding='UTF-8'` },
    { kind: "text", text: "\n" },
    { kind: "comment", text: "before" },
  ]);
  expect(root).toMatchObject({ name: "a:r", local: "r", namespace: "u:a" });
  expect(attribute(root, "u:a", "x") + attribute(root, "", "y")).toBe("12");
  expect(textContent(root)).toBe("one & <two>");
  expect(elements(root)).toMatchObject([{ name: "b", namespace: "u:d", parent: root }]);
  expect(root.children.at(-1)).toMatchObject({ kind: "instruction", target: "go", text: "on" });
  expect(epilog).toMatchObject([{ text: "\n" }, { target: "end", text: "" }]);
});

test.each<[string, unknown]>([
  ["Invalid XML input.", undefined],
  ["UTF-32 XML is not supported.", Buffer.from("3c000000", "hex")],
  ["Invalid XML text encoding.", Buffer.from("3c61ff2f3e", "hex")],
  ["Invalid XML XML characters.", "<a>\0</a>"],
  ["Invalid XML XML characters.", "<a>\ud800</a>"],
  ["The XML encoding declaration", `<?xml version="1.0" encoding="windows-1252"?><a/>`],
  ["Only XML 1.0 documents are supported.", `<?xml version="1.1"?><a/>`],
  ["XML cannot contain XML entities.", `<!doctype a><a/>`],
  ["XML cannot contain XML entities.", `<a><!-- <!ENTITY --></a>`],
  ["XML attributes exceed their safe limit.", `<a${attributes(257)}/>`],
  ["XML is nested too deeply.", nested(65)],
  ["Invalid XML.", ` <?xml version="1.0"?><a/>`],
  ["Invalid XML.", "<a>"],
  ["Invalid XML.", "<a/><b/>"],
  ["Invalid XML.", ""],
  ["Invalid XML.", "<p:a/>"],
  ["Invalid XML.", `<a xmlns:p="u" xmlns:q="u" p:x="" q:x=""/>`],
  ["Invalid XML.", `<a xmlns:p=""/>`],
  ["Invalid XML.", "<a x='1' x='2'/>"],
  ["Invalid XML.", "<a>&nbsp;</a>"],
  ["Invalid XML.", "<a/><![CDATA[x]]>"],
  ["Invalid XML.", "<a><?b:c d?></a>"],
])("refuses: %s", (sentence, input) => {
  expect(() => parseBoundedXml(input as string, { label: "XML" })).toThrow(sentence);
});

test("counts nodes, and tests the budget before the text", () => {
  expect(parseBoundedXml("<a>x</a>", { maxNodes: 3 }).root.local).toBe("a");
  expect(() => parseBoundedXml("<a>x<!----></a>", { maxNodes: 3 })).toThrow(
    "Document XML structure exceeds its safe limit.",
  );
  for (const maxNodes of [0, 1.5, 200_001])
    expect(() => parseBoundedXml(undefined, { maxNodes })).toThrow("Invalid XML node budget.");
  expect(() => decodeXmlText("<a/>", { maxBytes: 3 })).toThrow("exceeds its size limit.");
});

test("just within the limits", () => {
  parseBoundedXml(`<a${attributes(256)}/>`);
  parseBoundedXml(nested(64));
});

test("takes a full worksheet in the wordiest form that is in use", () => {
  const row = (n: number) =>
    `<row r="${n}" customFormat="false" ht="12.8" hidden="false" customHeight="false" ` +
    `outlineLevel="0" collapsed="false"><c r="A${n}" s="0" t="n"><f aca="false">1</f><v>1</v></c></row>`;
  const rows = Array.from({ length: 20_000 }, (_, n) => row(n + 1)).join("");
  const sheet = `<worksheet><sheetData>${rows}</sheetData></worksheet>`;
  expect(() => parseBoundedXml(sheet, { maxNodes: 200_000 })).toThrow("attributes exceed");
  expect(elements(elements(parseLargeXml(sheet, "Sheet").root)[0])).toHaveLength(20_000);
});
