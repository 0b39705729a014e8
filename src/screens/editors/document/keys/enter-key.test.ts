// @vitest-environment jsdom
import type { Editor } from "@tiptap/core";
import { expect, test } from "vitest";
import type { Mark } from "../../../../documents/model/rich-document";
import {
  documentOf,
  heading,
  item,
  paragraph,
  styled,
  text,
} from "../../../../documents/testing/documents";
import { checkEdit, type } from "../testing/check-edit";
import "../testing/no-layout";
import { openEditor } from "../testing/open-editor";

function pressEnter({ view }: Editor) {
  const press = new KeyboardEvent("keydown", { key: "Enter", bubbles: true, cancelable: true });
  view.dom.dispatchEvent(press);
}

const sized = (fontSize: string): Mark => ({ type: "textStyle", attrs: { fontSize } });

test("below a heading that has its look in its text, Enter begins ordinary text", async () => {
  const title = heading(1, text("Dear Ada", { type: "bold" }, sized("18pt")));
  const body = styled({ spaceAfter: 7 }, text("Body", sized("12pt")));
  const opened = openEditor(documentOf(title, body));
  const { editor } = opened;
  editor.commands.setTextSelection("Dear Ada".length + 1);
  await checkEdit(opened, () => {
    pressEnter(editor);
    type(editor, "New");
  });
  const added = editor.state.doc.child(1);
  expect(added.attrs.spaceAfter).toBe(7);
  expect(added.firstChild!.marks.map((mark) => [mark.type.name, mark.attrs.fontSize])).toEqual([
    ["textStyle", "12pt"],
  ]);
});

test("Enter takes the place of everything that is selected", async () => {
  const opened = openEditor(documentOf({ type: "horizontalRule" }, heading(1, "a"), styled({})));
  const { editor } = opened;
  await checkEdit(opened, () => {
    editor.commands.selectAll();
    pressEnter(editor);
    type(editor, "New");
  });
  expect(editor.state.doc.children.map(String)).toEqual(["paragraph", 'paragraph("New")']);
});

test.each([
  ["an item", 17, ["a", "", "c"]],
  ["two items", 18, ["a", "", ""]],
])("Enter over %s of a list leaves an empty item", async (_, to, left) => {
  const content = ["a", "b", "c"].map((words) => item(paragraph(words)));
  const above = item(paragraph(), { type: "bulletList", content });
  const opened = openEditor(documentOf({ type: "bulletList", content: [above] }));
  const { editor } = opened;
  editor.commands.setTextSelection({ from: 12, to }); // from "b" on
  await checkEdit(opened, () => pressEnter(editor));
  const items = editor.state.doc.firstChild!.firstChild!.lastChild!.children;
  expect(items.map(({ textContent }) => textContent)).toEqual(left);
});

test("Enter in an empty item goes up a level, also where others follow", async () => {
  const items = ["", "c"].map((words) => item(paragraph(...(words ? [words] : []))));
  const content = [item(paragraph("a"), { type: "bulletList", content: items })];
  const opened = openEditor(documentOf({ type: "bulletList", content }));
  opened.editor.commands.setTextSelection(8); // above "c"
  await checkEdit(opened, () => pressEnter(opened.editor));
  expect(String(opened.editor.state.doc.firstChild)).toBe(
    'bulletList(listItem(paragraph("a")), listItem(paragraph, bulletList(listItem(paragraph("c")))))',
  );
});
