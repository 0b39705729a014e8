// Keeps the lines of the page as word processors space them. They are measured in the
// frame that first shows a change; a key costs its own paragraph, and mostly not even that.

import { Extension } from "@tiptap/core";
import { Plugin, PluginKey, type EditorState, type PluginView } from "@tiptap/pm/state";
import type { EditorView } from "@tiptap/pm/view";
import type { FullLayout } from "../../../../documents/model/layout";
import { reviewOf } from "../model/to-model";
import { lineKind } from "./line-kind";
import { measureLines } from "./measure-lines";
import { onOfficeFontsLoaded } from "./fonts-loaded";
import { textBlocks, type Line, type TextBlockView } from "./text-block-view";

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
    // Without it, the page of a test, nothing is laid out.
    view: (view) => ("ResizeObserver" in window ? new PageLines(view, report) : {}),
  });
}

class PageLines implements PluginView {
  readonly #view: EditorView;
  readonly #report: Report;
  /** The lines of each kind of paragraph, for the text style of the page. */
  readonly #known = new Map<string, Line | undefined>();
  #textStyle = "";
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
    const { all, changed } = textBlocks(this.#view);
    this.#known.clear();
    for (const block of all) changed.add(block);
  }

  #resized(entries: ResizeObserverEntry[]) {
    const { changed } = textBlocks(this.#view);
    for (const { target, contentRect } of entries) {
      const alone = this.#alone.get(target);
      if (!alone) continue;
      if (alone.width !== undefined && alone.width !== contentRect.width) changed.add(alone.block);
      alone.width = contentRect.width;
    }
    if (changed.size > 0) this.#schedule();
  }

  #measure() {
    const { dom, state } = this.#view;
    const textStyle = pageTextStyle(state);
    if (textStyle !== this.#textStyle) {
      this.#textStyle = textStyle;
      this.#forget();
    }
    const { changed } = textBlocks(this.#view);
    // Without a place on the screen, changes wait until there is one.
    if (changed.size === 0 || dom.getClientRects().length === 0) return;

    const blocks = [...changed];
    changed.clear();
    try {
      this.#measureBlocks(blocks);
    } catch (failure) {
      if (!this.#hasReported) this.#report((failure as Error).message);
      this.#hasReported = true;
    }
    dom.style.contentVisibility = "";
  }

  #measureBlocks(blocks: readonly TextBlockView[]) {
    const kinds = blocks.map(({ node }) => lineKind(node));
    // One paragraph of each new kind speaks for all of them.
    const samples = new Map<string, TextBlockView>();
    const alone: TextBlockView[] = [];
    for (const [i, kind] of kinds.entries()) {
      if (kind === undefined) alone.push(blocks[i]!);
      else if (!this.#known.has(kind)) samples.set(kind, blocks[i]!);
    }

    const measured = [...samples.values(), ...alone];
    const lines = measured.length > 0 ? measureLines(this.#view.dom, measured) : [];
    for (const [i, kind] of [...samples.keys()].entries()) this.#known.set(kind, lines[i]);
    const own = new Map(alone.map((block, i) => [block, lines[samples.size + i]]));

    for (const [i, block] of blocks.entries())
      block.showLine(own.has(block) ? own.get(block) : this.#known.get(kinds[i]!));
    for (const block of alone) this.#watchWidth(block);
  }

  #watchWidth(block: TextBlockView) {
    if (this.#alone.has(block.dom)) return;
    this.#alone.set(block.dom, { block });
    this.#sizes.observe(block.dom);
  }
}

/** What changes the lines of every paragraph. */
function pageTextStyle({ doc }: EditorState): string {
  const { defaultFont, defaultSize, defaultLigatures } = doc.attrs.pageLayout as FullLayout;
  return [reviewOf(doc).display, defaultFont, defaultSize, defaultLigatures].join("|");
}
