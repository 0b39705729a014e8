// Saving, reopening and importing Word files of some 300 pages, beside python-docx and
// LibreOffice, and how long the main thread stands still meanwhile.

import { spawnSync } from "node:child_process";
import { randomBytes } from "node:crypto";
import { mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import path from "node:path";
import { deflateRawSync } from "node:zlib";
import type { OfficeFiles } from "../../src/core/office/office-files";
import { partText } from "../../src/core/office/testing/package-of";
import { writeOfficeArchive } from "../../src/core/office/zip/write-archive";
import type { Mark, RichDocument } from "../../src/documents/model/rich-document";
import { documentOf, paragraph, text } from "../../src/documents/testing/documents";
import { editorCopy } from "../../src/documents/testing/editor-copy";
import { longDocument } from "../../src/documents/testing/long-document";
import { readRichDocument } from "../../src/documents/word/read-document";
import { saveOverImport } from "../../src/documents/word/save-over-import";
import { freshParts, writeRichDocument } from "../../src/documents/word/write-document";
import { milliseconds, printFigure, timed } from "./lib/figures";
import { needProgram } from "./lib/needs";

needProgram("LibreOffice", "soffice");
const scratch = mkdtempSync(path.join(tmpdir(), "tamwick-bench-"));
try {
  await saveAndReopen();
  await importForeignFile();
  await changeOneWord();
} finally {
  rmSync(scratch, { recursive: true });
}

async function saveAndReopen() {
  const model = longDocument({ pictures: 2 });
  const file = path.join(scratch, "own.docx");
  writeFileSync(file, await writeRichDocument(model));
  const script = `
import docx, sys, time
times = []
for _ in range(5):
    start = time.perf_counter(); docx.Document(sys.argv[1]).save(sys.argv[1] + "x")
    times.append(time.perf_counter() - start)
print(sorted(times)[2] * 1000)`;
  const python = spawnSync("/usr/bin/python3", ["-c", script, file], { encoding: "utf8" });
  const { time, longestBlock } = await timed(async () =>
    readRichDocument(await writeRichDocument(model)),
  );
  printFigure("save and reopen, beside python-docx loading and saving", {
    time,
    comparison: Number(python.stdout),
    mark: 3,
    longestBlock,
  });
}

/** 5,000 paragraphs in 300 styles, with 200 comments. */
async function importForeignFile() {
  const commented = (id: number): Mark => ({ type: "comment", attrs: { id } });
  const numbers = Array.from({ length: 5_000 }, (_, i) => i + 1);
  const words = "The quick brown fox jumps over the lazy dog.";
  const model: RichDocument = {
    ...documentOf(
      ...numbers.map((i) => paragraph(text(words, ...(i <= 200 ? [commented(i)] : [])))),
    ),
    review: {
      comments: numbers.slice(0, 200).map((id) => {
        return { id, text: words, author: "Ada", date: "2024-05-31T09:00:00Z", resolved: false };
      }),
    },
  };
  const files = freshParts(model, new Date());
  const styles = Array.from(
    { length: 300 },
    (_, i) =>
      `<w:style w:type="paragraph" w:styleId="S${i}"><w:name w:val="S${i}"/>` +
      `<w:basedOn w:val="${i % 10 ? `S${i - 1}` : "Normal"}"/><w:rPr><w:sz w:val="${20 + (i % 9)}"/></w:rPr></w:style>`,
  );
  let next = 0;
  const body = partText(files, "word/document.xml").replaceAll(
    "<w:p><w:pPr>",
    () => `<w:p><w:pPr><w:pStyle w:val="S${next++ % 300}"/>`,
  );
  files.set("word/document.xml", Buffer.from(body));
  const styled = partText(files, "word/styles.xml").replace("</w:styles>", `${styles.join("")}$&`);
  files.set("word/styles.xml", Buffer.from(styled));

  const archive = writeOfficeArchive(files);
  const file = path.join(scratch, "foreign.docx");
  writeFileSync(file, archive);
  const profile = `-env:UserInstallation=file://${scratch}/profile`;
  const convert = () =>
    spawnSync("soffice", ["--headless", profile, "--convert-to", "txt", "--outdir", scratch, file]);
  convert(); // the first start makes the profile
  const { time, longestBlock } = await timed(async () => readRichDocument(archive.slice()));
  printFigure("import 5,000 paragraphs, beside soffice --convert-to txt", {
    time,
    comparison: milliseconds(convert, () => undefined, 3),
    mark: 0.2,
    longestBlock,
  });
}

/** As ordinary programs do it: ours leaves alone what can't be compressed. */
function zipped(files: OfficeFiles) {
  for (const bytes of files.values()) deflateRawSync(bytes);
}

/** In a file of 100 pages and 9 MiB, most of which belongs to other programs. */
async function changeOneWord() {
  const long = longDocument({ pictures: 1 });
  const model = documentOf(...long.doc.content!.slice(-1_300));
  model.review = long.review;
  const files = freshParts(model, new Date());
  files.set("data/item1.xml", randomBytes(7 * 1024 * 1024));
  const archive = writeOfficeArchive(files);
  const opened = readRichDocument(archive);
  if (!opened.editable) throw new Error(opened.reason);
  const edited = editorCopy(opened.model, { Chapter: "Part" });
  const { time, longestBlock } = await timed(() => saveOverImport(edited, archive));
  printFigure("save changed words over an import of 9 MiB, beside zipping its parts", {
    time,
    comparison: milliseconds(zipped, () => files),
    mark: 2,
    longestBlock,
  });
}
