// @vitest-environment jsdom
import { expect, test } from "vitest";
import type { InlineNode, Mark } from "../../../../documents/model/rich-document";
import { documentOf, paragraph } from "../../../../documents/testing/documents";
import { checkEdit, paste } from "../testing/check-edit";
import { openEditor } from "../testing/open-editor";

const change = (type: "insertion" | "deletion", text: string): InlineNode => {
  const attrs = { id: type.length, author: "Ada", date: "2026-01-01T00:00:00.000Z" };
  return { type: "text", text, marks: [{ type, attrs } as Mark] };
};
const contract = documentOf(
  paragraph("Paid without ", change("deletion", "any "), change("insertion", "every "), "cut."),
  paragraph(change("deletion", "Signed "), "Ada"),
);

test.each([
  ["markup", "Paid without any every cut.\nSigned Ada", "\n"],
  ["final", "Paid without every cut.\nAda", "any Signed "],
  ["original", "Paid without any cut.\nSigned Ada", "every "],
] as const)(
  "with the display %s, only what is shown is cut, and pasted anywhere",
  async (display, shown, left) => {
    const opened = openEditor({ ...contract, review: { display } });
    const { editor } = opened;
    const types = new Map<string, string>();
    const clipboardData = { clearData() {}, setData: types.set.bind(types) };
    const cut = new Event("cut", { bubbles: true, cancelable: true });
    editor.commands.selectAll();
    await checkEdit(opened, () =>
      editor.view.dom.dispatchEvent(Object.assign(cut, { clipboardData })),
    );
    expect(types.get("text/plain")).toBe(shown);
    expect(editor.state.doc.textContent).toBe(left.trimStart());

    const html = types.get("text/html")!;
    expect(/<(ins|del)\b/.test(html)).toBe(display === "markup");
    for (const source of [html, html.replace("data-tamwick-copy", "data-elsewhere")]) {
      const other = openEditor(documentOf(paragraph())).editor;
      paste(other, source);
      expect(other.getText({ blockSeparator: "\n" })).toBe(shown);
    }
  },
);
