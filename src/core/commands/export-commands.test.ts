import { existsSync, readFileSync, truncateSync, writeFileSync } from "node:fs";
import path from "node:path";
import { expect, test, vi } from "vitest";
import type { DocumentModel } from "../model/document-model";
import type { DelimitedText, DocumentTools } from "../services/conversions";
import type { Printing } from "../services/printing";
import type { Services } from "../services/services";
import type { OfficePackages } from "../store/contract";
import { documentOf, fake, testZezavav, text, workbook } from "../testing/test-zezavav";

const letter = documentOf("Letter");

function openFile(model: DocumentModel, services: Partial<Services> = {}) {
  const parts = testZezavav({ services });
  const { id } = parts.store.createFromModel(model, "Letter");
  return { ...parts, id };
}

const conversions: Partial<Services> = {
  documentConversions: { writeDocumentFormat: (_, format) => Buffer.from(`as ${format}`) },
};

test("a converted copy is explained, then made, then placed", async () => {
  const { id, run, shell, store } = openFile(letter, conversions);
  shell.answerDialog("ask", 0);
  shell.answerDialog("chooseTarget", ({ path: proposed }) => proposed.replace(/\.odt$/, ""));
  const written = await run("exportDocument", { id, model: letter, format: "odt" });
  const target = path.join(store.workspace, "Documents", "Letter.odt");
  expect(written).toEqual({ path: target });
  expect(readFileSync(target, "utf8")).toBe("as odt");
  expect(shell.shownDialogs[0].options).toMatchObject({
    title: "Export OpenDocument text",
    message: "Create a converted copy?",
    defaultButton: 1,
  });
});

test.each([
  ["an unknown format", conversions, "pdf", "Unsupported document export."],
  ["a format named like a record's own field", conversions, "constructor", "Unsupported"],
])("%s is refused before any dialog", async (_, services, format, sentence) => {
  const { id, run, shell } = openFile(letter, services);
  await expect(run("exportDocument", { id, model: letter, format })).rejects.toThrow(sentence);
  expect(shell.shownDialogs).toEqual([]);
});

test("an export takes no other extension and never a file that it came from", async () => {
  const { folder, run, shell, store } = testZezavav({
    services: { delimitedText: fake({ writeDelimited: () => Buffer.from("new") }) },
  });
  const source = path.join(folder, "Numbers.csv");
  writeFileSync(source, "old");
  const { id } = store.createFromModel(workbook, "Numbers", { sourcePath: source });
  const exportTo = (target: string) => {
    shell.answerDialog("chooseTarget", target);
    return run("exportDelimited", { id, model: workbook, format: "csv" });
  };
  await expect(exportTo(path.join(folder, "Numbers.txt"))).rejects.toThrow(
    "Use .csv for this export.",
  );
  await expect(exportTo(source)).rejects.toThrow(/separate copy/);
  expect(readFileSync(source, "utf8")).toBe("old");
});

test("two print previews may stand, and a failed one frees its place", async () => {
  const closers: (() => void)[] = [];
  const showPreview = vi.fn(async () => ({ previewOpened: true as const }));
  const { id, run, zezavav } = openFile(letter, {
    printing: fake<Printing>({
      prepareNativePrint: async (_model, _options, onClosed) => {
        closers.push(onClosed);
        return fake({ showPreview, close: onClosed });
      },
    }),
  });
  const preview = (words: string) =>
    run("print", { id, model: documentOf(words), mode: "preview" });
  showPreview.mockRejectedValueOnce(new Error("No window."));
  await expect(preview("One")).rejects.toThrow("No window.");
  await Promise.all([preview("One"), preview("Two")]);
  expect(closers).toHaveLength(3);
  await expect(preview("Three")).rejects.toThrow("Close a print preview before opening another.");
  closers.at(-1)!();
  await expect(preview("Three")).resolves.toEqual({ previewOpened: true });
  expect(zezavav.printJobs.size).toBe(2);
});

test("each recipient gets a document of their own, with a draft", async () => {
  const { folder, id, run, shell, store } = openFile(letter, mergeServices);
  const recipients = path.join(folder, "People.csv");
  writeFileSync(recipients, "Name\nAda\nGrace");
  shell.answerDialog("chooseFiles", [recipients]);
  shell.answerDialog("ask", 0);
  const views = await run("mailMerge", { id, model: letter });
  expect(views?.map(({ name, dirty }) => [name, dirty])).toEqual([
    ["Letter 1.docx", true],
    ["Letter 2.docx", true],
  ]);
  expect(store.copySources(views![0].id)).toEqual([recipients]);
  expect(store.recovery()).toHaveLength(2);
});

test("a batch of 26 recipients creates nothing", async () => {
  const { folder, id, run, shell, store } = openFile(letter, mergeServices);
  const recipients = path.join(folder, "People.csv");
  writeFileSync(recipients, `Name${"\nAda".repeat(26)}`);
  shell.answerDialog("chooseFiles", [recipients]);
  await expect(run("mailMerge", { id, model: letter })).rejects.toThrow("25 recipients");
  expect(store.sessions.size).toBe(1);
});

test("a disk that fills up between the merged documents leaves none of them", async () => {
  const { folder, id, run, shell, store } = openFile(letter, mergeServices);
  const recipients = path.join(folder, "People.csv");
  writeFileSync(recipients, "Name\nAda\nGrace");
  shell.answerDialog("chooseFiles", [recipients]);
  shell.answerDialog("ask", 0);
  const draft = store.draft.bind(store);
  vi.spyOn(store, "draft")
    .mockImplementationOnce(draft)
    .mockImplementationOnce(() => {
      throw new Error("The disk is full.");
    });
  await expect(run("mailMerge", { id, model: letter })).rejects.toThrow("The disk is full.");
  expect([...store.sessions.keys()]).toEqual([id]);
  expect(store.recovery()).toEqual([]);
});

const mergeServices: Partial<Services> = {
  documentTools: fake<DocumentTools>({
    mergeDocument: (_, __, rows) => rows.map(([name]) => documentOf(name)),
  }),
  delimitedText: fake<DelimitedText>({
    decodeDelimited: (bytes) => Buffer.from(bytes).toString(),
    parseDelimited: (content, delimiter) =>
      content.split("\n").map((line) => line.split(delimiter ?? ",")),
  }),
};

test("a picture over 2 MiB is refused unread", async () => {
  const pictureInfo = vi.fn();
  const { folder, run, shell } = testZezavav({
    services: { pictureTools: fake({ pictureInfo }) },
  });
  const picture = path.join(folder, "large.jpg");
  writeFileSync(picture, "");
  truncateSync(picture, 2 * 1024 * 1024 + 1);
  shell.answerDialog("chooseFiles", [picture]);
  await expect(run("picture", {})).rejects.toThrow(/up to 2 MiB/);
  expect(pictureInfo).not.toHaveBeenCalled();
});

test.each([
  ["https://example.org/a?b", true],
  ["mailto:ada@example.org", true],
  ["file:///etc/passwd", false],
  ["https://ada:secret@example.org/", false],
  ["javascript:alert(1)", false],
  ["https://xn--a.org/", true], // browsers take it for an address, and not every version of Node
  ["https://ada:secret@xn--a.org/", false],
  [`https://example.org/${"a".repeat(4_000)}`, false],
])("a link is opened only where it leads to a page or a mail: %.40s", async (url, isOpened) => {
  const { run, shell } = testZezavav();
  const opened = run("externalLink", { url });
  if (isOpened) await expect(opened).resolves.toBe(true);
  else await expect(opened).rejects.toThrow("This link cannot be opened.");
  expect(shell.opened).toEqual(isOpened ? [url] : []);
});

test.each([
  ["mailto:ada@example.org?attach=/etc/passwd&subject=50%25%20off", "?subject=50%25%20off"],
  ["mailto:ada@example.org?ATT%61CHMENT=file:///home/key", ""],
  ["mailto:ada@example.org?body=Hi&amp;attach=/home/key", "?body=Hi"], // some programs read on there
  ["mailto:ada@example.org?subject=C#&attach=/home/key", "?subject=C#"],
])("a link brings no file of this computer into a mail: %s", async (url, rest) => {
  const { run, shell } = testZezavav();
  await run("externalLink", { url });
  expect(shell.opened).toEqual([`mailto:ada@example.org${rest}`]);
});

test("a build without a web address says so", async () => {
  const { run, shell } = testZezavav();
  await expect(run("website", {})).rejects.toThrow(/no web address/);
  await expect(run("feedback", {})).rejects.toThrow(/no address/);
  expect(shell.opened).toEqual([]);
});

test("an Office template goes to the templates folder", async () => {
  const { id, run, shell, store } = openFile(letter, {
    officePackages: fake<OfficePackages>({
      officeTemplateKind: (bytes) => ({ bytes, files: new Map() }),
    }),
    documentTools: fake({ writeRichDocument: () => Buffer.from("package") }),
  });
  shell.answerDialog("chooseTarget", ({ path: proposed }) => proposed);
  const written = await run("exportTemplate", { id, model: letter, name: "Bill 4/2: <new>" });
  expect(written?.path).toBe(path.join(store.workspace, "Templates", "Bill 42 new.dotx"));
  expect(existsSync(written!.path)).toBe(true);
  await expect(run("exportTemplate", { id, model: text(""), name: "" })).rejects.toThrow();
});
