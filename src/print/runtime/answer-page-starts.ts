// The page of a hidden frame: it lays documents out as paper has them, and says where each page
// begins. The browser gives it a process of its own, so that the window never waits for it.

import type { RichDocument } from "../../documents/model/rich-document";
import { createPrintDocument } from "../page/create-print-document";
import { contentId } from "../page/print-document";
import { numberBlocks, readPageStarts, type PageStart } from "./page-starts";
import { paginateDocument } from "./paginate-document";
import { showContent } from "./show-content";

addEventListener("message", async ({ data, ports: [port] }: MessageEvent<RichDocument>) => {
  port!.postMessage(await pageStarts(data).catch(() => undefined));
});

async function pageStarts(model: RichDocument): Promise<PageStart[]> {
  const { html } = createPrintDocument(model, { paginate: "always" });
  const { head, body } = new DOMParser().parseFromString(html, "text/html");
  document.head.replaceChildren(...head.querySelectorAll("style"));
  document.body.replaceChildren(...body.children);
  const content = document.getElementById(contentId)!;
  numberBlocks(content);
  await showContent(content);
  let starts: PageStart[] = [];
  paginateDocument(content, (paper) => (starts = readPageStarts(paper)));
  document.body.replaceChildren();
  return starts;
}
