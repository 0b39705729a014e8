// @vitest-environment jsdom
import { act, Profiler } from "react";
import { createRoot } from "react-dom/client";
import { expect, onTestFinished, test, vi } from "vitest";
import type { DocumentView } from "../../../../core/model/document-session";
import { actAndDraw } from "../../../testing/act-and-draw";
import { fakeTamwick } from "../../../testing/fake-tamwick";
import type { DocumentEditorProps } from "../../editor-props";
import { DocumentContext, OpenDocument } from "../open-document";
import { checkEdit, type as typeText } from "../testing/check-edit";
import "../testing/no-layout";
import { DocumentRibbon } from "./document-ribbon";

Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });

const text = (text: string, ...marks: object[]) => ({ type: "text", text, marks });
const mark = (type: string, attrs?: object) => ({ type, attrs });
const paragraph = (...content: object[]) => ({ type: "paragraph", content });
const changed = (type: string, id: number) =>
  mark(type, { id, author: "Ada", date: "2030-01-02T03:04:05.000Z" });

type Settings = Partial<DocumentView> & { layout?: object; review?: object; fullScreen?: boolean };

async function open(content: object[], settings: Settings = {}) {
  const { layout, review, fullScreen = false, ...session } = settings;
  const tamwick = fakeTamwick();
  Object.assign(window, { tamwick });
  const messages: string[] = [];
  const model = { kind: "document", doc: { type: "doc", content }, layout, review };
  const props = {
    session: { id: "file", model, editable: true, path: "", ...session },
    onChange: () => {},
    onUnfinished: () => {},
    report: (message: string) => message && messages.push(message),
    fullScreen,
  } as unknown as DocumentEditorProps;
  const opened = new OpenDocument(props);
  const { editor } = opened;
  const place = document.createElement("div");
  editor.mount(place);

  const drawings = vi.fn();
  const screen = document.body.appendChild(document.createElement("div"));
  const root = createRoot(screen);
  onTestFinished(async () => {
    await act(async () => root.unmount());
    editor.destroy();
    document.body.replaceChildren();
  });
  await act(async () =>
    root.render(
      <DocumentContext value={opened}>
        <Profiler id="ribbon" onRender={drawings}>
          <DocumentRibbon />
        </Profiler>
      </DocumentContext>,
    ),
  );
  screen.append(place);

  const control = <Element extends HTMLElement = HTMLButtonElement>(name: string) => {
    const found = [...document.querySelectorAll<Element>("button, select, input")].find(
      (each) => (each.ariaLabel ?? each.closest("label")?.textContent ?? each.textContent) === name,
    );
    if (!found) throw new Error(`There is no “${name}”.`);
    return found;
  };
  const pick = (name: string, value: string) => {
    const field = control<HTMLSelectElement>(name);
    field.value = value;
    field.dispatchEvent(new Event("change", { bubbles: true }));
  };
  return {
    document: opened,
    editor,
    tamwick,
    messages,
    drawings,
    control,
    click: (name: string) => actAndDraw(() => control(name).click()),
    pick,
    choose: (name: string, value: string) => act(async () => pick(name, value)),
    select: (from: number, to = from) =>
      actAndDraw(() => void editor.commands.setTextSelection({ from, to })),
    /** For `checkEdit`. */
    checked: { editor, messages, model: () => opened.model } as const,
  };
}

const values = (list: HTMLSelectElement) => [...list.options].map(({ value }) => value);

test("a read-only document shows every control, and the listed ones work", async () => {
  const { click, editor } = await open([paragraph(text("new", changed("insertion", 1)))], {
    editable: false,
  });
  expect(editor.isEditable).toBe(false);
  const working: string[] = [];
  const tabs = [...document.querySelectorAll(".ribbon-tabs button")].map((tab) => tab.textContent!);
  expect(tabs.join(" ")).toBe("File Home Insert Layout References Mailings Review View Developer");
  for (const tab of tabs) {
    await click(tab);
    for (const each of document.querySelectorAll(".ribbon :is(button, select, input):enabled"))
      working.push(each.ariaLabel ?? each.parentElement!.textContent!);
  }
  expect(working).toEqual([
    "New document",
    "Open file",
    "Find / replace",
    "Spell check",
    "Comments and changes",
    "Next change",
    "Full Screen",
    "Zoom out",
    "Zoom in",
    "Reset zoom",
  ]);
});

test("font and size are those of the text, else those of its heading or the document", async () => {
  const style = mark("textStyle", { fontFamily: "Caslon", fontSize: "18px" });
  const { control, select } = await open(
    [
      paragraph(text("ab"), text("cd", style)),
      { type: "heading", attrs: { level: 2 }, content: [text("ef")] },
    ],
    { layout: { defaultFont: "Georgia", defaultSize: 11.5 } },
  );
  const [font, size] = ["Document font", "Document font size"].map((name) =>
    control<HTMLSelectElement>(name),
  ) as [HTMLSelectElement, HTMLSelectElement];
  expect([font.value, size.value]).toEqual(["Georgia", "11.5pt"]);
  expect(values(size).slice(5, 8)).toEqual(["11pt", "11.5pt", "12pt"]);
  await select(4, 5);
  expect([font.value, size.value]).toEqual(["Caslon", "13.5pt"]);
  expect(values(font).slice(0, 4)).toEqual(["Caslon", "Georgia", "Arial", "Calibri"]);
  await select(7, 8);
  expect([font.value, size.value]).toEqual(["Georgia", "19.5pt"]);
});

test("a format is pressed where all of the selected text has it", async () => {
  const { control, select, click, editor } = await open([
    paragraph(text("ab", mark("bold"), mark("subscript")), text("cd", mark("italic"))),
  ]);
  const pressed = () =>
    ["Bold", "Italic", "Subscript", "Superscript"].filter(
      (name) => control(name).ariaPressed === "true",
    );
  await select(1, 3);
  expect(pressed()).toEqual(["Bold", "Subscript"]);
  await click("Superscript");
  expect(pressed()).toEqual(["Bold", "Superscript"]);
  await select(1, 5);
  expect(pressed()).toEqual([]);
  await select(5);
  await click("Bold");
  expect(pressed()).toEqual(["Bold", "Italic"]);
  typeText(editor, "!");
  expect(editor.state.doc.firstChild!.lastChild!.marks).toHaveLength(2);
});

test("paragraphs that become headings stay aligned", async () => {
  const centered = { ...paragraph(text("ab")), attrs: { textAlign: "center" } };
  const { checked, pick, editor, select } = await open([centered, centered]);
  await select(1, 6);
  await act(() => checkEdit(checked, () => pick("Paragraph style", "3")));
  for (const { type, attrs } of editor.state.doc.children)
    expect([type.name, attrs.level, attrs.textAlign]).toEqual(["heading", 3, "center"]);
});

test("program text that becomes a heading keeps its lines", async () => {
  const { checked, pick, editor } = await open([{ type: "codeBlock", content: [text("a\nb")] }]);
  await act(() => checkEdit(checked, () => pick("Paragraph style", "1")));
  const { children } = editor.state.doc.firstChild!;
  expect(children.map(({ type }) => type.name)).toEqual(["text", "hardBreak", "text"]);
});

test("a heading takes the size of headings, unless another was chosen", async () => {
  const size = (fontSize: string) => mark("textStyle", { fontFamily: "Caslon", fontSize });
  const { checked, pick, editor } = await open(
    [paragraph(text("as all text", size("11pt")), text("chosen", size("14pt")))],
    { layout: { defaultFont: "Caslon", defaultSize: 11 } },
  );
  await act(() => checkEdit(checked, () => pick("Paragraph style", "1")));
  const { children } = editor.state.doc.firstChild!;
  expect(children.map(({ marks }) => marks[0]!.attrs.fontSize)).toEqual([null, "14pt"]);
});

test("a style chosen for a selected line changes no text around it", async () => {
  const { pick, editor } = await open(
    [paragraph(text("ab", mark("textStyle", { fontSize: "11pt" }))), { type: "horizontalRule" }],
    { layout: { defaultSize: 11 } },
  );
  const { doc } = editor.state;
  await act(async () => {
    editor.commands.setNodeSelection(4);
    pick("Paragraph style", "1");
  });
  expect(editor.state.doc.toJSON()).toEqual(doc.toJSON());
});

test("all selected cells become lists, and stop being lists", async () => {
  const cell = (word: string) => ({ type: "tableCell", content: [paragraph(text(word))] });
  const row = { type: "tableRow", content: [cell("ab"), cell("cd"), cell("ef")] };
  const { checked, click, control, editor } = await open([{ type: "table", content: [row] }]);
  const kinds = () =>
    editor.state.doc.firstChild!.firstChild!.children.map((cell) => cell.firstChild!.type.name);
  await act(async () => void editor.commands.setCellSelection({ anchorCell: 8, headCell: 2 }));
  await act(() => checkEdit(checked, () => control("Bullets").click()));
  expect(kinds()).toEqual(["bulletList", "bulletList", "paragraph"]);
  await click("Bullets");
  expect(kinds()).toEqual(["paragraph", "paragraph", "paragraph"]);
});

test("clearing the formatting keeps comments and tracked changes", async () => {
  const date = "2030-01-02T03:04:05.000Z";
  const comment = { id: 7, text: "Why?", author: "Ada", initials: "A", date, resolved: false };
  const { checked, control, editor, select } = await open(
    [
      {
        type: "heading",
        attrs: { level: 2, textAlign: "center" },
        content: [text("ab", mark("bold"), mark("comment", { id: 7 }), changed("insertion", 1))],
      },
    ],
    { review: { comments: [comment] } },
  );
  await select(1, 3);
  await act(() => checkEdit(checked, () => control("Clear formatting").click()));
  const { type, attrs, firstChild } = editor.state.doc.firstChild!;
  expect([type.name, attrs.textAlign]).toEqual(["paragraph", null]);
  expect(firstChild!.marks.map((mark) => mark.type.name)).toEqual(["insertion", "comment"]);
});

test.each(["Page break", "Horizontal line", "Table of contents"])(
  "after “%s” at the end, writing goes on below",
  async (name) => {
    const { click, checked, control, editor, select } = await open([paragraph(text("ab"))]);
    await click(name === "Table of contents" ? "References" : "Insert");
    await select(3);
    await act(() =>
      checkEdit(checked, () => {
        control(name).click();
        typeText(editor, "c");
      }),
    );
    expect(editor.state.doc.children.map((node) => node.textContent)).toEqual(["ab", "", "c"]);
  },
);

test("“Next change” visits each change once, also both halves of a replacement", async () => {
  const { click, editor } = await open([
    paragraph(text("old", changed("deletion", 1)), text("new", changed("insertion", 1))),
    paragraph(text("and "), text("more", changed("insertion", 2))),
    paragraph({ type: "footnote", attrs: { text: "Why?" }, marks: [changed("insertion", 3)] }),
  ]);
  await click("Review");
  const visited: string[] = [];
  for (let i = 0; i < 5; i += 1) {
    await click("Next change");
    const { from, to } = editor.state.selection;
    visited.push(editor.state.doc.textBetween(from, to, "", "※"));
  }
  expect(visited).toEqual(["old", "new", "more", "※", "old"]);
});

test("merged documents open beside their template", async () => {
  const { click, tamwick, messages } = await open([paragraph(text("Dear {{Name}}"))]);
  const merged = vi.fn();
  window.addEventListener("tamwick-open-merged", merged);
  onTestFinished(() => window.removeEventListener("tamwick-open-merged", merged));
  await click("Mailings");
  const letters = [{ id: "1" }, { id: "2" }] as DocumentView[];
  const answers = [
    () => null,
    () => letters,
    () => {
      throw new Error("Choose a recipient file up to 1 MiB.");
    },
  ];
  for (const mailMerge of answers) {
    tamwick.answer({ mailMerge });
    await click("Create merged documents…");
  }
  expect(merged).toHaveBeenCalledOnce();
  expect(merged.mock.calls[0]![0].detail).toBe(letters);
  expect(messages).toEqual([
    "2 merged documents created. Save each copy when ready.",
    "Choose a recipient file up to 1 MiB.",
  ]);
});

test("the zoom stays between 50 and 180 percent and ends “Fit width”", async () => {
  const { click, control, document } = await open([paragraph()], { fullScreen: true });
  await click("View");
  await click("Fit width");
  expect(document.view.fitWidth).toBe(true);
  const clickWhileEnabled = async (name: string) => {
    while (!control(name).disabled) await click(name);
  };
  await clickWhileEnabled("Zoom out");
  expect(document.view).toMatchObject({ zoom: 50, fitWidth: false });
  await clickWhileEnabled("Zoom in");
  expect(document.view.zoom).toBe(180);
  await click("Reset zoom");
  expect(document.view.zoom).toBe(100);
});

test("another tab takes the keyboard from a list of the old one to the text", async () => {
  const { click, control, editor } = await open([paragraph(text("ab"))]);
  editor.view.dom.focus();
  control("Document font").focus();
  await click("Review");
  expect(document.activeElement).toBe(editor.view.dom);
});

test("long numbers from files are shown in short", async () => {
  const spaced = { ...paragraph(text("ab")), attrs: { lineHeight: 259 / 240 } };
  const { click, control } = await open([spaced], { layout: { top: 1417 / 1440 } });
  const spacing = control<HTMLSelectElement>("Line spacing");
  expect([spacing.value, spacing.selectedOptions[0]!.text]).toEqual([
    `${259 / 240}`,
    "1.08 spacing",
  ]);
  await click("Layout");
  expect(document.querySelector(".ribbon-hint")!.textContent).toContain("· 0.98 in top margin");
});

test("the ribbon isn't drawn again while nothing changes in it", async () => {
  const { editor, drawings } = await open([paragraph(text("ab"))]);
  await actAndDraw(() => typeText(editor, "c")); // now there is something to undo
  drawings.mockClear();
  await actAndDraw(() => typeText(editor, "def"));
  expect(drawings).not.toHaveBeenCalled();
});
