// Random series of keys in small documents, typed in the real window and in LibreOffice Writer.
// Afterwards both have the same lines. Prints the series that differ, the shortest first.
//
// Left out is what Writer does in its own way: Home and ← lead before the number of an item, Tab
// behind its first letter writes a tab, and Backspace leaves it in the list without its number;
// Ctrl+→ ends at the next word, "Bold" takes the word around the cursor, and who selects text from
// above a table on has the whole table. About one series in fifty still differs: Enter before a
// heading begins another heading there, in an empty item of a sub-list it leaves the whole list,
// and undo has other steps.
//
// A number may follow with which another series begins, and one that says how many there are.

import { writeFileSync } from "node:fs";
import path from "node:path";
import type { BlockNode, RichDocumentNode } from "../../src/documents/model/rich-document";
import { textOf } from "../../src/documents/model/references";
import {
  cell,
  documentOf,
  heading,
  item,
  paragraph,
  row,
} from "../../src/documents/testing/documents";
import { writeRichDocument } from "../../src/documents/word/write-document";
import { provideDisplay } from "../../src/shell/testing/display";
import { openApplication, scratchFolder } from "../../src/testing/open-application";
import { randomNumbers } from "../../src/testing/random-numbers";
import { typedInWriter } from "./lib/other-programs";

const items = (...lines: string[]) => lines.map((line) => item(paragraph(line)));
const subList: BlockNode = { type: "bulletList", content: items("five", "six") };
const table: BlockNode = {
  type: "table",
  content: [row(cell("one two"), cell("three")), row(cell("four"), cell("five"))],
};
const documents = {
  text: documentOf(paragraph("one two three"), paragraph("four five"), paragraph("six")),
  heading: documentOf(heading(1, "Title here"), paragraph("one two"), paragraph("three")),
  "empty line": documentOf(paragraph("one two"), paragraph(), paragraph("three four")),
  numbers: documentOf(
    paragraph("before"),
    { type: "orderedList", content: items("one two", "three four", "five six", "seven") },
    paragraph("after"),
  ),
  bullets: documentOf(
    paragraph("before"),
    {
      type: "bulletList",
      content: [...items("one two"), item(paragraph("three four"), subList), ...items("seven")],
    },
    paragraph("after"),
  ),
  table: documentOf(paragraph("before"), table, paragraph("after")),
};

const inLine = {
  word: "n e w",
  Enter: "Enter",
  "Enter twice": "Enter Enter",
  Backspace: "n Backspace",
  Delete: "Delete",
  "Enter, undone": "Enter pause Control+z Control+Home Control+Home Control+Home",
  "Delete, undone": "End Delete pause Control+z Control+Home Control+Home Control+Home",
  "Delete at the end": "End Delete",
  "Ctrl+Backspace": "n Control+Backspace",
  "Ctrl+←": "n Control+ArrowLeft",
  "→": "ArrowRight",
  "↓": "End Home ArrowDown End",
  "over a letter": "n ArrowLeft Shift+ArrowRight e",
  "over a line": "n Home Shift+End n",
  "copy the text of a line": "n Home Shift+End Control+c End Enter Control+v",
};
const acrossLines = {
  "↑": "End Home ArrowUp End",
  "delete a line": "n ArrowUp End Home Shift+ArrowDown Shift+Home Delete",
  "move a line":
    "n ArrowUp End Home Shift+ArrowDown Shift+Home Control+x ArrowDown End Home Control+v",
  "copy a line":
    "n ArrowUp End Home Shift+ArrowDown Shift+Home Control+c ArrowDown End Home Control+v",
};

const [seed = "1", count = "300"] = process.argv.slice(2);
const random = randomNumbers(Number(seed));
const oneOf = <Item>(all: readonly Item[]) => all[Math.floor(random() * all.length)]!;

const series = Array.from({ length: Number(count) }, () => {
  const document = oneOf(Object.keys(documents) as (keyof typeof documents)[]);
  const actions = Object.entries({ ...inLine, ...(document !== "table" && acrossLines) });
  const chosen = Array.from({ length: 1 + Math.floor(random() * 4) }, () => oneOf(actions));
  const texts = linesOf(documents[document].doc);
  const line = Math.floor(random() * texts.length);
  const { length } = texts[line]!.split("|")[1]!;
  const place = oneOf([0, Math.ceil(length / 2), length]);
  const keys = chosen.flatMap(([, keys]) => ["pause", ...keys.split(" ")]);
  const name = `${document}, line ${line + 1}:${place}: ${chosen.map(([name]) => name).join(", ")}`;
  return { name, document, line, place, keys: [...keys, "pause", "x"] };
});

const files: Record<string, Uint8Array> = {};
for (const [name, model] of Object.entries(documents)) files[name] = await writeRichDocument(model);
const typedThere = typedInWriter(
  files,
  series.map((each) => ({ ...each, keys: each.keys.filter((key) => key !== "pause") })),
);

const display = await provideDisplay();
const profile = scratchFolder();
const file = path.join(profile, "text.docx");
writeFileSync(file, files.text!);
const { page, end } = await openApplication(profile, "--tamwick-open", file);
await page.locator(".document-content").waitFor();
await page.evaluate(prepared());
const differing: { keys: string[]; told: string }[] = [];
for (const [at, { name, document, line, place, keys }] of series.entries()) {
  const blocks = JSON.stringify(documents[document].doc.content);
  await page.evaluate(`begin(${blocks}, ${line}, ${place})`);
  for (const key of keys)
    if (key === "pause") await page.evaluate("pause()");
    else await page.keyboard.press(key);
  const here = linesOf((await page.evaluate("typed")) as RichDocumentNode).join(" / ");
  const there = typedThere[at]!.join(" / ");
  if (here !== there)
    differing.push({ keys, told: `${name}\n     here:  ${here}\n     there: ${there}` });
}
differing.sort((one, other) => one.keys.length - other.keys.length);
for (const { told } of differing) console.log(told);
console.log(`${differing.length} of ${count} series differ`);
await end();
display.end();
process.exit();

/** What the page needs: a document as if just opened, and time between two actions. */
function prepared(): string {
  return `{
    const { editor } = document.querySelector(".document-content");
    const { view, state } = editor;
    const { now } = Date;
    let later = 0;
    Date.now = () => now() + later;
    globalThis.pause = () => { later += 2000; };
    globalThis.begin = (blocks, line, place) => {
      pause();
      const doc = state.schema.nodeFromJSON({ type: "doc", attrs: state.doc.attrs, content: blocks });
      view.updateState(state.constructor.create({ doc, plugins: state.plugins }));
      const lines = [];
      doc.descendants((node, pos) => { if (node.isTextblock) lines.push(pos + 1); });
      view.focus();
      editor.commands.setTextSelection(lines[line] + place);
      globalThis.typed = new Promise((resolve) => {
        const end = ({ key, ctrlKey }) => {
          if (key !== "x" || ctrlKey) return;
          removeEventListener("keyup", end);
          resolve(editor.getJSON());
        };
        addEventListener("keyup", end);
      });
    };
  }`;
}

/** As typed-in-writer.py tells them. */
function linesOf(node: RichDocumentNode, where = "", level = -1): string[] {
  const content = (node.content ?? []) as RichDocumentNode[];
  if (node.type === "paragraph") return [`${where}|${textOf(node)}`];
  if (node.type === "heading") return [`${where}heading |${textOf(node)}`];
  if (node.type === "tableCell") return content.flatMap((each) => linesOf(each, "cell "));
  if (node.type !== "bulletList" && node.type !== "orderedList")
    return content.flatMap((each) => linesOf(each, where, level));
  const sign = `${"  ".repeat(level + 1)}${node.type === "bulletList" ? "•" : "#"} `;
  return content.flatMap((each) => linesOf(each, sign, level + 1));
}
