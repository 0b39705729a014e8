// Word files in other programs, and theirs here. LibreOffice shows what we wrote, with the
// same list numbers, notes, comments and changes; python-docx reads the same paragraphs;
// and what either of them saves comes back whole or says what it holds besides.

import { parseLargeXml } from "../../src/core/office/xml/bounded-xml";
import type { XmlNode } from "../../src/core/office/xml/xml-tree";
import { readOfficeArchive } from "../../src/core/office/zip/read-archive";
import type { SourcePackage } from "../../src/core/model/document-session";
import { sameDocument } from "../../src/documents/model/canonical";
import { textOf } from "../../src/documents/model/references";
import type { RichDocument } from "../../src/documents/model/rich-document";
import {
  documentOf,
  everything,
  heading,
  paragraph,
  row,
} from "../../src/documents/testing/documents";
import { editorCopy } from "../../src/documents/testing/editor-copy";
import { longDocument } from "../../src/documents/testing/long-document";
import { documentFiles } from "../../src/documents/word/document-files";
import { readRichDocument } from "../../src/documents/word/read-document";
import { writeRichDocument } from "../../src/documents/word/write-document";
import { check } from "./lib/check";
import { convertedByLibreOffice, inPython } from "./lib/other-programs";

// ── Our files there ──────────────────────────────────────────────────────────

const file = await writeRichDocument(everything);

/** As LibreOffice numbers it. Line ends stand for cells and paragraphs alike. */
const shownText = `Contents|Marks & <markup>|Review|Paragraphs|Lists|Tables|Pictures|
Marks & <markup>|bold italic both underlined struck x2 H2O const x = 1;|coloured automatic a link or a letter|
Text with a tab\tand a break|  blanks at both ends  1i(Curie, 1911)(Noether, 1918)(Curie, 1911)|
Review|Commented twice and once inserted deleted inserted|
Paragraphs|centred|to the right|justified|hanging|kept together|if (a < b)|  go();|quoted|
Lists|• a bullet|its second paragraph|• with a list in it|4. four|5. five|•|
Tables|A|B and C|A2 and A3|B2|C2|B3|C3|beside an empty cell|
Pictures|References|Curie (1911). Radioactivity. Gauthier.|Noether (1918). Invariants.`;

const text = convertedByLibreOffice(file, "docx", "txt:Text (encoded):UTF8").toString("utf8");
const lines = text.replace("\ufeff", "").split(/\r?\n/);
check(
  "LibreOffice shows the text with its list numbers",
  lines.filter((line) => line.trim() !== "").map((line) => line.replace(/^ {4,}/, "").trimEnd()),
  shownText
    .replaceAll("|\n", "|")
    .split("|")
    .map((line) => line.trimEnd()),
);

const contents = { type: "tableOfContents", attrs: { levels: 3 } } as const;
const beginsWithContents = documentOf(
  { type: "table", content: [row({ type: "tableCell", content: [contents] })] },
  heading(1, "One"),
);
check(
  "LibreOffice opens a file that begins with contents in a table",
  convertedByLibreOffice(
    await writeRichDocument(beginsWithContents),
    "docx",
    "txt:Text (encoded):UTF8",
  )
    .toString("utf8")
    .match(/\w+/g),
  ["Contents", "One", "One"],
);

/** Text with notes and comments in brackets, and changes in braces. */
function annotated(node: XmlNode): string {
  if (node.kind !== "element") return node.kind === "text" ? node.text : "";
  const content = node.children.map(annotated).join("");
  switch (node.name) {
    case "text:note-body":
      return `[${content.trim()}]`;
    case "office:annotation":
      return `[${content.trim()}]`;
    case "text:change-start":
      return "{";
    case "text:change-end":
      return "}";
    case "dc:creator":
      return `${content}: `;
    case "dc:date":
    case "meta:creator-initials":
    case "text:note-citation":
      return "";
    default:
      return content;
  }
}
const openDocument = convertedByLibreOffice(file, "docx", "fodt");
const shown = annotated(parseLargeXml(openDocument, "OpenDocument").root).replace(/\s+/g, " ");
for (const [claim, expected] of Object.entries({
  notes: "[A footnote. Its second line.][An endnote & more.]",
  comments:
    "[Ada Lovelace: It is.][Grace Hopper: Is this right? source one two]Commented " +
    "[Ada Lovelace: Done last week]twice and once",
  changes: "{ inserted}{ deleted}{ inserted}",
}))
  check(`LibreOffice shows the ${claim}`, shown.includes(expected) || shown, true);

const long = longDocument({ pictures: 1 });
const { printed, file: touched } = inPython(
  `d = docx.Document(path)
print(json.dumps(["".join(t.text for t in p._p.iter() if t.tag[-2:] == "}t" or t.tag[-7:] == "delText") for p in d.paragraphs]))
d.save(path)`,
  await writeRichDocument({ ...long, doc: { ...long.doc, content: long.doc.content!.slice(1) } }),
);
check(
  "python-docx reads the same paragraphs",
  JSON.parse(printed),
  long.doc.content!.slice(1).map(textOf),
);

// ── Their files here ─────────────────────────────────────────────────────────

const textsOf = ({ doc }: RichDocument) => doc.content!.map(textOf);

const back = readRichDocument(touched);
check("what python-docx saved again is still editable", back.reason, undefined);
check("and has the same text", textsOf(back.model), textsOf(long).slice(1));
check("and the same comments", back.model.review?.comments?.length, long.review?.comments?.length);

const touchedToo = inPython("docx.Document(path).save(path)", file).file;
check(
  "contents and quotes are all that another program's save makes read-only",
  readRichDocument(touchedToo).reason?.split(". ")[0],
  "This Word file stays read-only to preserve document content: sdt; paragraph formatting: pBdr",
);

const theirs = inPython(
  `d = docx.Document()
p = d.add_paragraph("We agreed to ")
p.add_run("meet again").bold = True
p.add_run(" on Monday.")
d.save(path)`,
).file;
const opened = readRichDocument(theirs);
check("a plain document of python-docx is editable", opened.editable, true);

let source: SourcePackage<RichDocument> = { archive: theirs, model: opened.model };
const save = async (model: RichDocument) => {
  const archive = await documentFiles.write(model, source);
  source = { archive, model };
};
await save(editorCopy(opened.model, { Monday: "Tuesday" }));
const before = readOfficeArchive(theirs);
const changed = [...readOfficeArchive(source.archive)]
  .filter(([name, bytes]) => Buffer.compare(before.get(name)!, bytes) !== 0)
  .map(([name]) => name);
check("a changed word changes only the body", changed, ["word/document.xml"]);

for (const words of ["one", "two", "three"])
  await save({
    ...source.model,
    doc: documentOf(...source.model.doc.content!, paragraph(words)).doc,
  });
const read = inPython(
  `print(json.dumps([p.text for p in docx.Document(path).paragraphs]))`,
  source.archive,
);
check(
  "after three larger edits python-docx reads it",
  JSON.parse(read.printed),
  textsOf(source.model),
);
const convertedText = convertedByLibreOffice(source.archive, "docx", "txt:Text (encoded):UTF8");
check(
  "and LibreOffice shows it",
  convertedText.toString("utf8").replace("\ufeff", "").trim().split(/\r?\n/),
  textsOf(source.model),
);

const foreign = readRichDocument(convertedByLibreOffice(file, "docx", "docx"));
check("a file of LibreOffice opens read-only", foreign.editable, false);
check("with its text", textsOf(foreign.model).includes("kept together"), true);
console.log(`     ${foreign.reason}`);
check("an own file opens as it was", sameDocument(readRichDocument(file).model, everything), true);
