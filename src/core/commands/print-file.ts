// Printing an open file: as a preview in a window of its own, as a PDF file or on paper. Who
// asks again for the preview that is there, or on its way, gets that one.

import path from "node:path";
import type { Zezavav } from "../app/zezavav";
import type { ExportCommands, PrintResult } from "../bridge/commands";
import { sameValue } from "../model/same-value";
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
  const session = store.session(id);
  const shown = { id, path: session.path, model, options };
  const preview = [...printJobs.values()].find((job) => job && sameValue(job.shown, shown));
  if (mode === "preview" && preview) return preview.bringForward();
  if (printJobs.size >= mostPrintJobs)
    throw new Error("Close a print preview before opening another.");

  const slot = crypto.randomUUID();
  const pdf = session.path
    ? path.join(path.dirname(session.path), `${path.parse(session.path).name}.pdf`)
    : proposedCopy(zezavav, id, kindFolder(model), "pdf");
  const preparing = services.printing.prepareNativePrint(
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
  const bringForward = async () => (await preparing).showPreview(window, pdf);
  printJobs.set(slot, mode === "preview" ? { shown, bringForward } : undefined);
  let isPreviewOpen = false;
  try {
    if (mode === "pdf") return (await (await preparing).exportPdf(window, pdf)) ?? null;
    if (mode === "print") {
      await (await preparing).print(window, pdf);
      return null;
    }
    const opened = await bringForward();
    isPreviewOpen = true;
    return opened;
  } finally {
    // A preview keeps its place until its window closes.
    if (!isPreviewOpen) {
      printJobs.delete(slot);
      const job = await preparing.catch(() => undefined);
      await job?.close();
    }
  }
}
