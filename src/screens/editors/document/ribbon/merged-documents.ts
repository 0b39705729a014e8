import { zezavavRequest } from "../../../zezavav-request";
import type { OpenDocument } from "../open-document";

/** Makes a letter for each recipient and opens them all. This document stays as it is. */
export async function createMergedDocuments({ props, model }: OpenDocument): Promise<void> {
  const merged = await zezavavRequest("mailMerge", { id: props.session.id, model });
  if (!merged?.length) return;
  window.dispatchEvent(new CustomEvent("tamwick-open-merged", { detail: merged }));
  props.report(`${merged.length} merged documents created. Save each copy when ready.`, "news");
}
