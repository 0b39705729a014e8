// @vitest-environment jsdom
import type { Editor } from "@tiptap/core";
import { Selection, TextSelection } from "@tiptap/pm/state";
import { CellSelection } from "@tiptap/pm/tables";
import { expect, onTestFinished, test, vi } from "vitest";
import type {
  BlockNode,
  CellNode,
  InlineNode,
  ListItemNode,
  RichDocument,
} from "../../../../documents/model/rich-document";
import {
  cell,
  documentOf,
  everything,
  heading,
  item,
  paragraph,
  row,
  styled,
  text,
} from "../../../../documents/testing/documents";
import { smallPng } from "../../../../documents/testing/pictures";
import { checkEdit, expectSame, paste, type } from "../testing/check-edit";
import "../testing/no-layout";
import { openEditor } from "../testing/open-editor";

const blank = documentOf(paragraph());

/** As in "<paragraph>plain bold[bold]". */
function shown({ doc }: RichDocument): string {
  const json = (value: unknown) => (value ? JSON.stringify(value).replaceAll('"', "") : "");
  const show = (nodes: readonly unknown[] = []): string =>
    (nodes as InlineNode[])
      .map(({ type, text, attrs, marks = [], content }) => {
        const formats = marks.map((mark) => mark.type + json(mark.attrs)).join(" ");
        if (type === "text") return formats ? `${text}[${formats}]` : text;
        return `<${type}${json(attrs)}>${show(content)}`;
      })
      .join("");
  return show(doc.content);
}

test.each([
  [
    "a colour in another notation",
    `<p>a<span style="color: rgb(255, 0, 0)">b</span></p>`,
    "<paragraph>ab[textStyle{color:#ff0000}]",
  ],
  [
    "the look of a whole page",
    `<div style="font-size:13.333px;color:#00f"><p>a <b>b</b></p>\n<p style="color:#008000">c</p></div>`,
    "<paragraph>a [textStyle{color:#0000ff,fontSize:13.3px}]" +
      "b[textStyle{color:#0000ff,fontSize:13.3px} bold]" +
      "<paragraph>c[textStyle{color:#008000,fontSize:13.3px}]",
  ],
  [
    "sizes that depend on the text around",
    `<div style="font-size:20px"><h2>a<small style="font-size:50%">b</small></h2><code style="font-size:.5em">c</code></div>`,
    "<heading{level:2}>ab[textStyle{fontSize:6pt}]<paragraph>c[textStyle{fontSize:7.5pt} code]",
  ],
  [
    "HTML of LibreOffice",
    `<style>p {text-align:left}</style><p align="center" style="margin-bottom: 0.1in"><font color="#800000" face="Liberation Serif, serif">` +
      `<font size="4" style="font-size: 14pt">a</font></font></p>`,
    "<paragraph{textAlign:center,spaceAfter:7.2}>a" +
      "[textStyle{color:#800000,fontFamily:Liberation Serif,fontSize:14pt}]",
  ],
  [
    "cells of a spreadsheet, whose numbers stand on the right",
    `<table align=center><tr><td align=right>1 <b>2</b><br>3<td style="text-align:center"><div>a</div><p align=left>b</p><td>c</table>`,
    `<table><tableRow><tableCell><paragraph{textAlign:right}>1 2[bold]<hardBreak>3` +
      "<tableCell><paragraph{textAlign:center}>a<paragraph{textAlign:left}>b<tableCell><paragraph>c<paragraph>",
  ],
  [
    "rules of a whole page, with less weight than what a paragraph says itself",
    `<html><head><style><!-- @page :first {margin:2cm} p.a, li {margin-left:0; font-size:11pt} p {color:#f00} --></style></head>` +
      `<body><p class=a style="margin-left:1in">a</p></body></html>`,
    "<paragraph{indentLeft:72}>a[textStyle{color:#ff0000,fontSize:11pt}]",
  ],
  [
    "as many rules of a page as can be written on its elements, the last ones first",
    `<style>p {color:#f00} p {--a:${"a".repeat(9 * 1024 * 1024)}} p {font-size:11pt}</style><p>a</p><p>b</p>`,
    "<paragraph>a[textStyle{fontSize:11pt}]<paragraph>b[textStyle{fontSize:11pt}]",
  ],
  [
    "text of a dark page, so that it can be read on a white one",
    `<div style="color:#eee;background:#1f1f1f">a<b style="color:#a00">b</b><code style="background:#333">c</code>` +
      `<p style="color:#fff;background:#fff">d</p></div>`,
    "<paragraph>ab[textStyle{color:#aa0000} bold]c[code]<paragraph>d[textStyle{color:#ffffff}]",
  ],
  [
    "part of a line as the browser copies it, on the ground of its page",
    `<span style="background-color: rgb(238, 238, 238); display: inline !important; float: none;">a</span>` +
      `<i style="background-color: rgb(238, 238, 238)">b</i><i style="background-color: rgb(255, 255, 0)">c</i>`,
    "<paragraph>ab[italic]c[textStyle{backgroundColor:#ffff00} italic]",
  ],
  [
    "lines that no paragraph stands around",
    `<dl><dt>a</dt><dt>b</dt></dl><details><summary>c</summary>d</details><span style="display: block">e</span>f`,
    "<paragraph>a<paragraph>b<paragraph>c<paragraph>d<paragraph>e<paragraph>f",
  ],
  [
    "as many empty lines as there were",
    `<div>a<br>\n</div><br><div>b<br><br></div><p><i>c<br></i>d</p>`,
    "<paragraph>a<paragraph><paragraph>b<hardBreak><paragraph>c[italic]<hardBreak>d",
  ],
  [
    "the empty lines of a mail",
    `<div dir="ltr">a<div><br></div><div><b><br></b></div><div>b</div><div><br></div></div>`,
    "<paragraph>a<paragraph><paragraph><paragraph>b<paragraph>",
  ],
  [
    "spacing that no page has",
    `<p style="margin:-3px 0 9000px 16px;text-indent:-9999px;line-height:normal">a</p>`,
    "<paragraph{indentLeft:12,indentRight:0}>a",
  ],
  [
    "links that a document may not hold",
    `<a href="http://a.org">a</a><a href="https://a.org/b">b</a><a href="https://u:p@a.org">c</a>`,
    "<paragraph>ab[link{href:https://a.org/b}]c",
  ],
  [
    "characters that no file can hold",
    `<p>a\u0001\ufffeb\ud800c<a href="https://a.org/\ufffe\nb">d</a><span style="font-family:'e\ufffe'">e</span></p>`,
    "<paragraph>ab\ufffdcd[link{href:https://a.org/b}]e",
  ],
  [
    "a picture with more than it may say",
    `<img src="${smallPng.replace(",", ",\n")}" width="100%" height="9000" alt="a\nb">`,
    `<image{src:${smallPng},alt:a b}><paragraph>`,
  ],
  [
    "a list that begins at no number",
    `<ol start="-5"><li>a</li></ol>`,
    "<orderedList><listItem><paragraph>a",
  ],
  [
    "a table with cells missing, in a list",
    "<ul><li><table><tr><td>a<td>b<tr><td rowspan=9>c</table></li></ul>",
    `<bulletList><listItem><table><tableRow><tableCell><paragraph>a<tableCell><paragraph>b` +
      "<tableRow><tableCell><paragraph>c<tableCell><paragraph><paragraph>",
  ],
  [
    "text that was tracked or commented elsewhere",
    `<p><ins>a</ins><del>b</del><span class="review-comment">c</span></p>`,
    "<paragraph>a[underline]b[strike]c",
  ],
  [
    "program text with its lines",
    `<div style="font-family:Georgia"><pre><code class="language-js">a <b>b</b>\n c\n</code></pre></div>`,
    "<codeBlock>a b[bold]\n c",
  ],
])("pastes %s", async (_, html, expected) => {
  const opened = openEditor(blank);
  const after = await checkEdit(opened, () => paste(opened.editor, html));
  expect(shown(after)).toBe(expected);
  expect(opened.messages).toEqual([]);
});

test("refuses what can't be saved as a whole, and says why", async () => {
  const opened = openEditor(documentOf(paragraph("before")));
  const wide = `<table><tr>${"<td>x</td>".repeat(51)}</tr></table>`;
  const after = await checkEdit(opened, () => paste(opened.editor, wide));
  expect(shown(after)).toBe("<paragraph>before");
  expect(opened.messages).toEqual(["Table cells overlap or exceed 50 columns."]);
});

test.each([
  ["1. a", "<orderedList><listItem><paragraph>a"],
  ["3. May", "<paragraph>3. May"],
  ["01. May", "<paragraph>01. May"],
  ["- a", "<bulletList><listItem><paragraph>a"],
  ["0. a", "<paragraph>0. a"],
  ["> 100 pieces", "<paragraph>> 100 pieces"],
  ["# 12", "<paragraph># 12"],
  ["--- ", "<paragraph>--- "],
  ["5 * 3 * 2 in __init__ or `a`", "<paragraph>5 * 3 * 2 in __init__ or `a`"],
  ["see https://example.org now", "<paragraph>see https://example.org now"],
])("typed %s gives %s", async (typed, expected) => {
  const opened = openEditor(blank);
  expect(shown(await checkEdit(opened, () => type(opened.editor, typed)))).toBe(expected);
});

test.each([
  ["several lines", (editor: Editor) => editor.commands.setTextSelection({ from: 2, to: 7 })],
  ["a note", (editor: Editor) => editor.commands.setNodeSelection(4)],
])("a correction elsewhere leaves %s alone while selected", (_, select) => {
  const note: InlineNode = { type: "footnote", attrs: { text: "A note" } };
  const { editor } = openEditor(
    documentOf(paragraph("one", note), paragraph("two"), paragraph("wrod")),
  );
  select(editor);
  const { view, state } = editor;
  const correct = () => state.tr.insertText("or", 13, 15);
  view.someProp("handleTextInput", (handle) => handle(view, 13, 15, "or", correct));
  expect(view.state.doc.eq(state.doc)).toBe(true);
});

test("the next number goes on with a list that stands above other text", async () => {
  const list: BlockNode = { type: "orderedList", content: [item(paragraph("a"))] };
  const opened = openEditor(documentOf(list, paragraph("about a"), paragraph()));
  const { editor } = opened;
  editor.view.dispatch(editor.state.tr.setSelection(Selection.atEnd(editor.state.doc)));
  const after = await checkEdit(opened, () => type(editor, "2. b"));
  expect(shown(after)).toContain("about a<orderedList{start:2}><listItem><paragraph>b");
});

test.each([
  ["<h2>a</h2>", "ab"],
  ["<ul><li>a</ul>", "ab"],
  ["<blockquote><p>a", "ab"],
  ["<pre>a\nc</pre>", "a<hardBreak>cb"],
])("words of %s join the text that they are pasted before", async (html, expected) => {
  const opened = openEditor(documentOf(paragraph("b")));
  opened.editor.commands.setTextSelection(1);
  const after = await checkEdit(opened, () => paste(opened.editor, html));
  expect(shown(after)).toBe(`<paragraph>${expected}`);
});

const list: BlockNode = { type: "bulletList", content: [item(paragraph("b"))] };

test.each([
  ["a heading", heading(2, "Next"), "<heading{level:2}>Next", heading(1, "Two")],
  ["a paragraph", styled({ spaceAfter: 9 }, "Next"), "<paragraph{spaceAfter:9}>Next", list],
])(
  "a chapter pasted before %s keeps its look, and so does that",
  async (_, next, shownNext, end) => {
    const chapter = [heading(1, "One"), styled({ textAlign: "right" }, "a")];
    const opened = openEditor(documentOf(next, ...chapter, end));
    const { editor } = opened;
    const { doc } = editor.state;
    const [from, to] = [doc.firstChild!.nodeSize, doc.content.size - doc.lastChild!.nodeSize].map(
      (pos) => Selection.near(doc.resolve(pos)).$from,
    );
    const copied = new TextSelection(from!, to).content();
    const { dom, text } = editor.view.serializeForClipboard(copied);
    editor.commands.setTextSelection(1);
    const after = await checkEdit(opened, () => paste(editor, dom.innerHTML, text));
    const pasted = "<heading{level:1}>One<paragraph{textAlign:right}>a";
    expect(shown(after)).toContain(`${pasted}${shownNext}${pasted}`);

    editor.commands.undo();
    editor.commands.setTextSelection({ from: from!.pos, to: to!.pos });
    editor.view.posAtCoords = () => ({ pos: 1, inside: 0, affinity: 1 });
    const drop = () =>
      editor.view.someProp("handleDrop", (handle) =>
        handle(editor.view, new MouseEvent("drop") as DragEvent, copied, true),
      );
    expect(shown(await checkEdit(opened, drop))).toMatch(`${pasted}${shownNext}<`);
  },
);

test.each([
  ["two", "three", "one", "<bulletList><listItem>two<listItem>one"],
  ["two", "three+2", "one", "<bulletList><listItem>two<listItem>thone"],
  [
    "two",
    "three",
    "Next",
    "<bulletList><listItem>two<heading{level:1,pageBreakBefore:true}>Next<bulletList>",
  ],
  ["3b", "four", "3a", "three<bulletList><listItem>3b<listItem>3a<listItem>3b<listItem>four"],
  ["3b", "four", "Next", "<bulletList><listItem>3b<heading{level:1,pageBreakBefore:true}>Next"],
  ["3a", "four+4", "3b", "three<bulletList><listItem>3a<listItem>3a<listItem>3b<listItem>four3b"],
  ["3a", "four", "two", "one<bulletList><listItem>3a<listItem>3b<listItem>two"],
  ["three", "3b", "one", "<bulletList><listItem>three<bulletList><listItem>3a<listItem>one"],
  ["x", "y", "one", "<bulletList><listItem>x<listItem>one"], // from a cell
  ["in four", "in four+7", "one", "<bulletList><listItem>in fourone"],
  ["Cell", "x", "Next", "<heading{level:2}>Cell<heading{level:1,pageBreakBefore:true}>Next"],
  // as after Enter
  ["Cell", "x", "Next+4", "NextCell<paragraph><bulletList>"],
  ["Cell", "x", "Next+2", "NeCell<heading{level:1}>xt"],
  ["two", "three", "Next+2", "Netwo<heading{level:1}>xt"],
  ["four", "Cell", "one+1", "in four<listItem>ne<listItem>two"],
  ["Next", "one", "two", "}>Next<listItem>two"],
])("what is copied from “%s” to “%s” is the same before “%s”", async (from, to, at, expected) => {
  const bullets = (...content: ListItemNode[]): BlockNode => ({ type: "bulletList", content });
  const [one, two, a, b, x, y] = ["one", "two", "3a", "3b", "x", "y"].map((words) =>
    item(paragraph(words)),
  );
  const three = item(paragraph("three"), bullets(a!, b!));
  const four = item(paragraph("four"), { type: "table", content: [row(cell("in four"))] });
  const inCell: CellNode = { type: "tableCell", content: [heading(2, "Cell"), bullets(x!, y!)] };
  const table: BlockNode = { type: "table", content: [row(inCell)] };
  const next = { ...heading(1, "Next"), attrs: { level: 1, pageBreakBefore: true } } as BlockNode;
  const opened = openEditor(documentOf(next, bullets(one!, two!, three, four), table));
  const { editor } = opened;
  const { doc } = editor.state;
  const place = (name: string) => {
    const [words, letters = 0] = name.split("+");
    let found = 0;
    doc.descendants((node, pos) => void (node.text === words && (found = pos)));
    return found + Number(letters);
  };
  const copied = doc.slice(place(from), place(to), true);
  const { dom, text } = editor.view.serializeForClipboard(copied);
  editor.commands.setTextSelection(place(at));
  const after = await checkEdit(opened, () => paste(editor, dom.innerHTML, text));
  expect(shown(after).replaceAll("<listItem><paragraph>", "<listItem>")).toContain(expected);
});

test.each(["list", "quotation"])(
  "what is cut from a %s and pasted back is the same again",
  (where) => {
    const line = (words: string, ...below: BlockNode[]) => item(paragraph(words), ...below);
    const below: BlockNode = {
      type: "orderedList",
      content: [
        line("a"),
        line("b", { type: "bulletList", content: [line("x"), line("y")] }),
        line("c"),
      ],
    };
    const bullets: BlockNode = { type: "bulletList", content: [line("d")] };
    const content = [line("one"), line("two", below), line("three", bullets), line("four")];
    const list: BlockNode = { type: "bulletList", content };
    const quoted = [paragraph("before"), paragraph("said"), list, paragraph("behind")];
    const { editor } = openEditor(
      where === "list"
        ? documentOf(list, heading(1, "Next"))
        : documentOf({ type: "blockquote", content: quoted }),
    );
    const { doc } = editor.state;
    const ends: number[] = [];
    doc.descendants(({ isTextblock, content }, pos) => {
      if (isTextblock) ends.push(pos + 1, pos + 1 + content.size);
    });
    for (const [index, from] of ends.entries())
      for (const to of ends.slice(index + 1)) {
        // Behind words, a line end takes the level of the next line with it.
        const isEnd = doc.resolve(from).parentOffset > 0 && doc.resolve(to).parentOffset === 0;
        if (isEnd) continue;
        editor.commands.setTextSelection({ from, to });
        const copied = editor.view.serializeForClipboard(editor.state.selection.content());
        editor.view.dispatch(editor.state.tr.deleteSelection().setMeta("uiEvent", "cut"));
        paste(editor, copied.dom.innerHTML, copied.text);
        expect(editor.state.doc.toString(), `${from} to ${to}`).toBe(doc.toString());
      }
  },
);

test.each([
  ["a", "<listItem><listItem>ax<listItem>y<listItem>b"],
  ["b", "<listItem><listItem>a<listItem>bx<listItem>y"],
  ["", "<listItem>x<listItem>y<listItem>a<listItem>b"],
])(
  "lines and items from elsewhere, pasted behind “%s” in a numbered list, are items of it",
  async (at, expected) => {
    const content = ["", "a", "b", "c"].map((words) => item(paragraph(...(words ? [words] : []))));
    const numbered: BlockNode = { type: "orderedList", content };
    const below: BlockNode = { type: "bulletList", content: [item(paragraph("above"), numbered)] };
    for (const list of [numbered, below])
      for (const html of ["", "<ul><li>x<li>y</ul>", "<ul><li>x</ul><p>y</p>"]) {
        const opened = openEditor(documentOf(list));
        const { editor } = opened;
        editor.state.doc.descendants(({ isTextblock, textContent, nodeSize }, pos) => {
          if (isTextblock && textContent === at)
            editor.commands.setTextSelection(pos + nodeSize - 1);
        });
        const after = await checkEdit(opened, () => paste(editor, html, "x\ny"));
        const all = `${list === below ? "<bulletList><listItem>above" : ""}<orderedList>${expected}<listItem>c`;
        expect(shown(after).replaceAll("<paragraph>", "")).toBe(all);
      }
  },
);

test("a picture among lines pasted into a list gets no number of its own", async () => {
  const content = ["a", "b"].map((words) => item(paragraph(words)));
  const opened = openEditor(documentOf({ type: "orderedList", content }));
  opened.editor.commands.setTextSelection(4); // behind "a"
  const html = `<p>x</p><img src="${smallPng}"><p>y</p>`;
  const after = await checkEdit(opened, () => paste(opened.editor, html));
  const items = shown(after).replaceAll("<paragraph>", "").split("<listItem>").slice(1);
  expect(items).toEqual([expect.stringMatching(/^ax<image/), "y", "b"]);
});

test("what is put before or between two lists leaves them their kinds", async () => {
  const list = (type: "orderedList" | "bulletList", ...items: string[]): BlockNode => ({
    type,
    content: items.map((words) => item(paragraph(words))) as [ListItemNode],
  });
  const opened = openEditor(
    documentOf(list("orderedList", "a", "b"), paragraph(), list("bulletList", "c", "d")),
  );
  const { editor } = opened;
  const copied = editor.view.serializeForClipboard(editor.state.doc.slice(17, 22, true));
  editor.commands.setTextSelection(3);
  const after = await checkEdit(opened, () => paste(editor, copied.dom.innerHTML, copied.text));
  expect(after.doc.content?.[0]).toEqual(list("orderedList", "c", "a", "b"));

  editor.commands.undo();
  editor.commands.setTextSelection({ from: 8, to: 17 }); // from "b" to "c"
  const { doc } = await checkEdit(opened, () => paste(editor, "", "x\ny\n"));
  expect(doc.content).toEqual([list("orderedList", "a", "x", "y"), list("bulletList", "c", "d")]);
});

test("a list keeps its numbers when the line above it is deleted", async () => {
  const numbered = (words: string): BlockNode => ({
    type: "orderedList",
    content: [item(paragraph(words))],
  });
  const opened = openEditor(documentOf(numbered("a"), paragraph("b"), numbered("c")));
  opened.editor.commands.setTextSelection({ from: 4, to: 9 }); // behind "a" to behind "b"
  const after = await checkEdit(opened, () => opened.editor.commands.deleteSelection());
  expect(after.doc.content).toEqual([numbered("a"), numbered("c")]);
});

test("a line pasted over another leaves the chapter behind on its new page", async () => {
  const attrs = { level: 1, pageBreakBefore: true };
  const opened = openEditor(
    documentOf(paragraph("a"), { type: "heading", attrs, content: [text("Next")] }),
  );
  opened.editor.commands.setTextSelection({ from: 1, to: 4 });
  const after = await checkEdit(opened, () => paste(opened.editor, "", "b\n"));
  expect(shown(after)).toBe("<paragraph>b<heading{level:1,pageBreakBefore:true}>Next");
});

test("writing goes on behind a line that was dragged into a text below", async () => {
  const opened = openEditor(documentOf(paragraph("a"), paragraph("b"), paragraph("cd")));
  const { editor } = opened;
  editor.commands.setTextSelection({ from: 1, to: 4 });
  const line = editor.state.selection.content();
  editor.view.posAtCoords = () => ({ pos: 8, inside: 6, affinity: 1 });
  const after = await checkEdit(opened, () => {
    editor.view.someProp("handleDrop", (handle) =>
      handle(editor.view, new MouseEvent("drop") as DragEvent, line, true),
    );
    type(editor, "e");
  });
  expect(shown(after)).toBe("<paragraph>b<paragraph>ca<paragraph>ed");
});

test("an item is dropped exactly where it should, also into one that begins alike", async () => {
  const content = ["abc", "abd"].map((words) => item(paragraph(words)));
  const opened = openEditor(documentOf({ type: "bulletList", content }));
  const { editor } = opened;
  editor.commands.setTextSelection({ from: 3, to: 10 }); // from "abc" to "abd"
  const line = editor.state.selection.content();
  editor.view.posAtCoords = () => ({ pos: 11, inside: 9, affinity: 1 }); // behind the "a"
  await checkEdit(opened, () =>
    editor.view.someProp("handleDrop", (handle) =>
      handle(editor.view, new MouseEvent("drop") as DragEvent, line, true),
    ),
  );
  const items = editor.state.doc.firstChild!.children;
  expect(items.map(({ textContent }) => textContent)).toEqual(["aabc", "bd"]);
});

test("a pasted item that ends in a table takes no text into that", async () => {
  const opened = openEditor(
    documentOf({ type: "bulletList", content: [item(paragraph("one"))] }, paragraph()),
  );
  opened.editor.commands.setTextSelection(3);
  const html = "<ul><li>a<table><tr><td>b</table></ul>";
  const after = await checkEdit(opened, () => paste(opened.editor, html));
  expect(shown(after)).toContain("<tableCell><paragraph>b<listItem><paragraph>one");
});

test.each([
  ["a picture", `<img src="${smallPng}">`],
  ["a table", "<p>a</p><table><tr><td>b</table>"],
])("writing goes on behind %s pasted at the end", async (_, html) => {
  const opened = openEditor(documentOf(paragraph("before"), paragraph()));
  const { editor } = opened;
  editor.commands.setTextSelection(editor.state.doc.content.size);
  await checkEdit(opened, () => paste(editor, html));
  const pasted = editor.state.doc;
  type(editor, "c");
  expect(editor.state.doc.lastChild!.textContent).toBe("c");
  expect(editor.state.doc.childCount).toBe(pasted.childCount);
});

test("writing goes on in a paragraph that comes into an empty line with a look of its own", async () => {
  const opened = openEditor(documentOf(paragraph(), paragraph("next")));
  const { editor } = opened;
  editor.commands.setTextSelection(1);
  await checkEdit(opened, () => paste(editor, `<p style="text-align: center">a</p>`));
  const after = await checkEdit(opened, () => type(editor, "b"));
  expect(shown(after)).toBe("<paragraph{textAlign:center}>ab<paragraph>next");
});

test.each([
  ["the end", 4, "ae"],
  ["all", 3, "e"],
])(
  "words pasted over %s of one list and an item of another leave that its numbers",
  async (_, from, left) => {
    const opened = openEditor(
      documentOf(
        { type: "bulletList", content: [item(paragraph("ab"))] },
        { type: "orderedList", content: [item(paragraph("c")), item(paragraph("d"))] },
      ),
    );
    opened.editor.commands.setTextSelection({ from, to: 12 }); // to the end of "c"
    const after = await checkEdit(opened, () => paste(opened.editor, "<b>e</b>"));
    expect(shown(after)).toBe(
      `<bulletList><listItem><paragraph>${left}[bold]<orderedList><listItem><paragraph>d`,
    );
  },
);

test("writing goes on between a pasted picture and the one behind it", async () => {
  const picture = { type: "image", attrs: { src: smallPng } } as const;
  const opened = openEditor(documentOf(paragraph("a"), picture));
  const { editor } = opened;
  editor.commands.setTextSelection(2);
  await checkEdit(opened, () => paste(editor, `<img src="${smallPng}">`));
  type(editor, "b");
  expect(
    editor.state.doc.children.map(({ type, textContent }) => textContent || type.name),
  ).toEqual(["a", "image", "b", "image"]);
});

const elsewhere = `<img src="https://a.org/b.png">`;

test.each([
  ["a picture that was copied alone comes with its bytes", elsewhere, smallPng, smallPng],
  ["one that is too large says so", elsewhere, "A".repeat(3e6), "up to 2 MiB."],
])("%s", async (_, html, source, outcome) => {
  // The test's page knows no pictures.
  vi.stubGlobal(
    "Image",
    class {
      decode = async () => {};
    },
  );
  onTestFinished(() => void vi.unstubAllGlobals());
  const { editor, messages } = openEditor(blank);
  const bytes = Buffer.from(source.split(",").at(-1)!, "base64");
  paste(editor, html, "", { files: [{ type: "image/png", arrayBuffer: async () => bytes }] });
  const seen = () => [...messages, editor.state.doc.firstChild!.attrs.src].join(" ");
  await vi.waitFor(() => expect(seen()).toContain(outcome));
});

test("texts of office programs keep their tabs and blanks", async () => {
  const opened = openEditor(blank);
  const html =
    `<head><meta name="generator" content="LibreOffice 7.4"><style>p {}</style></head><body><p>\n` +
    `a\tb  c<img src="file:///tmp/1.png">d<span style='mso-tab-count:2'>&nbsp;&nbsp; </span>e</p>`;
  const after = await checkEdit(opened, () => paste(opened.editor, html));
  expect(shown(after)).toBe("<paragraph>a\tb  cd\t\te");
  expect(opened.messages).toEqual([]);
});

test("one cell of a worksheet is pasted as text", async () => {
  const opened = openEditor(documentOf(paragraph(text("Price: ", { type: "bold" }))));
  opened.editor.commands.setTextSelection(8);
  await checkEdit(opened, () => paste(opened.editor, "<table><tr><td>1.50</table>", "1.50\n"));
  expect(shown(opened.model())).toBe("<paragraph>Price: 1.50[bold]");
});

test("a letter that stands in one cell keeps its formatting", async () => {
  const opened = openEditor(blank);
  const html = "<table><tr><td><h1>Offer</h1><p>a <b>b</b></p></td></tr></table>";
  const after = await checkEdit(opened, () => paste(opened.editor, html, "Offer\n\na b\n"));
  expect(shown(after)).toContain("<tableCell><heading{level:1}>Offer<paragraph>a b[bold]");
});

test("plain text is pasted as it stands", async () => {
  const opened = openEditor(blank);
  const after = await checkEdit(opened, () =>
    paste(opened.editor, "", "0. __a__\r\n\r\nhttp://b.org"),
  );
  expect(shown(after)).toBe("<paragraph>0. __a__<paragraph><paragraph>http://b.org");
});

test("writing goes on behind lines that are pasted over themselves", async () => {
  const opened = openEditor(documentOf(paragraph("a"), paragraph("b")));
  const { editor } = opened;
  editor.commands.setTextSelection({ from: 1, to: 5 });
  paste(editor, "", "a\nb");
  expect(shown(await checkEdit(opened, () => type(editor, "c")))).toBe("<paragraph>a<paragraph>bc");
});

test("an empty heading takes the first pasted line, and writing goes on below", async () => {
  const opened = openEditor(documentOf(heading(1)));
  const after = await checkEdit(opened, () => {
    paste(opened.editor, "", "a\n");
    type(opened.editor, "b");
  });
  expect(shown(after)).toBe("<heading{level:1}>a<paragraph>b");
});

// ── Between our own editors ──────────────────────────────────────────────────

/** With its colours written as CSS writes them. */
const original: RichDocument = JSON.parse(JSON.stringify(everything).replace("#C00000", "#c00000"));

function copyAll({ view, state }: Editor): string {
  return view.serializeForClipboard(state.doc.slice(0, state.doc.content.size)).dom.innerHTML;
}

function withoutMarks(names: RegExp, { doc }: RichDocument): RichDocument["doc"] {
  const json = JSON.stringify(doc, (name, value) =>
    name === "marks" ? value.filter(({ type }: { type: string }) => !names.test(type)) : value,
  );
  return JSON.parse(json);
}

test("a copy between documents is complete, but for comments", async () => {
  const html = copyAll(openEditor(original).editor);
  const opened = openEditor(blank);
  opened.editor.commands.selectAll();
  const after = await checkEdit(opened, () => paste(opened.editor, html));
  // Changes get new numbers.
  const numberless = (doc: RichDocument["doc"]): RichDocument => ({
    ...after,
    doc: JSON.parse(JSON.stringify(doc).replace(/"id":\d+/g, '"id":1')),
  });
  expectSame(numberless(after.doc), numberless(withoutMarks(/comment/, original)));
});

test("one cell of a document's table keeps its look and notes", () => {
  const note = { type: "footnote", attrs: { text: "note" } } as const;
  const content = [paragraph(text("a", { type: "bold" }), note)];
  const table: BlockNode = {
    type: "table",
    content: [row({ type: "tableCell", content })],
  };
  const { editor, model } = openEditor(documentOf(table, paragraph()));
  const { dom, text: plain } = editor.view.serializeForClipboard(
    CellSelection.create(editor.state.doc, 2).content(),
  );
  editor.commands.setTextSelection(editor.state.doc.content.size);
  paste(editor, dom.innerHTML, plain);
  expect(shown(model()).match(/a\[bold\]<footnote/g)).toHaveLength(2);
});

test("a copy that another program has changed comes as it is now", () => {
  const { editor, model } = openEditor(documentOf(paragraph("100 euros")));
  paste(editor, copyAll(editor).replace("100 euros", "900 euros"));
  expect(shown(model())).toContain("900 euros");
});

test("what was copied is still complete after something else was dragged", async () => {
  const note = { type: "footnote", attrs: { text: "note" } } as const;
  const { editor, model } = openEditor(documentOf(paragraph("a", note), paragraph("b")));
  const html = copyAll(editor);
  editor.commands.setTextSelection(5);
  const data = { clearData() {}, setData() {}, files: [] };
  const drag = Object.assign(new Event("dragstart", { bubbles: true }), { dataTransfer: data });
  editor.view.dom.dispatchEvent(drag);
  await Promise.resolve();
  paste(editor, html);
  expect(shown(model())).toBe(
    "<paragraph>a<footnote{text:note}><paragraph>a<footnote{text:note}><paragraph>b<paragraph>b",
  );
});

test("places without formatting get a line for each paragraph, and the cells of tables", () => {
  const merged = [
    row(cell("a", { rowspan: 2 }), cell("b", { colspan: 2 })),
    row({ type: "tableCell", content: [paragraph("c"), paragraph("d")] }, cell("e")),
    row(cell("f"), cell(""), cell("g")),
  ];
  const { editor } = openEditor(
    documentOf(
      paragraph("Dear Ada,", { type: "hardBreak" }, "hello"),
      paragraph(),
      { type: "bulletList", content: [item(paragraph("one")), item(paragraph("two"))] },
      { type: "table", content: merged },
    ),
  );
  editor.commands.selectAll();
  const { view, state } = editor;
  expect(view.serializeForClipboard(state.selection.content()).text.split("\n")).toEqual([
    "Dear Ada,",
    "hello",
    "",
    "one",
    "two",
    "a\tb\t",
    "\tc d\te",
    "f\t\tg",
  ]);

  const cells: number[] = [];
  state.doc.descendants((node, pos) => void (node.type.name === "tableCell" && cells.push(pos)));
  const some = CellSelection.create(state.doc, cells[2]!, cells.at(-1));
  expect(view.serializeForClipboard(some.content()).text).toBe("c d\te\n\tg");
});

test("another window gets all the rest through HTML", async () => {
  const isLost = /footnote|tableOfContents|bibliography|keepNext/;
  const doc = withoutMarks(/comment|insertion|deletion/, original);
  const model = documentOf(...doc.content!.filter((block) => !isLost.test(JSON.stringify(block))));
  const html = copyAll(openEditor(model).editor).replace("data-tamwick-copy", "data-elsewhere");
  const opened = openEditor(blank);
  opened.editor.commands.selectAll();
  const after = await checkEdit(opened, () => paste(opened.editor, html));
  expectSame(after, { ...after, doc: model.doc });
});

test("a source has one key here, and a key one source", async () => {
  const source = {
    author: "Curie",
    year: "1911",
    title: "Radioactivity",
    publisher: "",
  };
  const cite = (key: string, year = "1911") =>
    paragraph({ type: "citation", attrs: { key, ...source, year } });
  const html = copyAll(
    openEditor(documentOf(cite("a", "1900"), cite("b"), cite("a", "1900"))).editor,
  );
  const opened = openEditor(documentOf(cite("a"), heading(1)));
  opened.editor.commands.setTextSelection(4);
  const after = await checkEdit(opened, () => paste(opened.editor, html));
  const keys = after.doc.content!.flatMap(({ content = [] }) =>
    (content as InlineNode[]).map(({ attrs }) => (attrs as { key: string }).key),
  );
  expect(keys).toEqual(["a", expect.any(String), "a", keys[1]]);
  expect(keys[1]).not.toBe("a");
});

test("pasted cells cut a merged cell within its table", async () => {
  const content = [row(cell("a"), cell("b", { rowspan: 2 })), row(cell("c"))];
  const opened = openEditor(documentOf(paragraph("before"), { type: "table", content }));
  const { editor } = opened;
  editor.commands.setTextSelection(12); // in "a"
  await checkEdit(opened, () => paste(editor, "<table><tr><td>1<td>2</table>"));
  const rows = editor.state.doc.lastChild!.children;
  expect(rows.map((row) => row.children.map((cell) => cell.textContent))).toEqual([
    ["1", "2"],
    ["c", ""],
  ]);
});

test("cells copied from a worksheet fill those of a table, and stay when writing goes on", async () => {
  const opened = openEditor(
    documentOf({ type: "table", content: [row(cell("a"), cell("b")), row(cell("c"), cell("d"))] }),
  );
  const { editor } = opened;
  editor.commands.setTextSelection(5); // in "a"
  await checkEdit(opened, () => paste(editor, "", "1\t\r\n3\t4\r\n"));
  type(editor, "5");
  const rows = editor.state.doc.firstChild!.children;
  expect(rows.map((row) => row.children.map((cell) => cell.textContent))).toEqual([
    ["1", ""],
    ["3", "45"],
  ]);
});
