// Keeps the lines of the page as word processors space them. They are measured in the
// frame that first shows a change; a key costs its own paragraph, and mostly not even that.

import { Extension } from "@tiptap/core";
import { Plugin, PluginKey, type EditorState, type PluginView } from "@tiptap/pm/state";
import type { EditorView } from "@tiptap/pm/view";
import type { FullLayout } from "../../../../documents/model/layout";
import { reviewOf } from "../model/to-model";
import { lineKind } from "./line-kind";
import { canMeasure, learnLines, measureLines } from "./measure-lines";
import { onOfficeFontsLoaded } from "./fonts-loaded";
import { textBlocks, type TextBlockView } from "./text-block-view";

type Report = (message: string) => void;

export const TamwickDocumentLineMetrics = Extension.create<{ report: Report }>({
  name: "tamwickDocumentLineMetrics",
  addProseMirrorPlugins() {
    return [documentLineMetricsPlugin(this.options.report)];
  },
});

export function documentLineMetricsPlugin(report: Report): Plugin {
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
  /** Of the page, and of paragraphs whose lines depend on what stands in the first one. */
  readonly #sizes = new ResizeObserver((entries) => this.#resized(entries));
  readonly #stopListening = onOfficeFontsLoaded(() => {
    this.#forget();
    this.#schedule();
  });
  readonly #alone = new WeakMap<Element, { block: TextBlockView; width?: number }>();

  constructor(view: EditorView, report: Report) {
    this.#view = view;
    this.#report = report;
    this.#textStyle = pageTextStyle(view.state);
    // The text is laid out once, when its lines are known.
    view.dom.style.contentVisibility = "hidden";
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

  #resized(entries: ResizeObserverEntry[]) {
    const { unmeasured } = textBlocks(this.#view);
    for (const { target, contentRect } of entries) {
      const alone = this.#alone.get(target);
      if (!alone) continue;
      if (alone.width !== undefined && alone.width !== contentRect.width)
        unmeasured.add(alone.block);
      alone.width = contentRect.width;
    }
    if (unmeasured.size > 0) this.#schedule();
  }

  #measure() {
    const { dom, state } = this.#view;
    const textStyle = pageTextStyle(state);
    if (textStyle !== this.#textStyle) {
      this.#textStyle = textStyle;
      this.#forget();
    }
    const { unmeasured } = textBlocks(this.#view);
    if (unmeasured.size > 0) {
      // Without a place on the screen, changes wait until there is one.
      if (dom.getClientRects().length === 0) return;
      const blocks = [...unmeasured];
      unmeasured.clear();
      try {
        this.#measureBlocks(blocks);
      } catch (failure) {
        if (!this.#hasReported) this.#report((failure as Error).message);
        this.#hasReported = true;
      }
    }
    dom.style.contentVisibility = "";
  }

  #measureBlocks(blocks: readonly TextBlockView[]) {
    const { dom, state } = this.#view;
    const { lines } = textBlocks(this.#view);
    const nodes = blocks.map(({ node }) => node);
    learnLines(lines, state.doc, nodes);
    const alone: TextBlockView[] = [];
    for (const block of blocks) {
      const kind = lineKind(block.node);
      if (kind === undefined) alone.push(block);
      else block.showLine(lines.get(kind));
    }
    if (alone.length === 0) return;

    const copies = alone.map((block) => copyAsWide(block, dom));
    const own = measureLines(state.doc, copies, dom.clientWidth);
    for (const [i, block] of alone.entries()) {
      block.showLine(own[i]);
      this.#watchWidth(block);
    }
  }

  #watchWidth(block: TextBlockView) {
    if (this.#alone.has(block.dom)) return;
    this.#alone.set(block.dom, { block });
    this.#sizes.observe(block.dom);
  }
}

function copyAsWide(block: TextBlockView, surface: HTMLElement): HTMLElement {
  const copy = block.copyWithoutLine();
  const { dom } = block;
  if (dom.parentElement !== surface) copy.style.width = getComputedStyle(dom).width;
  return copy;
}

/** What changes the lines of every paragraph. */
function pageTextStyle({ doc }: EditorState): string {
  const { defaultFont, defaultSize, defaultLigatures } = doc.attrs.pageLayout as FullLayout;
  return [reviewOf(doc).display, defaultFont, defaultSize, defaultLigatures].join("|");
}
