// The script of paginated print pages: it lays the page out and says how many pages there are.

import { contentId, type PaginationResult } from "../page/print-document";
import { buildWorksheetPrintPages } from "./build-worksheet-pages";
import { paginateDocument } from "./paginate-document";

declare global {
  var tamwickPagination: Promise<PaginationResult>;
}

globalThis.tamwickPagination = paginate();
globalThis.tamwickPagination.catch(() => {}); // the print job hears of it

async function paginate(): Promise<PaginationResult> {
  const content = document.getElementById(contentId)!;
  await showContent(content);
  const worksheet = buildWorksheetPrintPages(content);
  return worksheet ? { pages: worksheet.pages, worksheet } : { pages: paginateDocument(content) };
}

/** It was hidden, so that no half of it was laid out while the page arrived. */
async function showContent(content: HTMLElement): Promise<void> {
  content.style.display = "flow-root";
  content.getBoundingClientRect(); // only a layout asks for fonts
  await document.fonts.ready;
  if ([...document.fonts].some(({ status }) => status === "error"))
    throw new Error("A bundled font could not be loaded.");
}
