// Random series of keys in small documents, typed in the real window and in LibreOffice Writer, also
// over text that is selected by mouse. Afterwards both have the same lines, and here undo and redo
// lead back to the first document and the last. Prints the series that differ, the shortest first.
//
// `leftOut` names what Writer does in its own way in some documents. In all of them:
// - Home and ← lead before the number of an item, and Tab behind its first letter writes a tab;
// - Ctrl+→ ends at the next word, and "Bold" takes the word around the cursor;
// - a selection drawn upwards ends elsewhere for the arrow keys, Home and End;
// - a pasted list begins as text, and a pasted table leaves an empty line above it or fills one cell.
//
// Page breaks of their own have no line there. With changes tracked, we refuse to part or join lines.
//
// A number may follow with which another series begins, one that says how many there are, and a
// document for all of them.

import { writeFileSync } from "node:fs";
import path from "node:path";
import { textOf } from "../../src/documents/model/references";
import type {
  BlockNode,
  InlineNode,
  RichDocumentNode,
} from "../../src/documents/model/rich-document";
import {
  cell,
  documentOf,
  heading,
  item,
  paragraph,
  row,
  styled,
} from "../../src/documents/testing/documents";
import { smallPng } from "../../src/documents/testing/pictures";
import { writeRichDocument } from "../../src/documents/word/write-document";
import { provideDisplay } from "../../src/shell/testing/display";
import { openApplication, scratchFolder } from "../../src/testing/open-application";
import { randomNumbers } from "../../src/testing/random-numbers";
import { typedInWriter, type TextPlace } from "./lib/other-programs";

const items = (...lines: string[]) => lines.map((line) => item(paragraph(line)));
const bullets = (...content: ReturnType<typeof items>): BlockNode => ({
  type: "bulletList",
  content,
});
const numbers = (...lines: string[]): BlockNode => ({
  type: "orderedList",
  content: items(...lines),
});
const table = (...content: ReturnType<typeof row>[]): BlockNode => ({ type: "table", content });
const cellOf = (...content: BlockNode[]) => ({ type: "tableCell" as const, content });
const note = (text: string): InlineNode => ({ type: "footnote", attrs: { text } });
const smallTable = table(row(cell("one two"), cell("three")), row(cell("four"), cell("five")));
const [before, after] = [paragraph("before"), paragraph("after")];

/** Text whose lines can be selected together. */
const texts = {
  text: documentOf(
    ...["one two three", "four five", "six", "seven"].map((line) => paragraph(line)),
  ),
  heading: documentOf(heading(4, "Title here"), paragraph("one two"), paragraph("three"), after),
  "empty line": documentOf(paragraph("one two"), paragraph(), paragraph("three four"), after),
  "new page": documentOf(
    paragraph("one two"),
    styled({ pageBreakBefore: true }, "three four"),
    paragraph("five"),
    after,
  ),
  numbers: documentOf(before, numbers("one two", "three four", "five six", "seven"), after),
  bullets: documentOf(
    bullets(
      ...items("one two"),
      item(paragraph("three four"), bullets(...items("five", "six"))),
      ...items("seven"),
    ),
    after,
  ),
  "two lists": documentOf(
    bullets(...items("one two", "three")),
    numbers("four five", "six"),
    after,
  ),
  chapters: documentOf(
    heading(4, "Title here"),
    numbers("one two", "three"),
    heading(4, "Next title"),
    bullets(...items("four five", "six")),
    after,
  ),
  quotation: documentOf(
    paragraph("one two"),
    { type: "blockquote", content: [paragraph("three four"), paragraph("five")] },
    paragraph("six"),
  ),
  notes: documentOf(
    paragraph("one", note("A note."), " two three"),
    paragraph("four", note("Another.")),
    paragraph("five six"),
    after,
  ),
};

/** Between their lines stands something else. */
const partedTexts = {
  table: documentOf(before, smallTable, after),
  "table first": documentOf(smallTable, after),
  "table last": documentOf(before, smallTable),
  "merged cells": documentOf(
    before,
    table(
      row(cell("one two", { colspan: 2 }), cell("three")),
      row(cell("four", { rowspan: 2 }), cell("five"), cell("six")),
      row(cell("seven"), cell("eight")),
    ),
    after,
  ),
  picture: documentOf(
    before,
    { type: "image", attrs: { src: smallPng, width: 40, height: 40 } },
    after,
  ),
  "lists in cells": documentOf(
    before,
    table(
      row(cellOf(bullets(...items("one two", "three"))), cell("four")),
      row(cell("five"), cellOf(numbers("six", "seven"), paragraph("eight"))),
    ),
    after,
  ),
};

const documents = { ...texts, ...partedTexts };
type DocumentName = keyof typeof documents;

const inLine = {
  word: "n e w",
  Enter: "Enter n",
  "Enter twice": "Enter Enter",
  "a line below": "n End Enter n e w",
  Backspace: "n Backspace",
  Delete: "Delete",
  "Enter, undone": "Enter pause Control+z Control+Home Control+Home Control+Home",
  "Delete, undone":
    "n End Enter n ArrowUp End pause Delete pause Control+z Control+Home Control+Home Control+Home",
  "Delete at the end": "End Delete",
  "Backspace at the start": "End Home Backspace",
  "Ctrl+Backspace": "n Control+Backspace e",
  "Ctrl+←": "n Control+ArrowLeft",
  "→": "n ArrowRight",
  "↓": "End Home ArrowDown End",
  "over a letter": "n ArrowLeft Shift+ArrowRight e",
  "over a line": "n Home Shift+End n",
  "copy the text of a line": "n Home Shift+End Control+c End Enter Control+v",
};
/** What browsers and other offices copy, without most of its styles. */
const pasted = {
  "paste words": '<span style="color: rgb(0, 0, 0)">new </span><b>bold</b>',
  "paste lines": '<p>new</p>\n<p style="margin-bottom: 0.14in">\nline</p>',
};
const everywhere = { ...inLine, ...pasted };
const acrossLines = {
  "↑": "End Home ArrowUp End",
  "a sub-item": "n End Enter Tab n",
  "Shift+Tab": "n End Enter Shift+Tab n",
  "write over two lines": "n Home Shift+ArrowDown Shift+End n",
  "delete to the end": "n Control+Shift+End Delete Enter e",
  "delete to the start": "n n ArrowLeft Control+Shift+Home Backspace",
  "delete a line": "n ArrowUp End Home Shift+End Shift+ArrowRight Delete",
  "move a line":
    "n End Enter n ArrowUp ArrowUp End Home Shift+End Shift+ArrowRight Control+x ArrowDown End Home Control+v",
  "copy a line":
    "n End Enter n ArrowUp ArrowUp End Home Shift+End Shift+ArrowRight Control+c ArrowDown End Home Control+v",
};

type Action = keyof (typeof everywhere & typeof acrossLines);

// What Writer has other habits for.
const atHeadings: Action[] = ["Enter", "Enter twice", "paste words"]; // make and take headings
const inLists: Action[] = ["Backspace at the start", "paste lines"]; // take and give no number
const inSubLists: Action[] = [...inLists, "Enter twice"]; // leaves all levels at once
const leftOut: { [name in DocumentName]?: Action[] } = {
  heading: atHeadings,
  numbers: [...inLists, "a sub-item"],
  bullets: [...inSubLists, "Shift+Tab"], // leaves lower items where they are
  "two lists": [...inSubLists, "a sub-item"], // takes the kind of the list above
  chapters: [...atHeadings, ...inSubLists, "copy a line", "move a line"], // a title ends its list
  quotation: ["Enter twice", "Backspace at the start"], // ends no quotation, and moves its lines
  notes: ["Ctrl+←", "Ctrl+Backspace"], // stop at a note within a word
  "table first": ["Enter", "Enter twice"], // makes room above the table
  "table last": ["→", "↓"], // stay in the table
  "merged cells": ["→", "↓"], // have another order of cells
  "lists in cells": inLists,
  picture: ["Backspace at the start", "Delete", "Delete at the end", "→", "↓"], // is in a line
};

const [seed = "1", count = "300", only] = process.argv.slice(2);
const random = randomNumbers(Number(seed));
const oneOf = <Item>(all: readonly Item[]) => all[Math.floor(random() * all.length)]!;

const series = Array.from({ length: Number(count) }, () => {
  const document = (only ?? oneOf(Object.keys(documents))) as DocumentName;
  const isWhole = document in texts;
  const actions = Object.entries({
    ...everywhere,
    ...(isWhole && acrossLines),
  }).filter(([name]) => !leftOut[document]?.includes(name as Action));
  const chosen = Array.from({ length: 1 + Math.floor(random() * 8) }, () => oneOf(actions));
  const lines = linesOf(documents[document].doc);
  const placeIn = (line: number): TextPlace => {
    const { length } = lines[line]!.split("|")[1]!;
    return [line, oneOf([0, Math.ceil(length / 2), length])];
  };
  const line = Math.floor(random() * lines.length);
  const from = placeIn(line);
  const lastLine = isWhole ? Math.min(line + Math.floor(random() * 3), lines.length - 1) : line;
  const to = random() < 0.5 ? from : placeIn(lastLine);
  const selected = [from, to].sort(([one, at], [other, next]) => one - other || at - next);
  const keys = chosen.flatMap(([, keys]) => [
    "pause",
    ...(keys.startsWith("<") ? [keys] : keys.split(" ")),
  ]);
  const places = selected.map(([line, place]) => `${line + 1}:${place}`).join(" to ");
  const name = `${document}, ${places}: ${chosen.map(([name]) => name).join(", ")}`;
  return { name, document, selected, keys: [...keys, "pause", "x"] };
});

const files: Record<string, Uint8Array> = {};
for (const [name, model] of Object.entries(documents)) files[name] = await writeRichDocument(model);
const typedThere = typedInWriter(
  files,
  series.map((each) => ({ ...each, keys: each.keys.flatMap(inWriter) })),
);

const display = await provideDisplay();
const profile = scratchFolder();
const file = path.join(profile, "text.docx");
writeFileSync(file, files.text!);
const { page, end } = await openApplication(profile, "--tamwick-open", file);
await page.locator(".document-content").waitFor();
await page.evaluate(prepared());
const differing: { keys: string[]; told: string }[] = [];
for (const [at, { name, document, selected, keys }] of series.entries()) {
  await begin(document, selected);
  for (const key of keys)
    if (key === "pause") await page.evaluate("pause()");
    else await page.keyboard.press(await keyFor(key));
  const here = linesOf((await page.evaluate("typed")) as RichDocumentNode).join(" / ");
  const there = typedThere[at]!.join(" / ");
  const tell = (what: string) => differing.push({ keys, told: `${name}\n     ${what}` });
  if (!(await page.evaluate("undone()"))) tell("undo and redo don't lead to the same documents");
  else if (here !== there) tell(`here:  ${here}\n     there: ${there}`);
}
differing.sort((one, other) => one.keys.length - other.keys.length);
for (const { told } of differing) console.log(told);
console.log(`${differing.length} of ${count} series differ`);
await end();
display.end();
process.exit();

/** It ends pasted lines with an end of their own, which goes here. */
function inWriter(key: string): string[] {
  if (key === "pause") return [];
  return key.includes("<p ") ? [key, "ArrowUp", "End", "Delete"] : [key];
}

/** HTML goes the way of the clipboard. */
async function keyFor(key: string): Promise<string> {
  if (!key.startsWith("<")) return key;
  await page.evaluate(`copy(${JSON.stringify(key)})`);
  return "Control+v";
}

/** Opens a document and selects its text by mouse, unless both places are one. */
async function begin(document: DocumentName, selected: TextPlace[]) {
  const blocks = JSON.stringify(documents[document].doc.content);
  const points = await page.evaluate(`begin(${blocks}, ${JSON.stringify(selected)})`);
  const [from, to] = points as [x: number, y: number][];
  if (`${from}` === `${to}`) return;
  await page.mouse.move(...from!);
  await page.mouse.down();
  await page.mouse.move(...to!, { steps: 3 });
  await page.mouse.up();
}

/** What the page needs: a document as if just opened, and time between two actions. */
function prepared(): string {
  return `{
    const { editor } = document.querySelector(".document-content");
    const { view, state } = editor;
    const { now } = Date;
    let later = 0;
    let doc;
    Date.now = () => now() + later;
    globalThis.pause = () => { later += 2000; };
    globalThis.begin = (blocks, selected) => {
      pause();
      doc = state.schema.nodeFromJSON({ type: "doc", attrs: state.doc.attrs, content: blocks });
      view.updateState(state.constructor.create({ doc, plugins: state.plugins }));
      const lines = [];
      doc.descendants((node, pos) => { if (node.isTextblock) lines.push(pos + 1); });
      const places = selected.map(([line, place]) => lines[line] + place);
      view.focus();
      editor.commands.setTextSelection(places[0]);
      globalThis.typed = new Promise((resolve) => {
        const end = ({ key, ctrlKey }) => {
          if (key !== "x" || ctrlKey) return;
          removeEventListener("keyup", end);
          resolve(editor.getJSON());
        };
        addEventListener("keyup", end);
      });
      return places.map((place) => {
        const { left, top, bottom } = view.coordsAtPos(place);
        return [left, (top + bottom) / 2];
      });
    };
    globalThis.copy = (html) => {
      const copy = (event) => {
        event.clipboardData.setData("text/html", html);
        event.preventDefault();
        event.stopPropagation();
      };
      addEventListener("copy", copy, { capture: true, once: true });
      document.execCommand("copy");
    };
    globalThis.undone = () => {
      const last = editor.state.doc;
      while (editor.commands.undo());
      const isBack = editor.state.doc.eq(doc);
      while (editor.commands.redo());
      return isBack && editor.state.doc.eq(last);
    };
  }`;
}

/** As typed-in-writer.py tells them. */
function linesOf(node: RichDocumentNode, where = "", level = -1): string[] {
  const content = (node.content ?? []) as RichDocumentNode[];
  const text = () =>
    content.map((each) => (each.type === "footnote" ? "*" : textOf(each))).join("");
  if (node.type === "paragraph") return [`${where}|${text()}`];
  if (node.type === "heading") return [`${where}heading |${text()}`];
  if (node.type === "tableCell") return content.flatMap((each) => linesOf(each, "cell "));
  if (node.type !== "bulletList" && node.type !== "orderedList")
    return content.flatMap((each) => linesOf(each, where, level));
  const sign = `${"  ".repeat(level + 1)}${node.type === "bulletList" ? "•" : "#"} `;
  return content.flatMap((each) => linesOf(each, sign, level + 1));
}
