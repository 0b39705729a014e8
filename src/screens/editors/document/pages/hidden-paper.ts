// Lays documents out as paper has them, out of sight. The frame has no origin, so that browsers
// give it a process of its own: the window never waits for it.

import type { RichDocument } from "../../../../documents/model/rich-document";
import type { PageStart } from "../../../../print/runtime/page-starts";

let frame: Promise<Window> | undefined;

function openFrame(): Promise<Window> {
  const paper = document.createElement("iframe");
  paper.setAttribute("sandbox", "allow-scripts");
  paper.src = "./paper.html";
  paper.ariaHidden = "true";
  paper.inert = true;
  paper.style.cssText =
    "position:fixed;left:-100000px;top:0;width:1040px;height:860px;visibility:hidden";
  return new Promise((resolve) => {
    paper.onload = () => resolve(paper.contentWindow!);
    document.body.append(paper);
  });
}

/** Where each page but the first begins. Nothing for a document that can't be printed. */
export async function paperStarts(model: RichDocument): Promise<PageStart[] | undefined> {
  const paper = await (frame ??= openFrame());
  const { port1, port2 } = new MessageChannel();
  return new Promise((resolve) => {
    port1.onmessage = ({ data }) => resolve(data);
    paper.postMessage(model, "*", [port2]);
  });
}
