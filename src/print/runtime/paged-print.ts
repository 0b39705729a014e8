// The script of paginated print pages: it lays the page out and says how many pages there are.

import { contentId, type PaginationResult } from "../page/print-document";
import { buildWorksheetPages } from "./build-worksheet-pages";
import { paginateDocument } from "./paginate-document";

declare global {
  var tamwickPagination: Promise<PaginationResult>;
}

globalThis.tamwickPagination = paginate();
globalThis.tamwickPagination.catch(() => {}); // the print job hears of it

async function paginate(): Promise<PaginationResult> {
  await document.fonts.ready;
  const content = document.getElementById(contentId)!;
  const worksheet = buildWorksheetPages(content);
  return worksheet ? { pages: worksheet.pages, worksheet } : { pages: paginateDocument(content) };
}
