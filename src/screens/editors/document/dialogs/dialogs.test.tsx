// @vitest-environment jsdom
import { act } from "react";
import { expect, test } from "vitest";
import type { RichDocument } from "../../../../documents/model/rich-document";
import {
  documentOf,
  heading,
  paragraph,
  row,
  cell,
  styled,
} from "../../../../documents/testing/documents";
import { smallPng } from "../../../../documents/testing/pictures";
import { alertText, button, dialog, fieldValue } from "../../../testing/dialog-controls";
import { openScreen } from "../testing/document-screen";

const tracked = { review: { enabled: true } };

test.each<[string, string[], Record<string, string>, string, string, Partial<RichDocument>?]>([
  [
    "a note while changes are tracked",
    ["References", "Footnote"],
    { "Note text": "See page 2." },
    "Apply",
    "Turn off Track changes before changing paragraph or table structure. Text changes remain recorded.",
    tracked,
  ],
  [
    "a source without an author",
    ["References", "Citation"],
    { Author: " ", Year: "1843", Title: "Notes" },
    "Insert citation",
    "Enter the author, year and title.",
  ],
  [
    "a link that is not safe",
    ["Insert", "Link"],
    { "HTTPS or email address": "http://a.org" },
    "Apply link",
    "Use an HTTPS or email link.",
  ],
  [
    "a link with a login",
    ["Insert", "Link"],
    { "HTTPS or email address": "https://ada:secret@a.org" },
    "Apply link",
    "Use an HTTPS or email link.",
  ],
  [
    "half an address",
    ["Insert", "Link"],
    { "HTTPS or email address": "https://" },
    "Apply link",
    "Use an HTTPS or email link.",
  ],
  [
    "a heading with braces",
    ["Mailings", "Insert merge field"],
    { "Recipient column heading": "{Name}" },
    "Apply",
    "Use a plain recipient column heading.",
  ],
  [
    "a table while changes are tracked",
    ["Insert", "Table"],
    { Rows: "2" },
    "Insert table",
    "Turn off Track changes before changing paragraph or table structure. Text changes remain recorded.",
    tracked,
  ],
  [
    "spacing while changes are tracked",
    ["Layout", "Paragraph spacing & indents"],
    { "Before (pt)": "12" },
    "Apply paragraph settings",
    "Turn off Track changes before changing paragraph or table structure. Text changes remain recorded.",
    tracked,
  ],
])(
  "%s is refused in the dialog, which keeps it",
  async (_, path, fields, apply, sentence, more) => {
    const screen = await openScreen({ ...documentOf(paragraph("text")), ...more });
    const { doc } = screen.editor.state;
    await screen.click(...path);
    await screen.fill(fields);
    await screen.click(apply);
    expect(alertText()).toBe(sentence);
    expect(screen.messages).toEqual([sentence]);
    for (const [name, value] of Object.entries(fields)) expect(fieldValue(name)).toBe(value);
    expect(screen.editor.state.doc).toBe(doc);
  },
);

test("“Page setup” changes what was touched, and nothing else", async () => {
  const layout = { top: 2 / 2.54, header: "Report\n\tof May", defaultFont: "Georgia" };
  const screen = await openScreen({ ...documentOf(paragraph("text")), layout });
  await screen.click("Layout", "Page setup");
  await screen.fill({ "Left margin (inches)": "0.2" });
  expect([alertText(), button("Apply page setup").disabled]).toEqual(["Invalid page setup.", true]);
  await screen.fill({ "Left margin (inches)": "2", "Right margin (inches)": "2" });
  await screen.fill({
    "Document paper": "Statement",
    Columns: "2",
    "Document column spacing": "2",
  });
  expect(alertText()).toBe(
    "Column spacing leaves no room for text. Choose a smaller gap or a wider page.",
  );
  await screen.fill({ "Document column spacing": "" });
  expect(alertText()).toBe("Choose column spacing from 0 to 2 inches.");
  await screen.fill({ Columns: "1" });
  await screen.clickAndCheck("Apply page setup");
  expect(dialog()).toBeNull();
  expect(screen.model().layout).toMatchObject({ ...layout, paper: "Statement", left: 2 });
});

test("paragraph settings that no step of a field reaches stay exact", async () => {
  const own = { lineHeight: 259 / 240, spaceAfter: 8.05 };
  const screen = await openScreen(
    documentOf(styled(own, "one"), heading(1, "two"), paragraph("three")),
  );
  await screen.select(2, 7);
  await screen.click("Layout", "Paragraph spacing & indents");
  expect(fieldValue("Line spacing multiple")).toBe("1.079");
  await screen.fill({ "Left indent (pt)": "18", "Keep with next paragraph": true });
  await screen.clickAndCheck("Apply paragraph settings");
  const set = { ...own, lineRule: "multiple", indentLeft: 18, keepNext: true };
  expect(screen.model().doc.content!.map(({ attrs }) => attrs)).toEqual([
    set,
    { level: 1, ...set },
    undefined,
  ]);
});

test.each(["", "720.5", "0.3"])("“%s” is no space before a paragraph", async (typed) => {
  const screen = await openScreen(documentOf(paragraph("text")));
  const { doc } = screen.editor.state;
  await screen.click("Layout", "Paragraph spacing & indents");
  await screen.fill({ "Before (pt)": typed });
  await screen.click("Apply paragraph settings");
  expect([fieldValue("Before (pt)"), screen.editor.state.doc]).toEqual([typed, doc]);
});

test("a rule of line spacing brings its own amount", async () => {
  const screen = await openScreen(documentOf(paragraph("text")));
  await screen.click("Layout", "Paragraph spacing & indents");
  expect([fieldValue("After (pt)"), fieldValue("Prevent widow and orphan lines")]).toEqual([
    "6",
    true,
  ]);
  await screen.fill({ "Paragraph line spacing": "exact" });
  expect(fieldValue("Line spacing points")).toBe("12");
  await screen.fill({ "Paragraph line spacing": "double" });
  await screen.fill({ "Paragraph line spacing": "multiple" });
  expect(fieldValue("Line spacing multiple")).toBe("2");
  await screen.fill({ "Paragraph line spacing": "atLeast", "Line spacing points": "18" });
  await screen.clickAndCheck("Apply paragraph settings");
  expect(screen.editor.state.doc.firstChild!.attrs).toMatchObject({
    lineRule: "atLeast",
    lineHeight: 1.15,
    lineSpacing: 18,
    spaceAfter: null,
  });
});

const table = (attrs: object) => ({
  type: "table" as const,
  attrs,
  content: [row(cell("a"), cell("b"), cell("c"))],
});

test("a table takes its width and the proportions of its columns", async () => {
  const screen = await openScreen({
    ...documentOf(table({ wordTableMargins: { left: 5.4 } })),
    layout: { paper: "A4" },
  });
  await screen.select(4);
  await screen.click("Insert", "Table properties");
  await screen.fill({ "Table borders": "none" });
  await screen.clickAndCheck("Apply table properties");
  const attrs = () => screen.editor.state.doc.firstChild!.attrs;
  expect(attrs()).toMatchObject({
    wordTableGrid: [3009, 3009, 3008],
    wordTableBorderMode: "none",
    wordTableMargins: { left: 5.4 },
  });

  await screen.click("Table properties");
  await screen.fill({ "Table width type": "points", "Table cell top margin": "2" });
  for (const [i, share] of ["1", "1", "2"].entries())
    await screen.fill({ [`Table column ${i + 1} proportion`]: share });
  await screen.clickAndCheck("Apply table properties");
  expect(attrs()).toMatchObject({
    wordTableGrid: [2160, 2160, 4320],
    wordTableWidth: { kind: "points", value: 432 },
    wordTableMargins: { top: 2, right: 0.5, bottom: 0, left: 5.4 },
  });
});

test.each([
  ["Table properties", "The table changed. Close this dialog and reopen its properties."],
  ["", "The reference changed. Close this dialog and reopen it."],
])("what changed behind its dialog is left alone (%s)", async (command, sentence) => {
  const screen = await openScreen(
    documentOf(table({}), paragraph({ type: "footnote", attrs: { text: "a" } })),
  );
  await screen.select(4);
  if (command) await screen.click("Insert", command);
  else await screen.doubleClick(".reference-note");
  await act(async () => void screen.editor.commands.insertContentAt(0, "new"));
  const { doc } = screen.editor.state;
  await screen.click(command ? "Apply table properties" : "Apply");
  expect([alertText(), screen.editor.state.doc]).toEqual([sentence, doc]);
});

test("a picture keeps its proportions, and its description has one line", async () => {
  const screen = await openScreen(documentOf({ type: "image", attrs: { src: smallPng } }));
  await act(async () => void screen.editor.commands.setNodeSelection(0));
  await screen.click("Insert", "Picture size and description");
  await screen.fill({ "Picture description": "A line\nand another" });
  await screen.clickAndCheck("Apply");
  const attrs = () => screen.editor.state.doc.firstChild!.attrs;
  expect(attrs()).toMatchObject({ width: null, alt: "A line and another" });

  await screen.click("Picture size and description");
  await screen.fill({ "Width (pixels)": "" });
  await screen.click("Apply");
  expect(alertText()).toBe("Use dimensions between 1 and 8,000 pixels.");
  await screen.fill({ "Width (pixels)": "640", Alignment: "center" });
  expect(fieldValue("Height (pixels)")).toBe("360");
  await screen.clickAndCheck("Apply");
  expect(attrs()).toMatchObject({ width: 640, height: 360, textAlign: "center" });
});

test("the name of an author has one line", async () => {
  const screen = await openScreen(documentOf(paragraph("text")));
  await screen.click("Review", "Review author");
  await screen.fill({ "Name shown on comments and changes": "Ada\nLovelace " });
  await screen.click("Apply"); // a setting, which undo leaves
  expect(screen.model().review!.author).toBe("Ada Lovelace");
});

test.each<[string, string[], string, KeyboardEventInit, string]>([
  ["Enter", ["Mailings", "Insert merge field"], "Recipient column heading", {}, "{{First}}text"],
  [
    "Ctrl+Enter, in several lines",
    ["References", "Footnote"],
    "Note text",
    { ctrlKey: true },
    "text",
  ],
])("%s confirms", async (_, path, name, keys, content) => {
  const screen = await openScreen(documentOf(paragraph("text")));
  await screen.click(...path);
  await screen.fill({ [name]: "First" });
  const enter = new KeyboardEvent("keydown", { key: "Enter", bubbles: true, ...keys });
  await act(async () => document.activeElement!.dispatchEvent(enter));
  expect(dialog()).toBeNull();
  expect(screen.editor.state.doc.textContent).toBe(content);
});

test("texts, links and tables go where the selection is", async () => {
  const screen = await openScreen(documentOf(paragraph("Dear friend")));
  await screen.select(6, 12);
  await screen.click("Mailings", "Insert merge field");
  await screen.fill({ "Recipient column heading": " First name " });
  await screen.clickAndCheck("Apply");
  await screen.click("Insert", "Link");
  await screen.fill({ "HTTPS or email address": "https://ada@a.org" }); // behind the usual start
  await screen.clickAndCheck("Apply link");
  const text = screen.editor.state.doc.firstChild!;
  expect(text.textContent).toBe("Dear {{First name}}ada@a.org");
  expect(text.lastChild!.marks[0]!.attrs).toEqual({ href: "mailto:ada@a.org" });

  await screen.click("Table");
  await screen.fill({ Rows: "2.5" });
  expect(button("Insert table").disabled).toBe(true);
  await screen.fill({ Rows: "2", Columns: "12" });
  await screen.clickAndCheck("Insert table");
  const inserted = screen.editor.state.doc.child(1);
  expect([inserted.childCount, inserted.firstChild!.childCount]).toEqual([2, 12]);
  expect(inserted.attrs.wordTableGrid).toEqual(new Array(12).fill(780));
  expect(inserted.firstChild!.firstChild!.type.name).toBe("tableHeader");
});

test("an export starts with the chosen format, when the dialog is gone", async () => {
  const screen = await openScreen(documentOf(paragraph("text")));
  await screen.click("File", "Export document…");
  await screen.fill({ "Document export format": "txt" });
  expect(dialog()!.textContent).toContain("Text-only copies use Final text");
  await screen.click("Export copy");
  expect([dialog(), screen.exported]).toEqual([null, ["txt"]]);
});
