// Print jobs with a real hidden page, and dialogs and windows that the test plays.

import { linkSync, mkdirSync, readFileSync, symlinkSync, writeFileSync } from "node:fs";
import path from "node:path";
import { expect, test } from "vitest";
import { scratchFolder } from "../../core/files/testing/scratch-folder";
import { officeFontFiles } from "../../documents/model/font-files";
import type { PrintStep } from "../../core/services/printing";
import type { Mark, RichDocument } from "../../documents/model/rich-document";
import { documentOf, paragraph, text } from "../../documents/testing/documents";
import { openPrintPage } from "../../shell/browser/print-page";
import { fakeShell } from "../../shell/testing/fake-shell";
import { program } from "../../testing/open-application";
import { readPages } from "../testing/printed-pages";
import { createPrinting } from "./printing";

const letter = documentOf(paragraph("Dear Ada,"));
const built = path.dirname(program);

function printer({ folder = built, copySources = [] as string[] } = {}) {
  const scratch = scratchFolder();
  const shell = fakeShell(scratch);
  shell.openPrintPage = (options) => openPrintPage(path.join(scratch, "print-"), options);
  const printing = createPrinting({ shell, folder, workspace: scratch });
  let closed = 0;
  return {
    shell,
    printing,
    at: (name: string) => path.join(scratch, name),
    prepare: (model: RichDocument = letter, trace?: (step: PrintStep) => void) =>
      printing.prepareNativePrint(
        model,
        { title: "Letter.docx", copySources, trace },
        () => (closed += 1),
      ),
    closed: () => closed,
  };
}

test("a preview prints, exports and closes, and answers nobody else", async () => {
  const { shell, at, prepare, closed } = printer();
  const application = shell.openWindow({ title: "", width: 1, height: 1, colour: "" });
  const job = await prepare();
  await Promise.all([1, 2].map(() => job.showPreview(application, at("Letter.pdf"))));
  expect(shell.windows).toHaveLength(2);
  const window = shell.windows[1]!;
  expect(window).toMatchObject({ title: "Letter.docx — Print preview", isFocused: true });
  const ask = (action: string, sender = { window }) =>
    shell.request("zezavav:print-preview", action, sender);

  const base = window.address.replace(/[^/]*$/, "");
  const statuses = await Promise.all(
    [
      { address: `${base}preview.pdf` },
      { address: `${base}preview.pdf`, method: "POST" },
      { address: `${base}nothing.js` },
      { address: "tamwick://print/other/preview.pdf" },
    ].map(async ({ address, method = "GET" }) => {
      const answer = await shell.fetch(address, { method, window });
      return answer === "refused" ? answer : answer.status;
    }),
  );
  expect(statuses).toEqual([200, 404, 404, "refused"]);
  await expect(ask("print", { window: shell.windows[0]! })).rejects.toThrow("rejected");

  let closeDialog = () => {};
  const stands = new Promise<void>((resolve) => {
    window.printPdf = () => (resolve(), new Promise((closed) => (closeDialog = closed)));
  });
  const printing = ask("print");
  await stands;
  shell.answerDialog("showError", undefined);
  await ask("print");
  expect(shell.shownDialogs.at(-1)!.options).toMatchObject({
    message: "A print dialog is already open for this document.",
    window,
  });
  closeDialog();
  await printing;

  shell.answerDialog("chooseTarget", at("Copy"));
  await ask("exportPdf");
  const [page] = await readPages(readFileSync(at("Copy.pdf")));
  expect(page!.text).toContain("Dear Ada,");

  await window.requestClose();
  await expect.poll(closed).toBe(1);
  await expect(job.showPreview(application, "")).rejects.toThrow("This print preview is closed.");
});

test("an export never replaces what it was made from, nor what is no PDF", async () => {
  const folder = scratchFolder();
  const at = (file: string) => path.join(folder, file);
  writeFileSync(at("open.pdf"), "original");
  symlinkSync("open.pdf", at("link.pdf"));
  linkSync(at("open.pdf"), at("other name.pdf"));
  symlinkSync("nowhere", at("broken link.pdf"));
  mkdirSync(at("folder.pdf"));
  const { shell, prepare } = printer({ copySources: [at("open.pdf")] });
  const window = shell.openWindow({ title: "", width: 1, height: 1, colour: "" });
  const job = await prepare();
  for (const [name, sentence] of [
    ["open.pdf", "Choose a separate copy"],
    ["link.pdf", "Choose a separate copy"],
    ["other name.pdf", "Choose a separate copy"],
    ["broken link.pdf", "Choose a regular file"],
    ["folder.pdf", "Choose a regular file"],
    ["notes.txt", "Use .pdf for this export."],
    ["open.pdf/letter.pdf", "This folder is no longer there."],
  ] as const) {
    shell.answerDialog("chooseTarget", at(name));
    await expect(job.exportPdf(window, at("x.pdf")), name).rejects.toThrow(sentence);
  }
  expect(readFileSync(at("open.pdf"), "utf8")).toBe("original");
  await job.close();
});

test("a preview that fails closes, and says so", async () => {
  const { shell, at, prepare, closed } = printer();
  const application = shell.openWindow({ title: "", width: 1, height: 1, colour: "" });
  const job = await prepare();
  await job.showPreview(application, at("Letter.pdf"));
  shell.answerDialog("showError", undefined);
  shell.windows[1]!.crash();
  await expect.poll(closed).toBe(1);
  expect(shell.windows).toEqual([application]);
  expect(shell.shownDialogs.map(({ options }) => options)).toEqual([
    expect.objectContaining({ message: expect.stringContaining("given up the print preview") }),
  ]);
});

test("tells an observer of each step", async () => {
  const { prepare } = printer();
  const steps: PrintStep[] = [];
  const footnote = { type: "footnote", attrs: { text: "See above." } } as const;
  const job = await prepare(documentOf(paragraph("Dear Ada,", footnote)), (step) =>
    steps.push(step),
  );
  const source = expect.stringMatching(/^tamwick:.*source\.html$/);
  expect(steps.slice(0, 2)).toEqual([
    { phase: "request", url: source, cancel: false },
    { phase: "protocol", url: source, method: "GET" },
  ]);
  expect(steps.at(-1)).toEqual({ phase: "pagination", pages: 1 });
  await job.close();
});

test("a font that has changed is not printed with", async () => {
  const folder = path.join(scratchFolder(), "build");
  const fonts = path.join(folder, "../assets/fonts/liberation-2.1.5");
  for (const each of [fonts, folder]) mkdirSync(each, { recursive: true });
  symlinkSync(path.join(built, "bridges"), path.join(folder, "bridges"));
  for (const { file } of officeFontFiles) {
    const bytes = readFileSync(path.join("assets/fonts/liberation-2.1.5", file));
    bytes[bytes.length - 1]! ^= 1;
    writeFileSync(path.join(fonts, file), bytes);
  }
  const { prepare, closed } = printer({ folder });
  // The system's own Arial would come first.
  const style: Mark = { type: "textStyle", attrs: { fontFamily: "Tamwick Liberation Sans" } };
  const model = documentOf(paragraph(text("Dear Ada,", style)));
  await expect(prepare(model)).rejects.toThrow("A bundled font could not be loaded.");
  expect(closed()).toBe(1);
});

test("the end of the application ends a job that isn't ready", async () => {
  const { printing, prepare, closed } = printer();
  const preparing = expect(prepare()).rejects.toThrow("closed");
  await printing.close();
  await preparing;
  expect(closed()).toBe(1);
  await expect(prepare()).rejects.toThrow("The application is closing.");
});
