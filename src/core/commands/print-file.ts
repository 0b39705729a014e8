// Printing an open file: as a preview in a window of its own, as a PDF file or on paper.

import path from "node:path";
import type { Zezavav } from "../app/zezavav";
import type { ExportCommands, PrintResult } from "../bridge/commands";
import type { PrintJob } from "../services/printing";
import { proposedCopy } from "./converted-copy";
import { kindFolder } from "./save-file";

const mostPrintJobs = 2;

export async function printFile(
  zezavav: Zezavav,
  { id, model, mode, options = {} }: ExportCommands["print"]["payload"],
): Promise<PrintResult> {
  const { printJobs, services, store, window } = zezavav;
  store.validate(id, model);
  if (!["preview", "pdf", "print"].includes(mode))
    throw new Error("Choose Print preview, Print or Export PDF.");
  if (printJobs.size >= mostPrintJobs)
    throw new Error("Close a print preview before opening another.");

  const slot = crypto.randomUUID();
  printJobs.add(slot);
  let job: PrintJob | undefined;
  let isPreviewOpen = false;
  try {
    const session = store.session(id);
    const pdf = session.path
      ? path.join(path.dirname(session.path), `${path.parse(session.path).name}.pdf`)
      : proposedCopy(zezavav, id, kindFolder(model), "pdf");
    job = await services.printing.prepareNativePrint(
      model,
      {
        sheetIndex: 0,
        range: "",
        ...options,
        title: session.name,
        copySources: store.copySources(id),
      },
      () => printJobs.delete(slot),
    );
    if (mode === "pdf") return (await job.exportPdf(window, pdf)) ?? null;
    if (mode === "print") {
      await job.print(window, pdf);
      return null;
    }
    const opened = await job.showPreview(window, pdf);
    isPreviewOpen = true;
    return opened;
  } finally {
    // A preview keeps its place until its window closes.
    if (!isPreviewOpen) {
      printJobs.delete(slot);
      await job?.close();
    }
  }
}
