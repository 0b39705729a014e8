// One finished PDF and what the user does with it: a preview in a window of its own,
// paper, or a file.

import { readFileSync } from "node:fs";
import path from "node:path";
import { windowIcon } from "../../core/app/open-window";
import { pageFile } from "../../core/app/private-addresses";
import type { PdfExportResult } from "../../core/bridge/commands";
import type { PreviewAction } from "../../core/bridge/tamwick";
import { chooseTarget } from "../../core/commands/choose-target";
import { atomicFile } from "../../core/files/atomic-file";
import { assertCopyDestination } from "../../core/files/copy-destination";
import { entryAt } from "../../core/files/entry-at";
import { explained } from "../../core/files/explained";
import { sha256 } from "../../core/files/sha256";
import type { PrintJob, PrintStep } from "../../core/services/printing";
import type { AddressHandler, AppWindow, Sender, Shell } from "../../shell/shell";
import type { PrintDocument } from "../page/print-document";
import { jobAddresses, type JobAddresses } from "./job-addresses";
import { makePdf } from "./make-pdf";

export type JobPlace = {
  shell: Pick<Shell, "openPrintPage" | "openWindow" | "dialogs">;
  /** The application's own files, as they are built. */
  folder: string;
  workspace: string;
};

export class NativePrintJob implements PrintJob {
  readonly #id = crypto.randomUUID();
  readonly #addresses: JobAddresses;
  readonly #ending = new AbortController();
  #making: Promise<Uint8Array> | undefined;
  #pdf: Uint8Array | undefined; // from the end of `prepare` on
  #preview: { window: AppWindow; loaded: Promise<void>; defaultPath: string } | undefined;
  #isPrinting = false;

  /** `onClosed` is called once, whatever ends the job. */
  constructor(
    readonly place: JobPlace,
    readonly output: PrintDocument,
    /** Files that the PDF must not replace. */
    readonly copySources: readonly string[],
    readonly onClosed: () => void,
    readonly trace?: (step: PrintStep) => void,
  ) {
    this.#addresses = jobAddresses(this.#id, {
      output,
      pdf: () => this.#pdf,
      folder: place.folder,
      trace,
    });
  }

  /** Makes the PDF. When that fails, the job is closed. */
  async prepare(): Promise<void> {
    const { place, trace } = this;
    const work = { ...place, trace, addresses: this.#addresses, signal: this.#ending.signal };
    this.#making = makePdf(this.output, work);
    try {
      this.#pdf = await this.#making;
    } catch (error) {
      await this.close();
      throw error;
    }
  }

  async showPreview(_parent: AppWindow, defaultPath: string): Promise<{ previewOpened: true }> {
    this.#finished();
    this.#preview ??= this.#openPreview(defaultPath);
    try {
      await this.#preview.loaded;
      await this.#preview.window.focus();
    } catch (error) {
      if (!this.#ending.signal.aborted) throw error; // else the user has closed it by now
    }
    return { previewOpened: true };
  }

  async print(parent: AppWindow, defaultPath: string): Promise<void> {
    if (this.#isPrinting) throw new Error("A print dialog is already open for this document.");
    this.#isPrinting = true;
    try {
      await this.showPreview(parent, defaultPath);
      await this.#preview!.window.printPdf(this.output.title);
    } catch (error) {
      if (!this.#ending.signal.aborted) throw error; // else the user has closed the preview
    } finally {
      this.#isPrinting = false;
    }
  }

  async exportPdf(window: AppWindow, defaultPath: string): Promise<PdfExportResult | undefined> {
    const pdf = this.#finished();
    const { shell, workspace } = this.place;
    const target = await chooseTarget(
      { shell, store: { workspace }, window },
      {
        title: "Export PDF",
        path: defaultPath,
        filter: { name: "PDF document", extension: "pdf" },
        refusal: "Use .pdf for this export.",
      },
    );
    if (target === undefined) return undefined;
    assertCopyDestination(target, this.copySources);
    const replaced = entryAt(target);
    if (replaced && !replaced.isFile()) throw new Error("Choose a regular file for PDF export.");
    try {
      atomicFile(target, pdf);
    } catch (error) {
      throw explained(error, "Your open file is unchanged.");
    }
    return { path: target, bytes: pdf.length, sha256: sha256(pdf) };
  }

  async close(): Promise<void> {
    if (this.#ending.signal.aborted) return;
    this.#ending.abort(closed());
    await Promise.allSettled([this.#making, this.#preview?.window.close()]);
    this.onClosed();
  }

  /** Whether the job's own preview page speaks. */
  isPreview({ window, isTopFrame, address }: Sender): boolean {
    return window === this.#preview?.window && isTopFrame && address === this.#previewAddress;
  }

  /** What the user chose in the preview. */
  async follow(action: PreviewAction): Promise<void> {
    const { window, defaultPath } = this.#preview!;
    switch (action) {
      case "print":
        await this.print(window, defaultPath);
        return;
      case "exportPdf":
        await this.exportPdf(window, defaultPath);
        return;
      case "zoomIn":
        return window.zoomPdf(1.25);
      case "zoomOut":
        return window.zoomPdf(1 / 1.25);
      case "close":
        await this.close();
    }
  }

  #openPreview(defaultPath: string) {
    const { shell, folder } = this.place;
    const window = shell.openWindow({
      title: `${this.output.title} — Print preview`,
      width: 1040,
      height: 860,
      smallestWidth: 560,
      smallestHeight: 360,
      colour: "#edf1f6",
      icon: windowIcon(folder),
      script: readFileSync(path.join(folder, "bridges/print-bridge.js"), "utf8"),
      answerAddresses: this.#answerPreview,
    });
    window.onClosed(() => void this.close());
    window.onCrashed(() => {
      void this.close();
      const message = "The browser has given up the print preview. It may need more memory.";
      shell.dialogs.showError({ title: "Printing", message }).catch(console.error);
    });
    return { window, loaded: window.load(this.#previewAddress), defaultPath };
  }

  get #previewAddress(): string {
    return `tamwick://print/${this.#id}/print-preview.html`;
  }

  /** The PDF, and around it a page of the application. */
  #answerPreview: AddressHandler = async (request) => {
    const { address, method } = request;
    const base = `tamwick://print/${this.#id}`;
    if (address === this.#addresses.pdf) return this.#addresses.answer(request);
    if (!address.startsWith(`${base}/`) || method !== "GET") return "refused";
    return pageFile(path.join(this.place.folder, "pages"), address.slice(base.length));
  };

  #finished(): Uint8Array {
    this.#ending.signal.throwIfAborted();
    return this.#pdf!;
  }
}

const closed = () => new Error("This print preview is closed. Open a new preview.");
