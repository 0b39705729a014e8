// The script of paginated print pages: it lays the page out and says how many pages there are.

import { contentId, type PaginationResult } from "../page/print-document";
import { buildWorksheetPrintPages } from "./build-worksheet-pages";
import { paginateDocument } from "./paginate-document";
import { showContent } from "./show-content";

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
