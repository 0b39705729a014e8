// Macros on long documents: their Office objects, and the way of the result into the editor.

import type { Editor } from "@tiptap/core";
import type { RichDocument } from "../../src/documents/model/rich-document";
import { paragraph } from "../../src/documents/testing/documents";
import { longDocument } from "../../src/documents/testing/long-document";
import { vbaOfficeModel } from "../../src/vba/models/office-model";
import type { VbaHost } from "../../src/vba/host";
import type { VbaValue } from "../../src/vba/runtime/values/vba-value";
import { printFigure, printTime } from "./lib/figures";
import { amount } from "../lib/trial";

function documentOf(texts: string[]): RichDocument {
  const content = texts.map((text) => ({
    type: "paragraph" as const,
    content: [{ type: "text" as const, text }],
  }));
  return { kind: "document", doc: { type: "doc", content } };
}

/** Reads the members one after another, from a global name on. */
function read(host: VbaHost, name: string, ...members: string[]): VbaValue {
  // Each member is read from the result of the one before, so "content", "find", "execute" walks
  // from the document to its content, to the search and to the method. The last member is only
  // read: a method comes back uncalled, ready for host.call.
  return members.reduce<VbaValue>((target, member) => host.read(target, member), host.root(name));
}

/**
 * Paragraphs 0, 4, 8 and so on contain the word once, which gives the 500 hits.
 */
const long = documentOf(
  Array.from({ length: 2_000 }, (_, at) => (at % 4 === 0 ? "one hit here" : "nothing to see")),
);
printTime('"Replace all", 500 hits in 2,000 paragraphs, beside 500 ms', 500, () => {
  const host = vbaOfficeModel(long);
  const execute = read(host, "activedocument", "content", "find", "execute");
  // The arguments of Execute go by position: the text sought is the first, its replacement the
  // tenth and the kind of replacement the eleventh, where 2 means all. Eight omitted ones must
  // therefore stand in between.
  const inBetween = Array<undefined>(8).fill(undefined);
  host.call(execute, ["hit", ...inBetween, "1", 2]);
});

/** How long the first count takes, and 50 more that each follow a typed letter. */
function countTimes(model: RichDocument): [first: number, others: number] {
  const host = vbaOfficeModel(model);
  // The text is read once before the clock starts, so whatever that first reading costs is not
  // charged to the first count.
  read(host, "activedocument", "content", "text");
  const count = () => read(host, "activedocument", "characters", "count");
  const start = performance.now();
  count();
  const counted = performance.now();
  for (let letter = 0; letter < 50; letter++) {
    host.call(read(host, "selection", "typetext"), ["x"]);
    count();
  }
  // The second number is the total of all 50 rounds, typing included, not the time of a single
  // one.
  return [counted - start, performance.now() - counted];
}

/**
 * The sentence has 72 characters. Cut to 498, 200 paragraphs hold 99,600 characters, and the
 * single paragraph holds 99,900. Both documents are thus about equally long and differ in shape
 * alone.
 */
const sentence = "A letter is typed in the middle of this text, and all is counted again. ";
for (const [shape, model] of [
  [
    "200 paragraphs",
    documentOf(Array.from({ length: 200 }, () => sentence.repeat(7).slice(0, 498))),
  ],
  ["one paragraph", documentOf([sentence.repeat(1_400).slice(0, 99_900)])],
] as const) {
  const runs = Array.from({ length: amount(7) }, () => countTimes(model));
  // The middle value is taken for each of the two times separately, so they may come from
  // different runs. Mapping makes a new array, which sort may reorder.
  const median = (at: 0 | 1) =>
    runs.map((times) => times[at]).sort((a, b) => a - b)[runs.length >> 1]!;
  printFigure(`Characters.Count after each of 50 typed letters, ${shape}, beside the first count`, {
    time: median(1),
    comparison: median(0),
    mark: 10,
  });
}

// The editor looks for its window as its code loads, and needs none until it is on a page.
Object.assign(globalThis, { window: globalThis });
/**
 * These must be dynamic imports: static ones are evaluated before any statement of the module, and
 * so before the window is set.
 */
const { createEditor } = await import("../../src/screens/editors/document/create-editor");
const { applyMacro } = await import("../../src/screens/editors/document/macros/apply-macro");
const { toModel } = await import("../../src/screens/editors/document/model/to-model");

const pages = longDocument();
pages.review = { ...pages.review, enabled: false };

/** How long a change takes until the window has the new model. */
function changeTime(change: (editor: Editor, model: RichDocument) => void): number {
  // Every series gets a new editor, so the pasted paragraphs of one do not slow the typed letters
  // of the other. Creating and destroying it is not timed.
  const editor = createEditor(pages, true, { report: console.error, latestModel: () => pages });
  let model = toModel(pages, editor.state.doc);
  const times = Array.from({ length: amount(31) }, () => {
    const start = performance.now();
    change(editor, model);
    // The new model is built from the one before and handed to the next round, so each change
    // starts from the last state of the editor and not from the original pages.
    model = toModel(model, editor.state.doc);
    return performance.now() - start;
  });
  editor.destroy();
  return times.sort((a, b) => a - b)[times.length >> 1]!;
}

printFigure("A changed paragraph comes into 20,000 nodes, beside a typed letter", {
  time: changeTime((editor, model) => {
    // The current time serves as text because it differs in each round; with a fixed one, the
    // second round would change nothing. The array is copied by with, so the other nodes stay the
    // same objects.
    const content = model.doc.content!.with(2_000, paragraph(`${performance.now()}`));
    const changed = { ...model, doc: { ...model.doc, content } };
    applyMacro(editor, changed, { changed: 1, messages: [] });
  }),
  comparison: changeTime((editor) => {
    const { tr, doc } = editor.state;
    editor.view.dispatch(tr.insertText("x", Math.floor(doc.content.size / 2)));
  }),
  mark: 5,
});
process.exit();
