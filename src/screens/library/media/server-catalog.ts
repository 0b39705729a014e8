// What the server's library shows at the moment, page by page. Only the answer to the latest
// question counts.

import { useEffect, useRef, useState } from "react";
import type { MediaKind, MediaRow } from "../../../core/model/media";
import { failureMessage } from "../../failure-message";
import { zezavavRequest } from "../../zezavav-request";

type CatalogSearch = {
  kind: MediaKind;
  /** Of videos. Empty for all. */
  category: string;
  q: string;
  /** The id of the series whose episodes show, or empty. */
  show: string;
};

type Shown = {
  rows: readonly MediaRow[];
  more: boolean;
  nextOffset: number;
  /** To which they belong. While other rows are on their way, these stay. */
  show: string;
};

export function useServerCatalog({ kind, category, q, show }: CatalogSearch) {
  const [page, setPage] = useState<Shown>({ rows: [], more: false, nextOffset: 0, show: "" });
  const [isLoading, setIsLoading] = useState(true);
  const [failure, setFailure] = useState("");
  const latest = useRef<object>(undefined);

  async function browse(offset = 0) {
    const question = (latest.current = {});
    setIsLoading(true);
    setFailure("");
    try {
      const search = { kind, offset, category, q, show };
      const found = await zezavavRequest("serverMediaBrowse", search);
      if (question !== latest.current) return;
      setPage(({ rows }) => ({
        ...found,
        rows: offset === 0 ? found.rows : withNew(rows, found.rows),
        show,
      }));
    } catch (error) {
      if (question !== latest.current) return;
      setFailure(failureMessage(error));
    }
    setIsLoading(false);
  }

  useEffect(() => {
    void browse();
    return () => void (latest.current = undefined);
  }, [kind, category, q, show]);

  return {
    ...page,
    isLoading,
    failure,
    refresh: () => browse(),
    loadMore: () => browse(page.nextOffset),
  };
}

/** When the library changes between two pages, the second one begins with a row of the first. */
function withNew(shown: readonly MediaRow[], rows: MediaRow[]): MediaRow[] {
  const known = new Set(shown.map(({ id }) => id));
  return [...shown, ...rows.filter(({ id }) => !known.has(id))];
}
