// Lays a document out as paper has it, out of sight. The frame has no origin, so that browsers
// give it a process of its own: the window never waits for it.

import type { RichDocument } from "../../../../documents/model/rich-document";
import type { PageStart } from "../../../../print/runtime/page-starts";

const longestLayout = 30_000; // ms, as for print

/** Costs a process until it ends. */
export class HiddenPaper {
  readonly #frame = document.createElement("iframe");
  readonly #loaded: Promise<unknown>;
  #end = () => {};
  readonly #ended = new Promise<undefined>((resolve) => (this.#end = () => resolve(undefined)));

  constructor() {
    const frame = this.#frame;
    frame.setAttribute("sandbox", "allow-scripts");
    frame.src = "./paper.html";
    frame.ariaHidden = "true";
    frame.inert = true;
    frame.style.cssText =
      "position:fixed;left:-100000px;top:0;width:1040px;height:860px;visibility:hidden";
    this.#loaded = new Promise((resolve) => (frame.onload = resolve));
    document.body.append(frame);
  }

  /**
   * Where each page but the first begins. Nothing for a document that can't be printed, nor when
   * the paper ends before it has the answer, as it does when that takes too long.
   */
  async starts(model: RichDocument): Promise<PageStart[] | undefined> {
    const timer = setTimeout(() => this.end(), longestLayout);
    const starts = await Promise.race([this.#ask(model), this.#ended]);
    clearTimeout(timer);
    return starts;
  }

  async #ask(model: RichDocument): Promise<PageStart[] | undefined> {
    await this.#loaded;
    const { port1, port2 } = new MessageChannel();
    this.#frame.contentWindow?.postMessage(model, "*", [port2]);
    return new Promise((resolve) => (port1.onmessage = ({ data }) => resolve(data)));
  }

  end() {
    this.#frame.remove();
    this.#end();
  }
}
