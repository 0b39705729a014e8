// Prints a model through the real browser, as print jobs do, and reads the PDF again.

import { readFileSync } from "node:fs";
import { tmpdir } from "node:os";
import path from "node:path";
import { build } from "esbuild";
import { getDocument } from "pdfjs-dist/legacy/build/pdf.mjs";
import { openPrintPage } from "../../shell/browser/print-page";
import type { AddressHandler } from "../../shell/shell";
import { checkPrintedPages } from "../page/check-printed-pages";
import { browserPdfOptions } from "../page/pdf-settings";
import {
  pagedPrintScript,
  type PaginationResult,
  type PrintDocument,
} from "../page/print-document";

export type PrintedPage = {
  width: number; // points
  height: number;
  text: string; // its lines, from the top
  items: PrintedText[];
};

type PrintedText = {
  text: string;
  x: number; // points from the left and from the top, of its baseline
  y: number;
  width: number;
  size: number;
};

let script: Promise<string> | undefined;

/** The text of the script for print pages, bundled from its source. */
export const printScript = () => (script ??= bundledScript());

async function bundledScript(): Promise<string> {
  const { outputFiles } = await build({
    entryPoints: ["src/print/runtime/paged-print.ts"],
    bundle: true,
    write: false,
    format: "iife",
    target: "chrome120",
  });
  return outputFiles[0]!.text;
}

type Printed = { pdf: Uint8Array; pagination?: PaginationResult };

export type Printer = { print(document: PrintDocument): Promise<Printed>; close(): Promise<void> };

/** Prints one document after the other. */
export async function openPrinter(): Promise<Printer> {
  const script = await printScript();
  let html = "";
  const page = await openPrintPage(path.join(tmpdir(), "tamwick-print-"), {
    width: 1040,
    height: 860,
    answerAddresses: (request) => answers(html, script)(request),
  });
  return {
    async print(document) {
      html = document.html;
      await page.load("tamwick://print/test/source.html");
      await page.run("document.fonts.ready.then(() => {})");
      const result = document.paginated ? await page.run("tamwickPagination") : undefined;
      const pagination = result as PaginationResult | undefined;
      const pdf = await page.printToPdf(browserPdfOptions(document));
      if (pagination) checkPrintedPages(pdf, pagination);
      return { pdf, ...(pagination && { pagination }) };
    },
    close: page.close,
  };
}

/** With a browser of its own, as the application does it. */
export async function printPdf(document: PrintDocument): Promise<Printed> {
  const printer = await openPrinter();
  try {
    return await printer.print(document);
  } finally {
    await printer.close();
  }
}

function answers(html: string, script: string): AddressHandler {
  return async ({ address }) => {
    const name = address.replace("tamwick://print/test/", "");
    const answer = (type: string, body: string | Uint8Array) => ({
      status: 200,
      headers: { "content-type": type },
      body,
    });
    if (name === "source.html") return answer("text/html; charset=utf-8", html);
    if (name === pagedPrintScript) return answer("text/javascript", script);
    if (name.startsWith("fonts/")) return answer("font/ttf", readFileSync(fontPath(name)));
    return "refused";
  };
}

const fontPath = (name: string) => path.join("assets/fonts/liberation-2.1.5", path.basename(name));

export async function readPages(pdf: Uint8Array): Promise<PrintedPage[]> {
  const document = await getDocument({ data: new Uint8Array(pdf), verbosity: 0 }).promise;
  const pages: PrintedPage[] = [];
  for (let number = 1; number <= document.numPages; number += 1) {
    const page = await document.getPage(number);
    const [, , width = 0, height = 0] = page.view;
    const content = await page.getTextContent();
    const items: PrintedText[] = [];
    let text = "";
    for (const item of content.items) {
      if (!("str" in item)) continue;
      text += item.str + (item.hasEOL ? "\n" : "");
      const [, , , size, x, y] = item.transform as number[];
      if (item.str)
        items.push({ text: item.str, x: x!, y: height - y!, width: item.width, size: size! });
    }
    pages.push({ width, height, text, items });
  }
  await document.destroy();
  return pages;
}
