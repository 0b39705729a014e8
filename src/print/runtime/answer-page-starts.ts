// The page of a hidden frame: it lays documents out as paper has them, and says where each page
// begins. The browser gives it a process of its own, so that the window never waits for it.

import type { RichDocument } from "../../documents/model/rich-document";
import { shownOnPaper } from "../page/create-print-document";
import { contentId } from "../page/print-document";
import { numberBlocks, readPageStarts, type PageStart } from "./page-starts";
import { layOutDocument } from "./paginate-document";
import { showContent } from "./show-content";

const style = document.head.appendChild(document.createElement("style"));

addEventListener("message", async ({ data, ports: [port] }: MessageEvent<RichDocument>) => {
  port!.postMessage(await pageStarts(data).catch(() => undefined));
});

async function pageStarts(model: RichDocument): Promise<PageStart[]> {
  const { styles, html } = shownOnPaper(model);
  if (style.textContent !== styles) style.textContent = styles; // it would load its fonts again
  document.body.innerHTML = html;
  const content = document.getElementById(contentId)!;
  numberBlocks(content);
  await showContent(content);
  const starts = readPageStarts(layOutDocument(content));
  document.body.replaceChildren();
  return starts;
}
