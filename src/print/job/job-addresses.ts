// What the pages of one print job may load. Each job has addresses of its own, which no
// other job's pages can reach.

import { readFile } from "node:fs/promises";
import path from "node:path";
import type { PrintStep } from "../../core/services/printing";
import { officeFontFiles } from "../../documents/model/font-files";
import type { AddressAnswer, AddressHandler } from "../../shell/shell";
import { pagedPrintScript, type PrintDocument } from "../page/print-document";
import { printResourceAllowed } from "../page/resource-allowed";
import { readPrintFont } from "./read-print-font";

export type JobAddresses = {
  source: string;
  pdf: string;
  answer: AddressHandler;
};

type Answered = {
  output: PrintDocument;
  /** Nothing until it is printed. */
  pdf(): Uint8Array | undefined;
  /** The application's own files, as they are built. */
  folder: string;
  trace?: (step: PrintStep) => void;
};

const notFound: AddressAnswer = { status: 404, body: "Not found" };

export function jobAddresses(id: string, { output, pdf, folder, trace }: Answered): JobAddresses {
  const base = `tamwick://print/${id}/`;
  const source = `${base}source.html`;
  const pdfAddress = `${base}preview.pdf`;
  const script = output.paginated ? `${base}${pagedPrintScript}` : undefined;
  const fonts = new Map(officeFontFiles.map(({ file }) => [`${base}fonts/${file}`, file]));

  return {
    source,
    pdf: pdfAddress,
    async answer({ address, method }) {
      const cancel = !printResourceAllowed(address, source, pdfAddress, script, fonts.keys());
      trace?.({ phase: "request", url: address, cancel });
      if (cancel) return "refused";
      trace?.({ phase: "protocol", url: address, method });
      if (method !== "GET") return notFound;
      const font = fonts.get(address);
      if (font) return found("font/ttf", readPrintFont(font, fontFolder(folder)));
      if (address === script) return found("text/javascript", await readScript(folder));
      if (address === source) return found("text/html; charset=utf-8", output.html);
      const printed = pdf();
      return printed ? found("application/pdf", printed) : notFound;
    },
  };
}

function found(type: string, body: string | Uint8Array): AddressAnswer {
  return { status: 200, headers: { "content-type": type }, body };
}

const fontFolder = (folder: string) => path.join(folder, "../assets/fonts/liberation-2.1.5");

const readScript = (folder: string) => readFile(path.join(folder, "bridges", pagedPrintScript));
