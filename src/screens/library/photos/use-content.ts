// What a photo or file list shows at the moment, page by page. Only the answer to the latest
// question counts.

import { useEffect, useRef, useState } from "react";
import type { ContentPage, ContentRow } from "../../../core/model/content";
import { attempt } from "../../attempt";
import { failureMessage } from "../../failure-message";
import type { Report } from "../../look/window-notice";
import { zezavavRequest } from "../../zezavav-request";

export type ContentQuestion = {
  kind: "files" | "photos";
  source: "server" | "local";
  /** The id of a server folder, or empty. */
  folder: string;
  q: string;
  connectionGeneration: number;
};

const nothing: ContentPage = { rows: [], folders: [], more: false, nextOffset: 0 };

export function useContent({ kind, source, folder, q, connectionGeneration }: ContentQuestion) {
  const [page, setPage] = useState(nothing);
  const [isBusy, setIsBusy] = useState(true);
  const [failure, setFailure] = useState("");
  const latest = useRef<object>(undefined);

  async function load(offset = 0) {
    const question = (latest.current = {});
    setIsBusy(true);
    setFailure("");
    try {
      const found = await ask(offset);
      if (question !== latest.current) return;
      setPage(({ rows }) => (offset === 0 ? found : { ...found, rows: withNew(rows, found.rows) }));
    } catch (error) {
      if (question !== latest.current) return;
      setFailure(failureMessage(error));
    }
    setIsBusy(false);
  }

  async function ask(offset: number): Promise<ContentPage> {
    if (source === "server") return zezavavRequest("contentBrowse", { kind, folder, q, offset });
    return kind === "photos" ? zezavavRequest("photosLocal", { offset }) : nothing;
  }

  /**
   * Does something beside the list. A failure is told wherever the user is by then. A new page
   * that it gives is for the list that it was begun with, or for nobody.
   */
  async function act(task: () => Promise<ContentPage | null | void>, report: Report) {
    const list = latest.current;
    setIsBusy(true);
    const page = await attempt(report, task);
    if (page && list === latest.current) {
      setFailure("");
      setPage(page);
    }
    if (list === latest.current) setIsBusy(false);
  }

  useEffect(() => {
    setPage(nothing);
    void load();
    return () => void (latest.current = undefined);
  }, [kind, source, folder, q, connectionGeneration]);

  return {
    ...page,
    folders: page.folders ?? [],
    isBusy,
    failure,
    refresh: () => load(),
    loadMore: () => load(page.nextOffset),
    act,
  };
}

/** When the library changes between two pages, the second one begins with a row of the first. */
function withNew(shown: ContentRow[], rows: ContentRow[]): ContentRow[] {
  const known = new Set(shown.map(({ key }) => key));
  return [...shown, ...rows.filter(({ key }) => !known.has(key))];
}
