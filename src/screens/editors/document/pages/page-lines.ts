// Keeps the lines of the page as word processors space them. They are measured only where a
// paragraph is of a new kind: before it is drawn, or in the next frame where that can't be.

import { Extension } from "@tiptap/core";
import { Plugin, PluginKey, type EditorState, type PluginView } from "@tiptap/pm/state";
import type { EditorView } from "@tiptap/pm/view";
import type { FullLayout } from "../../../../documents/model/layout";
import { reviewOf } from "../model/review";
import { onOfficeFontsLoaded } from "../../fonts-loaded";
import { lineKind } from "./line-kind";
import { canMeasure, learnLines } from "./measure-lines";
import { learnAhead, textBlocks } from "./text-block-view";

type Report = (message: string) => void;

export const TamwickDocumentLineMetrics = Extension.create<{ report: Report }>({
  name: "tamwickDocumentLineMetrics",
  onBeforeCreate() {
    this.editor.on("beforeTransaction", ({ editor: { state, view }, nextState: { doc } }) => {
      const from = doc.content.findDiffStart(state.doc.content);
      if (from === null) return;
      const to = doc.content.findDiffEnd(state.doc.content)!.a;
      learnAhead(view, doc, Math.min(from, to), Math.max(from, to));
    });
  },
  addProseMirrorPlugins() {
    return [documentLineMetricsPlugin(this.options.report)];
  },
});

function documentLineMetricsPlugin(report: Report): Plugin {
  return new Plugin({
    key: new PluginKey("tamwickDocumentLineMetrics"),
    view: (view) => (canMeasure ? new PageLines(view, report) : {}),
  });
}

class PageLines implements PluginView {
  readonly #view: EditorView;
  readonly #report: Report;
  #textStyle: string;
  #frame = 0;
  #hasReported = false;
  /** A page in a hidden tab has a size when it is shown. */
  readonly #sizes = new ResizeObserver(() => this.#schedule());
  readonly #stopListening = onOfficeFontsLoaded(() => {
    this.#forget();
    this.#schedule();
  });

  constructor(view: EditorView, report: Report) {
    this.#view = view;
    this.#report = report;
    this.#textStyle = pageTextStyle(view.state);
    this.#sizes.observe(view.dom);
    document.addEventListener("visibilitychange", this.#schedule);
    this.#schedule();
  }

  update({ state }: EditorView, before: EditorState) {
    if (state.doc !== before.doc) this.#schedule();
  }

  destroy() {
    cancelAnimationFrame(this.#frame);
    this.#sizes.disconnect();
    this.#stopListening();
    document.removeEventListener("visibilitychange", this.#schedule);
  }

  readonly #schedule = () => {
    this.#frame ||= requestAnimationFrame(() => {
      this.#frame = 0;
      this.#measure();
    });
  };

  #forget() {
    const { all, unmeasured, lines } = textBlocks(this.#view);
    lines.clear();
    for (const block of all) unmeasured.add(block);
  }

  #measure() {
    const { dom, state } = this.#view;
    const textStyle = pageTextStyle(state);
    if (textStyle !== this.#textStyle) {
      this.#textStyle = textStyle;
      this.#forget();
    }
    const { unmeasured, lines } = textBlocks(this.#view);
    if (unmeasured.size > 0) {
      // Without a place on the screen, changes wait until there is one.
      if (dom.getClientRects().length === 0) return;
      const blocks = [...unmeasured];
      unmeasured.clear();
      try {
        const nodes = blocks.map(({ node }) => node);
        learnLines(lines, state.doc, nodes);
        for (const block of blocks) block.showLine(lines.get(lineKind(block.node)));
      } catch (failure) {
        if (!this.#hasReported) this.#report((failure as Error).message);
        this.#hasReported = true;
      }
    }
  }
}

/** What changes the lines of every paragraph. */
function pageTextStyle({ doc }: EditorState): string {
  const { defaultFont, defaultSize, defaultLigatures } = doc.attrs.pageLayout as FullLayout;
  return [reviewOf(doc).display, defaultFont, defaultSize, defaultLigatures].join("|");
}
