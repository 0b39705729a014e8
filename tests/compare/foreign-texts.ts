// Opens all documents of a folder as the application does. Every word that LibreOffice finds
// in a file has to be there, and every word that is there also on paper and in each copy that
// LibreOffice opens. Prints the first words that are missing.
//
// LibreOffice's text also has what tracked changes deleted, and the numbers of lists where a
// file opens as mere text. On paper, letters are missing that no font of this computer has.
//
// The folder is an argument.

import { readdirSync, readFileSync } from "node:fs";
import path from "node:path";
import {
  readDocumentFormat,
  writeDocumentFormat,
} from "../../src/conversions/documents/document-formats";
import { documentTextCopy } from "../../src/conversions/documents/text-copy/document-text-copy";
import { readLegacyWord } from "../../src/conversions/documents/word-binary/read-legacy-word";
import { documentFormats } from "../../src/core/model/export-formats";
import { officePackages } from "../../src/core/office/office-packages";
import { readDocument } from "../../src/core/store/read-document";
import { fakeFormats } from "../../src/core/store/testing/fake-formats";
import { textOf } from "../../src/documents/model/references";
import type { RichDocument, RichDocumentNode } from "../../src/documents/model/rich-document";
import { resolveDocumentChanges } from "../../src/documents/review/tracked-changes";
import { documentFiles } from "../../src/documents/word/document-files";
import { createPrintDocument } from "../../src/print/page/create-print-document";
import { printPdf, readPages } from "../../src/print/testing/printed-pages";
import { allConvertedByLibreOffice } from "./lib/other-programs";

const extensions = ["docx", "docm", "dotx", "doc", "odt", "rtf", "html"];
const copies = ["doc", "strictdocx", "rtf", "odt", "html", "wordxml"];
const longestText = 4 * 1024 * 1024;

const formats = {
  ...fakeFormats,
  document: documentFiles,
  packages: officePackages,
  readers: { ...fakeFormats.readers, readLegacyWord, readDocumentFormat },
};

async function compareAll(folder: string) {
  const files = readdirSync(folder, { recursive: true, encoding: "utf8" }).sort();
  const opened = new Map<string, RichDocument>();
  for (const extension of extensions) {
    const ofKind = files.filter((file) => path.extname(file).toLowerCase() === `.${extension}`);
    const sources = new Map(
      ofKind.map((file) => [file.replaceAll(path.sep, " "), readFileSync(path.join(folder, file))]),
    );
    const texts = textsOf(sources, extension);
    for (const [name, bytes] of sources) {
      const model = await open(name, bytes);
      if (!model) continue;
      opened.set(name, model);
      const text = documentTextCopy(model, { maxCharacters: longestText });
      compare(`${name}, opened`, texts.get(name) ?? "", text);
    }
  }

  for (const [name, model] of opened) {
    const { pdf } = await printPdf(createPrintDocument(model));
    const pages = await readPages(pdf);
    compare(`${name}, on paper`, shownText(model), pages.map(({ text }) => text).join(""));
  }

  for (const format of copies) {
    const written = new Map<string, Uint8Array>();
    for (const [name, model] of opened)
      // What a format can't hold is refused with a sentence.
      await writeDocumentFormat(model, format).then(
        (bytes) => written.set(name, bytes),
        () => undefined,
      );
    const texts = textsOf(written, documentFormats.get(format)!.extension);
    for (const name of written.keys())
      compare(`${name}, as ${format}`, shownText(opened.get(name)!), texts.get(name) ?? "");
    console.log(`${written.size} of ${opened.size} documents written as ${format}`);
  }
}

async function open(name: string, bytes: Uint8Array): Promise<RichDocument | undefined> {
  try {
    const { model } = (await readDocument(name, { bytes, options: {}, formats })).result;
    return model as RichDocument;
  } catch {
    return undefined; // refused, which foreign-documents tells
  }
}

function textsOf(files: ReadonlyMap<string, Uint8Array>, extension: string): Map<string, string> {
  const texts = allConvertedByLibreOffice(files, extension, "txt:Text (encoded):UTF8");
  return new Map([...texts].map(([name, text]) => [name, text.toString("utf8")]));
}

function shownText(model: RichDocument): string {
  const text = (node: RichDocumentNode): string =>
    ["paragraph", "heading", "codeBlock"].includes(node.type)
      ? `${textOf(node)}\n`
      : (node.content ?? []).map(text).join("");
  return text(resolveDocumentChanges(model, "accept").doc);
}

/** Lines may break within a word, so blanks don't count. PDF files spell "ﬁ" as two letters. */
function compare(place: string, expected: string, actual: string) {
  const letters = (text: string) => text.replaceAll("\u00ad", "").normalize("NFKC");
  const found = letters(actual).replace(/\s/g, "");
  const words = new Set(letters(expected).match(/[\p{L}\p{N}]+/gu));
  const missing = [...words].filter((word) => !found.includes(word));
  if (missing.length > 0)
    console.log(`${place}: ${missing.length} missing, ${missing.slice(0, 5).join(" ")}`);
}

const [folder] = process.argv.slice(2);
if (folder) await compareAll(folder);
else console.log("Name a folder to open its documents.");
