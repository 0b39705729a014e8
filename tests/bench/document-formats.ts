// Documents in other formats: opening and writing some 300 pages, beside LibreOffice and our
// own Word files, and what the worst files of 10 MiB cost.

import { spawnSync } from "node:child_process";
import { mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import path from "node:path";
import {
  readDocumentFormat,
  writeDocumentFormat,
} from "../../src/conversions/documents/document-formats";
import { namespaceDeclarations } from "../../src/conversions/documents/odt/vocabulary";
import { readLegacyWord } from "../../src/conversions/documents/word-binary/read-legacy-word";
import { writeLegacyWordText } from "../../src/conversions/documents/word-binary/write-legacy-word";
import {
  compoundRoot,
  compoundStream,
  findStream,
} from "../../src/core/office/compound/compound-file";
import { readCompound } from "../../src/core/office/compound/read-compound";
import { writeCompound } from "../../src/core/office/compound/write-compound";
import { documentFormats } from "../../src/core/model/export-formats";
import { documentStatePart } from "../../src/core/office/state-part";
import { validateOfficeArchive } from "../../src/core/office/zip/read-archive";
import { writeOfficeArchive } from "../../src/core/office/zip/write-archive";
import type { RichDocument } from "../../src/documents/model/rich-document";
import { documentOf, heading, paragraph, text } from "../../src/documents/testing/documents";
import { readRichDocument } from "../../src/documents/word/read-document";
import { writeRichDocument } from "../../src/documents/word/write-document";
import { milliseconds, printFigure, timed } from "./lib/figures";
import { needProgram } from "./lib/needs";

/** By their keys in the export dialog. */
const opened = ["html", "rtf", "odt"];
const written = ["rtf", "odt"];
/**
 * These are timed as a round trip, written and read back in one go, while the formats above are
 * timed only in writing.
 */
const writtenAndOpened = ["flatopc", "wordxml"];

const MiB = 1024 * 1024;
/**
 * The count is rounded down by repeat, so the result never exceeds the size and may fall short of
 * it by less than one unit. A single byte per character in latin1 keeps string length and byte
 * count equal: "<" and 10,485,759 times "a" make exactly 10 MiB. A unit with characters beyond
 * latin1 would be garbled.
 */
const filled = (start: string, unit: string, size = 10 * MiB) =>
  Buffer.from(start + unit.repeat((size - start.length) / unit.length), "latin1");
/**
 * One byte less than 10 MiB is filled, which leaves room for the closing brace.
 */
const rtf = (text: string) =>
  Buffer.concat([filled("{\\rtf1 ", text, 10 * MiB - 1), Buffer.from("}")]);
/**
 * The size limits the opening tags and the repeated markup; the closing tags come on top, so the
 * file ends up slightly longer than asked for.
 */
const flatWord = (markup: string, size: number) =>
  Buffer.concat([
    filled(
      `<p:package xmlns:p="http://schemas.microsoft.com/office/2006/xmlPackage" xmlns:w="http://schemas.openxmlformats.org/wordprocessingml/2006/main"><p:part p:name="/word/document.xml" p:contentType="application/vnd.openxmlformats-officedocument.wordprocessingml.document.main+xml"><p:xmlData><w:document><w:body>`,
      markup,
      size,
    ),
    Buffer.from("</w:body></w:document></p:xmlData></p:part></p:package>"),
  ]);
const word2003 = (markup: string, size: number) =>
  Buffer.concat([
    filled(
      `<w:wordDocument xmlns:w="http://schemas.microsoft.com/office/word/2003/wordml"><w:body>`,
      markup,
      size,
    ),
    Buffer.from("</w:body></w:wordDocument>"),
  ]);

/** Each by what is wrong with it: its extension and its bytes. */
const worstFiles: Record<string, () => [string, Uint8Array]> = {
  "html: tags that multiply": () => [
    "html",
    filled("<p>" + Array.from({ length: 2_000 }, (_, i) => `<b id=${i}>`).join(""), "<p>x"),
  ],
  "html: words and nothing else": () => ["html", filled("", "a b ")],
  "html: words between table rows": () => ["html", filled("<table>", "a b ")],
  "html: one endless tag": () => ["html", filled("<", "a")],
  "mht: every letter is encoded": () => [
    "mht",
    filled("Content-Type: text/html\nContent-Transfer-Encoding: quoted-printable\n\n", "=41"),
  ],
  "xml: a flat package of namespaces": () => [
    "xml",
    flatWord(`<w:p xmlns:a="b" xmlns:c="d"/>`, 8 * MiB),
  ],
  "xml: a flat package of short runs": () => [
    "xml",
    flatWord("<w:p><w:r><w:rPr><w:b/><w:i/></w:rPr><w:t>a</w:t></w:r></w:p>", 4 * MiB),
  ],
  "xml: Word 2003 paragraphs": () => [
    "xml",
    word2003("<w:p><w:r><w:t>a</w:t></w:r></w:p>", 3.9 * MiB),
  ],
  "rtf: every letter is a number": () => ["rtf", rtf("\\u1078?")],
  "rtf: every second letter is a number": () => ["rtf", rtf("\\'e9\\u9?")],
  "rtf: another look for each letter": () => ["rtf", rtf("\\b a\\b0 a")],
  "odt: every blank is counted, in both parts": () => ["odt", countedBlanks()],
  "doc: a million page breaks": () => ["doc", binaryWord("\f".repeat(1_000_000))],
};

/** Two parts of nearly 8 MiB each, more than which no part may have. */
function countedBlanks(): Uint8Array {
  const names = namespaceDeclarations("office", "text");
  // One paragraph is 40,000 elements of 20 characters and 17 for its own tags, 800,017 in all. Ten
  // of them make 8,000,170 bytes, just below the 8,388,608 of 8 MiB. Longer markup or a higher
  // count can push the part over the limit.
  const blanks = `<text:p>${'<text:s text:c="2"/>'.repeat(40_000)}</text:p>`.repeat(10);
  const parts = {
    "content.xml": `<office:document-content${names}><office:body><office:text>${blanks}</office:text></office:body></office:document-content>`,
    "styles.xml": `<office:document-styles${names}>${blanks}</office:document-styles>`,
  };
  return writeOfficeArchive(
    new Map(Object.entries(parts).map(([name, text]) => [name, Buffer.from(text)])),
  );
}

/** The text of a binary Word file, which our writer would find too long. */
function binaryWord(text: string): Uint8Array {
  // An empty file from our own writer supplies a valid frame. Its two streams are then patched to
  // announce a longer text, and the text is appended, so the writer never sees it.
  const root = readCompound(writeLegacyWordText(""));
  // Buffer.from copies the bytes of each stream, so the numbers written below change these copies
  // and not the compound file just read.
  const [header, table] = ["WordDocument", "1Table"].map((name) =>
    Buffer.from(findStream(root, name)!.read()),
  );
  // The number at byte 418 of the header (154 + 8 * 33) is used as an offset into the 1Table
  // stream, and the two entries to patch are counted from five bytes behind it.
  const pieces = header!.readUInt32LE(154 + 8 * 33) + 5;
  // The length counts UTF-16 units, not bytes, and the header and the table must get the same one.
  // A million page breaks are entered as 1,000,000 but take 2,000,000 bytes.
  header!.writeUInt32LE(text.length, 76);
  table!.writeUInt32LE(text.length, pieces + 4);
  // The new text is put right behind the old stream, so its first byte lies where that stream
  // ended. This holds only as long as nothing is inserted between the two below.
  table!.writeUInt32LE(header!.length, pieces + 10);
  const document = Buffer.concat([header!, Buffer.from(text, "utf16le")]);
  return writeCompound(
    compoundRoot([compoundStream("WordDocument", document), compoundStream("1Table", table!)]),
  );
}

/**
 * Without a name the script compares the formats and then starts itself once for each worst file,
 * with that file's name as the argument. The constants above must stay above this point, since the
 * functions called from here read them at once.
 */
const [, script, worstFile] = process.argv;
if (worstFile) openWorstFile(worstFile);
else {
  needProgram("LibreOffice", "soffice");
  const scratch = mkdtempSync(path.join(tmpdir(), "tamwick-bench-"));
  try {
    // The await keeps the folder until all conversions have ended; without it, the finally block
    // would remove it while they still need it.
    await compareFormats(scratch);
  } finally {
    rmSync(scratch, { recursive: true });
  }
  // Each in a process of its own, whose memory nothing else has used.
  for (const name of Object.keys(worstFiles)) {
    // The call waits for the process to end, so the worst files never compete with each other for
    // the processor. The child prints its own line through the shared output.
    const { status } = spawnSync(process.execPath, [script!, name], { stdio: "inherit" });
    // The status is null if a signal ended the process, as when memory runs out, and that counts
    // as a failure too. A file that is merely refused ends with 0, because the child catches the
    // error. Setting the exit code instead of exiting lets the remaining files run.
    if (status !== 0) {
      console.log(`${name}: its process has died.`);
      process.exitCode = 1;
    }
  }
}

async function compareFormats(scratch: string) {
  const model = book();
  const ownFile = await writeRichDocument(model);
  // The state part is taken out, so the file is read as one that comes without our own saved
  // model, which is what importing means here.
  const imported = withoutState(ownFile);
  // A profile inside the scratch folder keeps the user's own LibreOffice settings out of the
  // measurement, and it disappears with the folder.
  const profile = `-env:UserInstallation=file://${scratch}/profile`;
  // This returns a function instead of converting at once, so that the same conversion can be
  // handed over for timing and repeated.
  const convert = (file: string) => () => {
    const args = ["--headless", profile, "--convert-to", "txt", "--outdir", scratch, file];
    const { status } = spawnSync("soffice", args, { stdio: "ignore" });
    if (status !== 0) throw new Error(`LibreOffice could not convert “${file}”.`);
  };
  const note = path.join(scratch, "note.rtf");
  writeFileSync(note, "{\\rtf1 a}");
  convert(note)(); // the first start makes the profile

  for (const format of opened) {
    const { extension } = documentFormats.get(format)!;
    // The file is written before the clock starts, so that only opening it is measured, and both
    // programs open the same bytes.
    const bytes = await writeDocumentFormat(model, format);
    const file = path.join(scratch, `book.${extension}`);
    writeFileSync(file, bytes);
    printFigure(`open ${format}, beside soffice --convert-to txt`, {
      ...(await timed(async () => readDocumentFormat(bytes, extension))),
      comparison: milliseconds(convert(file), () => undefined, 3),
      mark: 0.1,
    });
  }
  // This time serves twice: alone beside each written format, and added to the reading time beside
  // the round trips at the end.
  const { time: writing } = await timed(() => writeRichDocument(model));
  for (const format of written)
    printFigure(`write ${format}, beside a Word file`, {
      ...(await timed(async () => writeDocumentFormat(model, format))),
      comparison: writing,
      mark: 1.5,
    });
  const { time: reading } = await timed(async () => readRichDocument(imported.slice()));
  for (const format of writtenAndOpened)
    printFigure(`write and open ${format}, beside writing and importing a Word file`, {
      ...(await timed(async () =>
        readDocumentFormat(
          await writeDocumentFormat(model, format),
          documentFormats.get(format)!.extension,
        ),
      )),
      comparison: writing + reading,
      mark: 3,
    });
}

/** Some 300 pages with headings and a little formatting. */
function book(): RichDocument {
  const words = "The quick brown fox jumps over the lazy dog while nobody looks. ";
  // Every fiftieth node is a heading, which makes 78 headings and 3,822 paragraphs of 36 words
  // each. The levels go round from 1 to 3: node 100 is "Chapter 3" at level 3, and node 150 is
  // "Chapter 4" at level 1 again.
  return documentOf(
    ...Array.from({ length: 3_900 }, (_, i) =>
      i % 50 === 0
        ? heading(1 + ((i / 50) % 3), `Chapter ${i / 50 + 1}`)
        : paragraph(words, text(words, { type: i % 3 ? "bold" : "italic" }), words),
    ),
  );
}

function withoutState(bytes: Uint8Array): Uint8Array {
  const files = validateOfficeArchive(bytes);
  files.delete(documentStatePart);
  return writeOfficeArchive(files);
}

function openWorstFile(name: string) {
  // The bytes are made before the clock starts, so building them costs no measured time. It does
  // count towards the memory, which is the peak of the whole process.
  const [extension, bytes] = worstFiles[name]!();
  const start = performance.now();
  let outcome = "opened";
  try {
    // Binary Word files go straight to their own reader; all other extensions are passed on for
    // the format to be chosen by them.
    if (extension === "doc") readLegacyWord(bytes);
    else readDocumentFormat(bytes, extension);
  } catch (error) {
    // A refusal is a valid outcome and is printed as such. Time and memory are judged all the
    // same, since a file must also be refused quickly.
    outcome = (error as Error).message;
  }
  const time = performance.now() - start;
  // Node reports the peak in KiB, so dividing by 1,024 gives MiB.
  const memory = process.resourceUsage().maxRSS / 1024;
  // Either limit alone is enough, and a value exactly on it still passes. The verdict is only
  // printed and leaves the exit code at 0.
  const verdict = time > 3_000 || memory > 512 ? "  TOO MUCH" : "";
  console.log(
    `${name}: ${time.toFixed(0)} ms (allowed 3000), ${memory.toFixed(0)} MiB (allowed 512)${verdict}, ${outcome}`,
  );
}
